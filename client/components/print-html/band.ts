import { platform } from '@/core/platform'

/** A picture at the top or the bottom of every page. */
export interface Band {
  url?: string | null
  /** Points. */
  height?: number
}

export const heightOf = (band?: Band) => (band ? (band.height ?? 80) : 0)

const imageOf = (address: string) =>
  new Promise<HTMLImageElement>((resolve, reject) => {
    const image = new window.WebImage()
    image.onload = () => resolve(image)
    image.onerror = () => reject(new Error(`Not a picture: ${address}`))
    image.src = address
  })

/** Whatever kind of picture it was, as a PNG, which every document can hold. */
const asPng = async (url: string) => {
  const address = URL.createObjectURL(await platform.downloadBlob(url))
  try {
    const image = await imageOf(address)
    const canvas = document.createElement('canvas')
    canvas.width = image.naturalWidth || 1200
    canvas.height = image.naturalHeight || 160
    canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height)
    return canvas
  } finally {
    URL.revokeObjectURL(address)
  }
}

/** Nothing when there is no picture or it cannot be read: the document then goes without it. */
export const loadBand = async (url: string | null | undefined, place: 'HEADER' | 'FOOTER') => {
  if (!url) return undefined
  try {
    return await asPng(url)
  } catch (failure) {
    console.error(`FAILED TO RENDER ${place} IMAGE`, failure)
    return undefined
  }
}
