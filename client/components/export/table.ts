export interface HeaderCell {
  content: string
  colSpan?: number
  rowSpan?: number
}

/** The table that a report hands over to be exported. */
export interface ExportTableData {
  columns: (string | HeaderCell)[][]
  /** Amounts are numbers and dates ISO texts or dates, so that a spreadsheet can reckon with them; codes are texts. */
  rows: unknown[][]
  options?: { title?: string; subtitle?: string }
}

/** The cells of the header rows, each with its first column. Below a cell of several rows an empty one may stand or not. */
export const placedHeads = (rows: ExportTableData['columns']) => {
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

/** `Trial balance (2024-01-01 - 2024-03-31)` */
export const exportName = ({ title, subtitle }: ExportTableData['options'] = {}) =>
  [title, subtitle && `(${subtitle})`].filter(Boolean).join(' ') || 'Sheet 1'
