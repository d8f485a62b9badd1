export interface HeaderCell {
  content: string
  colSpan?: number
  rowSpan?: number
}

/** The table that a report hands over to be exported. */
export interface ExportTableData {
  columns: (string | HeaderCell)[][]
  rows: unknown[][]
  options?: { title?: string; subtitle?: string }
}

/** `Trial balance (2024-01-01 - 2024-03-31)` */
export const exportName = ({ title, subtitle }: ExportTableData['options'] = {}) =>
  [title, subtitle && `(${subtitle})`].filter(Boolean).join(' ') || 'Sheet 1'
