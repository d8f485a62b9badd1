import { sheetCell, type SheetCell } from './sheet-cell'

export interface HeaderCell {
  content: string
  colSpan?: number
  rowSpan?: number
}

export type HeaderRows = (string | HeaderCell)[][]

/**
 * The cells of the header rows, each with its first column. Below a cell that covers several rows, there may be an
 * empty cell or none.
 */
export const placedHeads = (rows: HeaderRows) => {
  const takenUntil: number[] = []
  return rows.map((cells, row) => {
    let next = 0
    return cells.flatMap(cell => {
      const { content, colSpan = 1, rowSpan = 1 } = typeof cell === 'string' ? { content: cell } : cell
      if (!content && takenUntil[next] > row) {
        next++
        return []
      }
      while (takenUntil[next] > row) next++
      const column = next
      while (next < column + colSpan) takenUntil[next++] = row + rowSpan
      return { content, colSpan, rowSpan, column }
    })
  })
}

interface Workbook {
  heads: HeaderRows
  rows: unknown[][]
  rtl: boolean
  /** The reader's time zone. The default is the local one. */
  timeZone?: string
  /** The number of decimals for a column with amounts. Other numbers, such as ids, get no format. */
  decimals: (column: number) => number | undefined
}

const widths = { least: 14, most: 50 }
/** Only these rows decide the widths, because in a long list a width need not fit every row. */
const rowsMeasured = 200

/**
 * The arguments for the spreadsheet writer, in the browser and on the server: `writeExcelFile(...workbookOf(table))`.
 */
export const workbookOf = ({ heads, rows, rtl, timeZone, decimals }: Workbook) => {
  const placed = placedHeads(heads)
  const count = Math.max(
    rows.reduce((most, { length }) => Math.max(most, length), 0),
    ...placed.flat().map(({ column, colSpan }) => column + colSpan),
  )
  const columns = Array.from({ length: count }, (_, column) => column)

  const top = placed.map(cells =>
    columns.map(column => {
      const head = cells.find(cell => cell.column === column)
      if (!head) return null
      const { content: value, colSpan: columnSpan, rowSpan } = head
      const look = { fontWeight: 'bold', align: 'center', alignVertical: 'center', backgroundColor: '#EFF3F6' } as const
      return { value, ...look, ...(columnSpan > 1 && { columnSpan }), ...(rowSpan > 1 && { rowSpan }) }
    }),
  )

  const formats = columns.map(decimals).map(places => (places ? `#,##0.${'0'.repeat(places)}` : undefined))
  const cellOf = (value: unknown, column: number): SheetCell | null =>
    typeof value === 'number' && formats[column] ? { value, format: formats[column] } : sheetCell(value, timeZone)
  const body = rows.map(row => row.map(cellOf))

  const measured = [...top, ...body.slice(0, rowsMeasured)]
  const lengthOf = (cell?: SheetCell | null) =>
    !cell || 'columnSpan' in cell ? 0 : cell.value instanceof Date ? cell.format!.length : String(cell.value).length
  const widthOf = (column: number) =>
    Math.min(widths.most, Math.max(widths.least, ...measured.map(row => lengthOf(row[column]) + 4)))

  const options = {
    sheet: 'Sheet',
    columns: columns.map(column => ({ width: widthOf(column) })),
    rightToLeft: rtl,
    ...(top.length && { stickyRowsCount: top.length }),
  }
  return [[...top, ...body], options] as [(SheetCell | null)[][], typeof options]
}
