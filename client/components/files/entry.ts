/*
 * Turns a file entry into what a list shows: its size as text, or nothing without a detail, and a
 * short label with a tone for its icon.
 */
import { formatFileSize } from '@/core/format'
import { detailOf, type FileEntry } from '@/core/stores/file-manager'

export const sizeOf = (entry: FileEntry) => {
  const detail = detailOf(entry)
  return detail ? formatFileSize(detail.size, true) : ''
}

const kinds: [tone: string, extensions: string][] = [
  ['danger', 'pdf'],
  ['success', 'xls xlsx csv ods'],
  ['info', 'doc docx odt rtf txt md'],
  ['warning', 'ppt pptx odp zip rar 7z gz'],
]

/** The text and color on the icon of a file. */
export const typeOf = (fileName = '', mimeType = '') => {
  // "a.tar.gz" gives "gz". An ending of more than five characters counts as none.
  const [, extension = ''] = /\.([^.\s]{1,5})$/.exec(fileName) ?? []
  const [known] = kinds.find(([, extensions]) => extensions.split(' ').includes(extension.toLowerCase())) ?? []
  // Without an extension, "application/x-tar" becomes "TAR".
  return {
    label: (extension || mimeType.replace(/^.*\/(x-)?/, '').slice(0, 4)).toUpperCase(),
    tone: known ?? (/^(image|video|audio)/.test(mimeType) ? 'primary' : 'text-muted'),
  }
}
