import { workbookOf } from '@contract/workbook'
import writeExcelFile from 'write-excel-file/browser'
import { currencyPrecision } from '@/core/format'
import type { ExportTableData } from './table'

/** The table as an Excel workbook with real numbers and dates. */
export const spreadsheetOf = ({ columns, rows, counts = [] }: ExportTableData) =>
  writeExcelFile(
    ...workbookOf({
      heads: columns,
      rows,
      // The order of the columns is from left to right in both languages.
      rtl: false,
      decimals: column => (counts.includes(column) ? undefined : currencyPrecision()),
    }),
  ).toBlob()
