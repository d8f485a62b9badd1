import { asMoment, isDay } from '@contract/sheet-cell'
import type { CellInput } from 'jspdf-autotable'
import { newPdfDocument, type PdfDocumentHelper } from '@/components/print/pdf-document'
import { formatDate, formatDateTime } from '@/core/format'
import type { ExportTableData } from './table'

const readable = (value: unknown) => {
  const moment = asMoment(value)
  if (moment) return isDay(value) ? formatDate(value as string) : formatDateTime(moment)
  return (value ?? '') as CellInput
}

/** A report as a document: its title, what it covers, and the table on as many pages as it needs. */
export const reportTableLayout = (
  writer: PdfDocumentHelper,
  columns: ExportTableData['columns'],
  rows: ExportTableData['rows'],
  { title, subtitle }: ExportTableData['options'] = {},
) => ({
  setupDocument() {
    const { pageStartX, pageStartY, pdfDocLastYPos, addTextBlock, addTable } = writer
    const middle = pageStartX + 280
    if (title) addTextBlock(title, middle, pdfDocLastYPos.value + 25, { align: 'center', size: 18 })
    if (subtitle) addTextBlock(subtitle, middle, pdfDocLastYPos.value + 5, { align: 'center', size: 12 })
    const lined = { lineWidth: 1, valign: 'middle' } as const
    addTable({
      head: columns as CellInput[][],
      body: rows.map(row => row.map(readable)),
      startY: pdfDocLastYPos.value + 5,
      margin: { left: pageStartX, right: pageStartX },
      theme: 'plain',
      styles: { font: 'Default' },
      headStyles: { ...lined, overflow: 'linebreak' },
      bodyStyles: lined,
      didDrawPage: ({ settings }) => void (settings.margin.top = pageStartY + 20),
    })
  },
})

export const reportPdf = ({ columns, rows, options }: ExportTableData) => {
  const writer = newPdfDocument()
  reportTableLayout(writer, columns, rows, options).setupDocument()
  return writer.pdfDoc
}
