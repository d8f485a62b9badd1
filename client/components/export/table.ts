import { withoutMarks } from '@contract/isolated'
import { numberOrZero } from '@contract/values'
import type { HeaderRows } from '@contract/workbook'
import { cellOf, cellText, headRows, isAmount, isMoney, sumOfColumn, type Column } from '@/components/list/columns'
import type { AnyRecord } from '@/core/crud'
import { listed, t } from '@/core/i18n'

/** The table that a report provides for an export. */
export interface ExportTableData {
  columns: HeaderRows
  /**
   * Amounts are numbers, and dates are ISO texts or date objects, so that a spreadsheet can calculate with them. Codes
   * are texts.
   */
  rows: unknown[][]
  /** The indexes of columns with numbers that are not money. */
  counts?: number[]
  options?: { title?: string; subtitle?: string }
}

const exportedValue = (column: Column<any>, row: AnyRecord, index: number) => {
  const cell = cellOf(column, row, index)
  if (isAmount(column)) return numberOrZero(cell.value)
  if (column.badges) return listed(column.badges(cell).map(([text]) => t(text)))
  return column.kind === 'date' || column.kind === 'datetime' ? cell.value : cellText(column, cell)
}

/** A table on the screen with its headings and the sums of its page. */
export const tableOfColumns = (columns: Column<any>[], rows: AnyRecord[]): ExportTableData => {
  const sums = columns.map((column, place) => (column.sum ? sumOfColumn(column, rows) : place ? '' : t('shared.total')))
  return {
    columns: headRows(columns).map(heads => heads.map(({ title, ...spans }) => ({ ...spans, content: t(title) }))),
    rows: [
      ...rows.map((row, index) => columns.map(column => exportedValue(column, row, index))),
      ...(columns.some(({ sum }) => sum) ? [sums] : []),
    ],
    counts: columns.flatMap((column, place) => (isMoney(column) ? [] : [place])),
  }
}

/** Without signs that the name of a file cannot have. */
export const fileWords = (text: string) =>
  withoutMarks(text)
    .replaceAll('/', '-')
    .replaceAll(':', '')
    .replace(/[\\*?"<>|]/g, ' ')

/** In the form `Trial balance (2024-01-01 - 2024-03-31)`. */
export const exportName = ({ title, subtitle }: ExportTableData['options'] = {}) =>
  fileWords([title, subtitle && `(${subtitle})`].filter(Boolean).join(' ')) || 'Sheet 1'
