import type { jsPDF } from 'jspdf'
import { drawnOnCanvas } from '@/components/print-html/picture'

export interface Picture {
  source: string
  width: number
  height: number
}

/** Enough for a sharp print. The file is still small enough for mail, even with a picture in every line. */
const pixelsPerPoint = 4

const redraw = async (source: string, height: number) => {
  // Logos always come marked as PNG. For SVG drawings the browser needs the correct type.
  const named = source.replace(/^data:[^,]*(?=,P)/, 'data:image/svg+xml;base64')
  return (await drawnOnCanvas(named, height * pixelsPerPoint)).toDataURL('image/png')
}

/**
 * Converts any picture that the browser can show for the PDF writer. If it cannot be read, the text in `failure` is
 * logged and the picture is left out.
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

/** Draws a picture as large as possible in a box, vertically centered. */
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
