import { sheetCell } from '@contract/sheet-cell'
import writeExcelFile from 'write-excel-file/browser'
import type { ExportTableData, HeaderCell } from './table'

const headerCells = (cell: string | HeaderCell) => {
  const { content, colSpan = 1 } = typeof cell === 'string' ? { content: cell } : cell
  return [{ value: content, fontWeight: 'bold' as const }, ...Array<null>(colSpan - 1).fill(null)]
}

/** The table as an xlsx workbook, in which amounts are numbers and dates are dates. */
export const spreadsheetOf = ({ columns, rows }: ExportTableData) => {
  const clock = (value: unknown) =>
    (value instanceof Date ? value : new Date(typeof value === 'string' ? value : Date.now())).getTimezoneOffset()
  const cells = [
    ...columns.map(row => row.flatMap(headerCells)),
    ...rows.map(row => row.map(value => sheetCell(value, clock(value) || 0))),
  ]
  const width = Math.max(0, ...cells.map(row => row.length))
  return writeExcelFile(cells, {
    sheet: 'Sheet',
    columns: Array.from({ length: width }, () => ({ width: 22 })),
  }).toBlob()
}
