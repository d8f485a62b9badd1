import { asMoment, sheetCell, type SheetCell } from '@contract/sheet-cell'
import writeExcelFile from 'write-excel-file/browser'
import { placedHeads, type ExportTableData } from './table'

/** The table as an xlsx workbook, in which amounts are numbers and dates are dates. */
export const spreadsheetOf = ({ columns, rows }: ExportTableData) => {
  const heads = placedHeads(columns).map(row => {
    const cells: (SheetCell | null)[] = []
    for (const { content, column } of row) cells[column] = { value: content, fontWeight: 'bold' }
    return Array.from(cells, cell => cell ?? null)
  })
  const cells = [...heads, ...rows.map(row => row.map(value => sheetCell(value, asMoment(value)?.getTimezoneOffset())))]
  const width = Math.max(0, ...cells.map(row => row.length))
  return writeExcelFile(cells, {
    sheet: 'Sheet',
    columns: Array.from({ length: width }, () => ({ width: 22 })),
  }).toBlob()
}
