import { withoutMarks } from '@contract/isolated'
import { platform } from './platform'

type FileContent = Blob | BufferSource | string

const mediaTypes: Record<string, string> = {
  pdf: 'application/pdf',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
}

const blobOf = (content: FileContent, name: string) => {
  const type = mediaTypes[name.split('.').pop()!.toLowerCase()]
  return content instanceof Blob && (content.type || !type) ? content : new Blob([content], { type })
}

/** A title can contain a date with slashes, which would create folders on a phone. */
const fileName = (name: string) => withoutMarks(name).replace(/[\\/:*?"<>|]/g, '-')

/** Saves a file that the suite has made on the user's device. */
export const saveFile = (content: FileContent, name: string) => platform.saveFile(blobOf(content, name), fileName(name))

/**
 * Shows a file in a new window. Call it directly in the click handler, with the promise of the file if it still has to
 * be made, because browsers block windows that are opened later. Returns false if the browser has blocked it; then show
 * a button or link.
 */
export const openFile = (content: FileContent | Promise<FileContent>, name: string) =>
  platform.openFile(
    content instanceof Promise ? content.then(made => blobOf(made, name)) : blobOf(content, name),
    fileName(name),
  )
