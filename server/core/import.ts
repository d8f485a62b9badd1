import { done } from './answers'
import type { LocalText } from './columns'
import type { Context } from './context'
import { post, type Access } from './endpoint'
import { storeOnce } from './once'
import { invalid, Refusal, type FieldErrors } from './refusal'
import { readSpreadsheet } from './spreadsheet'
import { fieldLabel, say, type Locale, type Words } from './texts'

/**
 * The cells of one row in a spreadsheet, by column, as texts. A day is "2026-03-05"; an empty or missing cell is "".
 */
export type Cells<Column extends string> = Record<Column, string>

interface SheetRow<Column extends string> {
  /** The row number that the spreadsheet program shows. */
  number: number
  cells: Cells<Column>
}

/** A column with a name that the company has chosen. */
export interface OwnColumn {
  key: string
  name: LocalText
}

export interface ImportOptions<Column extends string, Read> extends Access {
  /** The columns that the first row must name, in any order, by their keys or by their labels in either language. */
  required: readonly Column[]
  optional?: readonly Column[]
  ownColumns?(context: Context): Promise<OwnColumn[]>
  /**
   * Loads the records that the rows refer to, once for all rows, and returns the function that reads one row. That
   * function throws `invalid({ column: text })`.
   */
  reader(context: Context, rows: Cells<Column>[]): Promise<(cells: Cells<Column>) => Read | Promise<Read>>
  /** Called only if every row is valid. */
  store(context: Context, read: Read[]): Promise<unknown>
}

const commas = { en: ', ', ar: '، ' }

const plain = (value: unknown) =>
  String(value ?? '')
    .trim()
    .toLowerCase()

/** A date without a time zone is in the time zone of the user. */
const cellText = (cell: unknown) =>
  cell instanceof Date ? cell.toISOString().replace(/(T00:00:00.000)?Z$/, '') : String(cell ?? '').trim()

const labelled = (key: string): OwnColumn => ({ key, name: { en: fieldLabel('en', key), ar: fieldLabel('ar', key) } })

const rowsOf = <Column extends string>(
  locale: Locale,
  [head = [], ...body]: unknown[][],
  required: OwnColumn[],
  optional: OwnColumn[],
): SheetRow<Column>[] => {
  const headings: (string | undefined)[] = head.map(plain)
  const places = [...required, ...optional].map(({ key, name }) => {
    const place = headings.findIndex(heading => [key, name.en, name.ar].map(plain).includes(heading!))
    // If two columns have the same name, the second one takes the second heading.
    if (place >= 0) headings[place] = undefined
    return [key, place] as const
  })
  if (places.slice(0, required.length).some(([, place]) => place < 0)) {
    const expected = required.map(({ name }) => name[locale]).join(commas[locale])
    throw invalid({ file: { text: `${say(locale, 'sheet_columns')}: ${expected}` } })
  }
  const rows = body
    .map((row, index) => ({
      number: index + 2,
      cells: Object.fromEntries(places.map(([key, place]) => [key, cellText(row[place])])) as Cells<Column>,
    }))
    .filter(({ cells }) => Object.values(cells).some(Boolean))
  if (!rows.length) throw invalid({ file: 'required' })
  return rows
}

/** The number of wrong rows that are listed. Nobody reads more. */
const mostShown = 20

const readRows = async <Column extends string, Read>(
  { locale }: Context,
  rows: SheetRow<Column>[],
  readRow: (cells: Cells<Column>) => Read | Promise<Read>,
) => {
  const read: Read[] = []
  const wrong: FieldErrors = {}
  for (const { number, cells } of rows)
    try {
      read.push(await readRow(cells))
    } catch (refusal) {
      if (!(refusal instanceof Refusal)) throw refusal
      const texts = Object.entries(refusal.errors ?? { '': refusal.text }).map(([field, text]) =>
        say(locale, text, field),
      )
      wrong[`row_${number}`] = { text: `${say(locale, 'row')} ${number}: ${texts.join(commas[locale])}` }
      if (Object.keys(wrong).length === mostShown) break
    }
  if (Object.keys(wrong).length) throw invalid(wrong)
  return read
}

/**
 * Imports an uploaded spreadsheet completely or not at all. An error names the wrong rows, and the wrong columns of
 * each.
 */
export const spreadsheetImport = <const Column extends string, Read>(
  path: string,
  { required, optional = [], ownColumns, reader, store, ...access }: ImportOptions<Column, Read>,
) =>
  post(
    path,
    async outer => {
      const sheet = await readSpreadsheet(outer.body.file)
      return storeOnce({ ...outer, daysFirst: true }, async context => {
        const further = [...optional.map(labelled), ...((await ownColumns?.(context)) ?? [])]
        const rows = rowsOf<Column>(context.locale, sheet, required.map(labelled), further)
        const readRow = await reader(
          context,
          rows.map(({ cells }) => cells),
        )
        await store(context, await readRows(context, rows, readRow))
        return done(context, 'created')
      })
    },
    { ...access, ownTransactions: true, largestBody: 10 * 2 ** 20 },
  )

type Name = string | number | LocalText | null | undefined

/** Finds records by the text of a cell, in any case. By default it is compared with their names in both languages. */
export const finderOf = <Found extends object>(
  records: Found[],
  names: (record: Found) => Name[] = record => [(record as { name?: Name }).name],
) => {
  const known = new Map<string, Found>()
  for (const record of records)
    for (const name of names(record).flatMap(name => (name && typeof name === 'object' ? [name.en, name.ar] : name)))
      if (plain(name) && !known.has(plain(name))) known.set(plain(name), record)
  return (cell: string) => known.get(plain(cell))
}

/** Finds the value for a cell, which contains the value itself or its text in either language. */
export const readerOf = (words: Record<string, Words>) => {
  const find = finderOf(
    Object.keys(words).map(value => ({ value })),
    ({ value }) => [value, ...words[value]],
  )
  return (cell: string) => find(cell)?.value ?? cell
}

/** Returns a function that says whether a value is already taken: by the given ones, or by an earlier call. */
export const repeats = (taken: Iterable<string | null> = []) => {
  const seen = new Set([...taken].map(plain))
  return (value: string) => seen.size === seen.add(plain(value)).size
}
