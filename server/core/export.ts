import { sheetCell } from '@contract/sheet-cell'
import writeExcelFile from 'write-excel-file/node'
import type { Context } from './context'
import { asNumber } from './query'
import { Refusal } from './refusal'
import { fieldLabel } from './texts'

export interface SheetColumn {
  /** A field of the record; a dotted path reaches into relations. */
  key: string
  /** Names the heading where the field's own name would not. */
  label?: string
  value?: (record: Record<string, any>) => unknown
}

const recordsInPart = 500
/** A whole list is held in memory while it is written. */
const mostExported = 50_000

/** What of a list is asked for as a spreadsheet, if it is: one part with `should_export`, all of it with `exportable`. */
export const exportedPage = ({ query }: Pick<Context, 'query'>) => {
  if (query.should_export) {
    const page = Math.min(Math.max(1, Math.floor(asNumber(query.should_export) ?? 1)), 1_000_000)
    return { page, per_page: recordsInPart, offset: (page - 1) * recordsInPart }
  }
  // One more tells a list that is too long, which must not pass for the whole.
  return query.exportable ? { page: 1, per_page: mostExported + 1, offset: 0 } : undefined
}

const valueAt = (record: unknown, path: string) =>
  path.split('.').reduce<any>((found, part) => found?.[part], record) ?? undefined

/**
 * Records as a spreadsheet with real numbers and dates, in the caller's language and time. Writing it takes a while, so
 * that is left for after the transaction.
 */
export const exportRows =
  (
    { locale, timezoneOffset }: Pick<Context, 'locale' | 'timezoneOffset'>,
    columns: SheetColumn[],
    records: Record<string, any>[],
  ) =>
  async () => {
    if (records.length > mostExported) throw new Refusal(422, 'too_many_to_export')
    const heads = columns.map(({ key, label }) => ({
      value: fieldLabel(locale, label ?? key),
      fontWeight: 'bold' as const,
    }))
    const cell = (record: Record<string, any>, { key, value }: SheetColumn) => {
      const found = value ? value(record) : valueAt(record, key)
      const name =
        found && typeof found === 'object' && !(found instanceof Date) ? (found[locale] ?? found.name) : found
      return sheetCell(name, timezoneOffset)
    }
    const rows = records.map(record => columns.map(column => cell(record, column)))
    const bytes = await writeExcelFile([heads, ...rows], {
      sheet: 'Sheet',
      columns: columns.map(() => ({ width: 22 })),
    }).toBuffer()
    return new Response(new Uint8Array(bytes), {
      headers: { 'content-type': 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet' },
    })
  }
