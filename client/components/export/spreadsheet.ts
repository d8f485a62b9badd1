import { workbookOf } from '@contract/workbook'
import writeExcelFile from 'write-excel-file/browser'
import { currencyPrecision } from '@/core/format'
import type { ExportTableData } from './table'

/** The table as an xlsx workbook, in which amounts are numbers and dates are dates. */
export const spreadsheetOf = ({ columns, rows, counts = [] }: ExportTableData) =>
  writeExcelFile(
    ...workbookOf({
      heads: columns,
      rows,
      // The columns run from left to right in both languages.
      rtl: false,
      decimals: column => (counts.includes(column) ? undefined : currencyPrecision()),
    }),
  ).toBlob()
