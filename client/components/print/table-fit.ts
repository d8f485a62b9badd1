import type { PdfDocumentHelper } from './pdf-document'

interface ColumnTexts {
  head: string
  texts: string[]
  wraps?: boolean
}

export const cellPadding = { horizontal: 4, vertical: 5 }

/** The smallest width of a column with long texts, as a multiple of the font size. */
const textWidth = 8

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)

/**
 * The largest font size at which figures and words in headings need not be broken, and the width of each column for it.
 * If even the smallest size is too large, all columns become narrower.
 */
export const fitColumns = ({ pdfDoc, widthOf }: PdfDocumentHelper, columns: ColumnTexts[], width: number) => {
  const widest = (texts: string[]) => texts.reduce((most, text) => Math.max(most, widthOf(text, 1)), 0)
  pdfDoc.setFont('Default', 'bold')
  const heads = columns.map(({ head }) => widest(head.split(' ')))
  pdfDoc.setFont('Default', 'normal')
  const needs = columns.map(({ texts, wraps }, index) => Math.max(heads[index], wraps ? textWidth : widest(texts)))
  // Half a point more, because rounding could make a figure too wide.
  const widthsAt = (size: number) => needs.map(need => need * size + 2 * cellPadding.horizontal + 0.5)
  const fontSize = [10, 9, 8, 7].find(size => sum(widthsAt(size)) <= width) ?? 6
  const widths = widthsAt(fontSize)
  const share = Math.min(1, width / sum(widths))
  return { fontSize, widths: widths.map(needed => needed * share) }
}
