import type { PdfDocumentHelper } from './pdf-document'

interface ColumnTexts {
  head: string
  texts: string[]
  wraps?: boolean
}

export const cellPadding = { horizontal: 4, vertical: 5 }

/** The least that a column of long texts gets, and how much wider bold heads are, both in font sizes. */
const [textWidth, boldness] = [9, 1.1]

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)

/**
 * The largest font size at which no figure and no word of a head is broken, and the width that each column then needs.
 * Where even the smallest is too large, all columns give way alike.
 */
export const fitColumns = ({ widthOf }: PdfDocumentHelper, columns: ColumnTexts[], width: number) => {
  const widest = (texts: string[]) => texts.reduce((most, text) => Math.max(most, widthOf(text, 1)), 0)
  const needs = columns.map(({ head, texts, wraps }) =>
    Math.max(boldness * widest(head.split(' ')), wraps ? textWidth : widest(texts)),
  )
  // Half a point more, or rounding decides whether a figure fits.
  const widthsAt = (size: number) => needs.map(need => need * size + 2 * cellPadding.horizontal + 0.5)
  const fontSize = [10, 9, 8, 7].find(size => sum(widthsAt(size)) <= width) ?? 6
  const widths = widthsAt(fontSize)
  const share = Math.min(1, width / sum(widths))
  return { fontSize, widths: widths.map(needed => needed * share) }
}
