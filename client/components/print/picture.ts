import type { jsPDF } from 'jspdf'
import { drawnOnCanvas } from '@/components/print-html/picture'

export interface Picture {
  source: string
  width: number
  height: number
}

/** Enough for a sharp print, and small enough to mail a document with a picture in every line. */
const pixelsPerPoint = 4

const redraw = async (source: string, height: number) => {
  // Screens pass every logo on as a PNG; only of a drawing must the browser know that it is one.
  const named = source.replace(/^data:[^,]*(?=,P)/, 'data:image/svg+xml;base64')
  return (await drawnOnCanvas(named, height * pixelsPerPoint)).toDataURL('image/png')
}

/**
 * A picture as the PDF writer takes it, whatever kind the browser can show. One that cannot be read is logged under
 * `failure` and left out.
 */
export const loadPicture = async (
  pdfDoc: jsPDF,
  source: string | null | undefined,
  height: number,
  failure: string,
): Promise<Picture | undefined> => {
  if (!source) return undefined
  try {
    const drawn = await redraw(source, height).catch(() => source)
    const { width, height: full } = pdfDoc.getImageProperties(drawn)
    return { source: drawn, width, height: full }
  } catch (error) {
    console.error(failure, error)
    return undefined
  }
}

/** Draws a picture as large as it fits into a box, halfway down. */
export const drawPicture = (
  pdfDoc: jsPDF,
  picture: Picture,
  [x, y, width, height]: [x: number, y: number, width: number, height: number],
  failure: string,
) => {
  const scale = Math.min(width / picture.width, height / picture.height)
  const drawnHeight = picture.height * scale
  try {
    pdfDoc.addImage(picture.source, 'PNG', x, y + (height - drawnHeight) / 2, picture.width * scale, drawnHeight)
  } catch (error) {
    console.error(failure, error)
  }
}
