import { build } from '../build'
import { platform } from '../platform'
import { readDataUrl } from './base64'
import { randomId } from './random'

declare global {
  interface Window {
    WebFile: typeof File
    WebFileReader: typeof FileReader
    WebImage: typeof Image
  }
}

/** The phone shell replaces the browser's type `File`. The index page has kept the original. */
export const makeFile = (data: BlobPart, name: string, options: FilePropertyBag = {}) => {
  const FileType = build.isMobile ? window.WebFile : File
  return new FileType([data], name, { lastModified: Date.now(), ...options })
}

export const dataUrlToFile = (dataUrl: string, name: string, options: FilePropertyBag = {}) => {
  const [head, data] = dataUrl.split(/,(.*)/s)
  const type = head.match(/^data:([^;]*)/)?.[1]
  const text = head.endsWith(';base64') ? atob(data) : unescape(data)
  return makeFile(
    Uint8Array.from(text, character => character.charCodeAt(0)),
    name,
    { type, ...options },
  )
}

/** With a MIME type, the data URL contains that type and not the file's own. */
export const blobToDataUrl = async (blob: Blob, mimeType?: string, callback?: (dataUrl: string) => void) => {
  const own = await readDataUrl(makeFile(blob, randomId(), { type: blob.type }))
  const dataUrl = mimeType ? `data:${mimeType};${own.slice(own.indexOf(';') + 1)}` : own
  callback?.(dataUrl)
  return dataUrl
}

export const imageUrlToDataUrl = async (address: string | null | undefined, mimeType?: string) =>
  address ? blobToDataUrl(await platform.downloadBlob(address), mimeType) : null

interface CompressionOptions {
  /** From 0 to 1. */
  quality?: number
  maxWidth?: number
  maxHeight?: number
}

/** The formats that a canvas can write. Drawings, animations and scans would be damaged, or cannot be read at all. */
const compressible = ['image/jpeg', 'image/png', 'image/webp']

/** The result is never larger than the original. If the picture cannot be made smaller, the original is returned. */
export const compressImage = async (
  file: File,
  { quality, maxWidth = Infinity, maxHeight = Infinity }: CompressionOptions = {},
) => {
  if (!compressible.includes(file.type)) return file
  try {
    const image = await createImageBitmap(file)
    const scale = Math.min(1, maxWidth / image.width, maxHeight / image.height)
    const canvas = document.createElement('canvas')
    canvas.width = Math.max(1, Math.round(image.width * scale))
    canvas.height = Math.max(1, Math.round(image.height * scale))
    canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height)
    image.close()
    const result = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, file.type, quality))
    if (!result) throw new Error('The image could not be compressed.')
    return result.size < file.size ? makeFile(result, file.name, { type: result.type }) : file
  } catch (failure) {
    throw (failure as Error).message
  }
}
