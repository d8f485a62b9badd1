import { withoutMarks } from '@contract/isolated'
import { platform } from './platform'

export type FileContent = Blob | BufferSource | string

const mediaTypes: Record<string, string> = {
  pdf: 'application/pdf',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
}

const blobOf = (content: FileContent, name: string) => {
  const type = mediaTypes[name.split('.').pop()!.toLowerCase()]
  return content instanceof Blob && (content.type || !type) ? content : new Blob([content], { type })
}

/** A title can hold a date with strokes, which on a phone would be folders. */
const fileName = (name: string) => withoutMarks(name).replace(/[\\/:*?"<>|]/g, '-')

/** Gives the user a file that the suite has made. */
export const saveFile = (content: FileContent, name: string) => platform.saveFile(blobOf(content, name), fileName(name))

/**
 * Shows a file in a window of its own. Call it at once on the click and give it the promise of a file that is still to
 * be made: browsers refuse windows that are opened later. False when the browser refused; then offer a button or a link.
 */
export const openFile = (content: FileContent | Promise<FileContent>, name: string) =>
  platform.openFile(
    content instanceof Promise ? content.then(made => blobOf(made, name)) : blobOf(content, name),
    fileName(name),
  )
