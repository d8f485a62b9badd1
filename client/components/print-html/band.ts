import type { jsPDF } from 'jspdf'
import { imageUrlToDataUrl } from '@/core/helpers/files'
import { drawnOnCanvas } from './picture'

/** A picture at the top or bottom of every page. */
export interface Band {
  url?: string | null
  /** In points. */
  height?: number
}

export const heightOf = (band?: Band) => (band ? (band.height ?? 80) : 0)

/** Draws the picture on every page of a finished document. If the picture cannot be read, it is left out. */
export const addBand = async (
  pdf: jsPDF,
  place: 'HEADER' | 'FOOTER',
  url: string | null | undefined,
  [y, width, height]: [y: number, width: number, height: number],
) => {
  if (!url) return
  try {
    const picture = await drawnOnCanvas((await imageUrlToDataUrl(url))!)
    for (let page = 1; page <= pdf.getNumberOfPages(); page++) {
      // With the same alias, the document contains the picture only once, however many pages show it.
      pdf.setPage(page).addImage(picture, 'PNG', 0, y, width, height, place, 'FAST')
    }
  } catch (failure) {
    console.error(`FAILED TO RENDER ${place} IMAGE`, failure)
  }
}
