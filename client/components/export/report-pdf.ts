import { asMoment, isDay } from '@contract/sheet-cell'
import { placedHeads } from '@contract/workbook'
import { newPdfDocument, type PdfDocumentHelper } from '@/components/print/pdf-document'
import { cellPadding, fitColumns } from '@/components/print/table-fit'
import { formatDate, formatDateTime, formatNumber } from '@/core/format'
import type { ExportTableData } from './table'

const readable = (value: unknown) => {
  const moment = asMoment(value)
  if (moment) return isDay(value) ? formatDate(value as string) : formatDateTime(moment)
  return String(typeof value === 'number' ? formatNumber(value, { money: true, currency: false }) : (value ?? ''))
}

/** A word longer than the code of a currency or "am" and "pm", which belong to a figure. */
const word = /\p{L}{4}/u

/** A report as a printable document: its title, its filters, and the table on as many pages as necessary. */
export const reportTableLayout = (
  writer: PdfDocumentHelper,
  columns: ExportTableData['columns'],
  rows: ExportTableData['rows'],
  { title, subtitle }: ExportTableData['options'] = {},
) => ({
  setupDocument() {
    const { pageStartX, pageStartY, pageWidth, pdfDocLastYPos, addTextBlock, addTable } = writer
    const middle = pageStartX + 280
    if (title) addTextBlock(title, middle, pdfDocLastYPos.value + 25, { align: 'center', size: 18 })
    if (subtitle) addTextBlock(subtitle, middle, pdfDocLastYPos.value + 5, { align: 'center', size: 12 })

    const head = placedHeads(columns)
    const body = rows.map(row => row.map(readable))
    const count = body.reduce((most, { length }) => Math.max(most, length), 0)
    const filled = Array.from({ length: count }, (_, index) => {
      const texts = body.map(row => row[index] ?? '')
      const own = head.flat().findLast(({ column, colSpan }) => column === index && colSpan === 1)
      return { head: own?.content ?? '', texts, wraps: texts.some(text => word.test(text)) }
    })
    const { fontSize, widths } = fitColumns(writer, filled, pageWidth)
    const aligned = filled.map((_, index) =>
      rows.some(row => typeof row[index] === 'number') ? ({ halign: 'right' } as const) : {},
    )
    const lined = { lineWidth: 1, valign: 'middle' } as const
    addTable({
      head: head.map(row => row.map(cell => (cell.colSpan > 1 ? cell : { ...cell, styles: aligned[cell.column] }))),
      // All rows must have the same length. Otherwise a short one would begin at the wrong side of an Arabic page.
      body: body.map(row =>
        widths.map((minCellWidth, index) => ({
          content: row[index] ?? '',
          styles: { minCellWidth, ...aligned[index] },
        })),
      ),
      startY: pdfDocLastYPos.value + 5,
      margin: { top: pageStartY + 20, left: pageStartX, right: pageStartX },
      rowPageBreak: 'avoid',
      theme: 'plain',
      styles: { font: 'Default', fontSize, cellPadding },
      headStyles: { ...lined, overflow: 'linebreak' },
      bodyStyles: lined,
    })
  },
})

export const reportPdf = ({ columns, rows, options }: ExportTableData) => {
  const writer = newPdfDocument()
  reportTableLayout(writer, columns, rows, options).setupDocument()
  return writer.pdfDoc
}
