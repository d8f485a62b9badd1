import { workbookOf, type HeaderCell } from '@contract/workbook'
import { once } from 'node:events'
import { setImmediate } from 'node:timers/promises'
import { Worker } from 'node:worker_threads'
import writeExcelFile from 'write-excel-file/node'
import type { LocalText } from './columns'
import type { Context } from './context'
import { asDay } from './dates'
import { asList, asNumber } from './query'
import { invalid, Refusal } from './refusal'
import { headingOf, knownLabel, type Locale, type Words } from './texts'
import { workerFile } from './workers'

type Plain = string | number | boolean | Date | null | undefined

type FieldOf<R> = R extends Plain ? never : R extends readonly (infer Entry)[] ? FieldOf<Entry> : keyof R & string

/** The fields of a record and, behind a dot, those of its related records. What lies further is not checked. */
type FieldPath<R> = R extends unknown
  ? { [K in keyof R & string]: K | `${K}.${FieldOf<R[K]>}` }[keyof R & string] | `${string}.${string}.${string}`
  : never

interface ColumnLook {
  /**
   * The heading, where the field's own name does not fit: the name of another field, or a text that the company has
   * written.
   */
  label?: string | LocalText
  /** A heading above this column and the neighbours with the same group. */
  group?: string | LocalText
  /**
   * Written with thousands separators and decimals. Money columns and columns with decimals of a resource are so by
   * themselves.
   */
  amount?: boolean
  /** The values are sent as moments but mean days. For a resource's own columns this is known. */
  day?: boolean
  /**
   * The values are words of the system. The shared texts name them, as they always do for a status or type, or the
   * texts given here.
   */
  states?: boolean | Record<string, Words>
}

interface FieldColumn<R> extends ColumnLook {
  /** A field of the record. A path with dots reaches into related records. */
  key: FieldPath<R>
  value?: undefined
}

interface ValueColumn<R> extends ColumnLook {
  /** Any name, by which people choose the column. */
  key: string
  value: (record: R) => unknown
}

/** A column of a spreadsheet: a field of the record, or a value that is made from it. */
export type SheetColumn<R> = ValueColumn<R> | FieldColumn<R>

const recordsInPart = 500
/** The whole list is in memory while the spreadsheet is written. */
const mostExported = 50_000

/** Refuses before the records are read, which would take seconds of everybody's time. */
export const refuseLongExport = (records: number) => {
  if (records > mostExported) throw new Refusal(422, 'too_many_to_export')
}

/**
 * Which part of a list is asked for as a spreadsheet, if any: one part with `should_export`, all of it with
 * `exportable`.
 */
export const exportedPage = ({ query }: Pick<Context, 'query'>) => {
  if (query.should_export) {
    const page = Math.min(Math.max(1, Math.floor(asNumber(query.should_export) ?? 1)), 1_000_000)
    return { page, per_page: recordsInPart, offset: (page - 1) * recordsInPart }
  }
  // Reads one record more than allowed. If it comes, the list is too long, and a cut list must not look complete.
  return query.exportable ? { page: 1, per_page: mostExported + 1, offset: 0 } : undefined
}

/** The records after number `from`, up to and including number `to`. */
export const exportedRange = (asked: { from?: unknown; to?: unknown }) => {
  const from = asNumber(asked.from) ?? 0
  const to = asNumber(asked.to) ?? from + recordsInPart
  if (!Number.isSafeInteger(from) || from < 0) throw invalid({ from: 'wrong' })
  if (!Number.isSafeInteger(to) || to <= from || to - from > recordsInPart) throw invalid({ to: 'wrong' })
  return { per_page: to - from, offset: from }
}

/** The chosen columns in the order of the sheet. If none are chosen, all of them. */
export const chosenColumns = <R>(columns: SheetColumn<R>[], asked: unknown) => {
  const keys = asList(asked)
  const chosen = columns.filter(({ key }) => keys.includes(key) || keys.includes(key.split('.')[0]))
  return chosen.length ? chosen : columns
}

const valueAt = (record: unknown, path: string) =>
  path
    .split('.')
    .reduce<any>((found, part) => (Array.isArray(found) ? found.map(entry => entry?.[part]) : found?.[part]), record)

/** A cell shows a related record by its name, and a list by its entries. */
const shown = (locale: Locale, value: any): unknown => {
  if (Array.isArray(value))
    return value
      .map(entry => shown(locale, entry) ?? '')
      .filter(entry => entry !== '')
      .join(', ')
  if (!value || typeof value !== 'object' || value instanceof Date) return value
  return shown(locale, value[locale] ?? value.name ?? value.company_name)
}

type Reader = Pick<Context, 'locale' | 'timeZone'>

const cellOf = (reader: Reader, record: Record<string, any>, { key, value, day, ...column }: SheetColumn<any>) => {
  const { locale } = reader
  const found = shown(locale, value ? value(record) : valueAt(record, key))
  if (day) return asDay(found, reader)
  const { states = /(^|[._])(status|state|type|gender)$/.test(key) } = column
  if (!states || typeof found !== 'string') return found
  const own = states !== true && Object.hasOwn(states, found) ? states[found] : undefined
  return own?.[locale === 'ar' ? 1 : 0] ?? knownLabel(locale, found) ?? found
}

const headsOf = (locale: Locale, columns: SheetColumn<any>[]) => {
  const named = (name: string | LocalText) => (typeof name === 'string' ? headingOf(locale, name) : name[locale])
  const titles = columns.map(({ key, label }) => named(label ?? key))
  const groups = columns.map(({ group }) => group && named(group))
  if (!groups.some(Boolean)) return [titles]
  const above = groups.flatMap((content, index): HeaderCell[] => {
    if (!content) return [{ content: titles[index], rowSpan: 2 }]
    const colSpan = [...groups.slice(index), undefined].findIndex(other => other !== content)
    return groups[index - 1] === content ? [] : [{ content, colSpan }]
  })
  return [above, titles.filter((_, index) => groups[index])]
}

/** At least two decimals, and more if an amount in the column has more, so that none are hidden. */
const decimalsOf = (values: unknown[], amount?: boolean) => {
  const needed = [0, 2, 3].find(places =>
    values.every(value => typeof value !== 'number' || Number(value.toFixed(places)) === value),
  )
  return needed === 0 ? (amount ? 2 : undefined) : (needed ?? 4)
}

/** Milliseconds of work after which others get their answers. */
const longestStretch = 10

/** Maps a long list without keeping others waiting. */
const inStretches = async <Entry, Result>(entries: Entry[], work: (entry: Entry, index: number) => Result) => {
  const results: Result[] = []
  let began = performance.now()
  for (const [index, entry] of entries.entries()) {
    results.push(work(entry, index))
    if (performance.now() - began < longestStretch) continue
    await setImmediate()
    began = performance.now()
  }
  return results
}

/** The file of `workbookOf`. Only a long one is worth a thread of its own, which gets the rows in parts. */
export const fileOf = async (workbook: Parameters<typeof workbookOf>[0]) => {
  const { heads, rows } = workbook
  if (rows.length <= recordsInPart) return new Uint8Array(await writeExcelFile(...workbookOf(workbook)).toBuffer())
  const writer = new Worker(workerFile('workbook'), { execArgv: [] })
  const starts = rows.flatMap((_, index) => (index % recordsInPart ? [] : index))
  const sendAll = async () => {
    await inStretches(starts, start =>
      writer.postMessage(
        workbookOf({ ...workbook, heads: start ? [] : heads, rows: rows.slice(start, start + recordsInPart) }),
      ),
    )
    writer.postMessage(null)
  }
  try {
    const [[bytes]] = await Promise.all([once(writer, 'message'), sendAll()])
    return bytes as Uint8Array<ArrayBuffer>
  } finally {
    void writer.terminate()
  }
}

/**
 * Writes records into a spreadsheet with real numbers and dates, in the caller's language and time zone. That takes a
 * while, so it happens after the transaction. Only the cells are made before: the records need much more memory, and the
 * next ones are read when these are gone.
 */
export const exportRows = async <R extends object>(
  reader: Reader,
  columns: NoInfer<SheetColumn<R>>[],
  records: R[],
) => {
  const { locale, timeZone } = reader
  refuseLongExport(records.length)
  const rows = await inStretches(records, record => columns.map(column => cellOf(reader, record, column)))
  return async () => {
    const decimals = await inStretches(columns, ({ amount }, index) =>
      decimalsOf(
        rows.map(row => row[index]),
        amount,
      ),
    )
    const bytes = await fileOf({
      heads: headsOf(locale, columns),
      rows,
      rtl: locale === 'ar',
      timeZone,
      decimals: column => decimals[column],
    })
    return new Response(bytes, {
      headers: {
        'content-type': 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
        'content-length': String(bytes.length),
      },
    })
  }
}
