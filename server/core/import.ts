import { groupsOf } from '@contract/groups'
import { plainLetters } from '@contract/letters'
import { isCellError } from '@contract/sheet-errors.mjs'
import { done } from './answers'
import type { LocalText } from './columns'
import type { Context } from './context'
import { post, type Access, type Endpoint } from './endpoint'
import { storeOnce } from './once'
import { invalid, Refusal, type FieldErrors } from './refusal'
import { readSpreadsheet } from './spreadsheet'
import { defineTexts, fieldLabel, filled, headingOf, say, type Locale } from './texts'

const texts = defineTexts({
  namesakes: [
    'Several records are called “{name}”. Please write one of these instead: {which}',
    'يوجد أكثر من سجل باسم «{name}». يرجى كتابة أحد هذه الأرقام بدلًا منه: {which}',
  ],
  cell_error: ['{field}: this cell shows an error instead of a value', '{field}: هذه الخلية تعرض خطأ بدلًا من قيمة'],
  unread: ['These columns were not read: {headings}', 'لم تتم قراءة هذه الأعمدة: {headings}'],
})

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
interface OwnColumn {
  key: string
  name: LocalText
}

/** Stores what the rows say. What is wrong with one of them goes to `refused`. Then nothing is kept. */
interface Saver<Given> {
  saveAll(context: Context, given: Given[], refused: (index: number, refusal: Refusal) => void): Promise<unknown>
}

type Read<Given> = Given | undefined | Promise<Given | undefined>

interface ImportOptions<Column extends string, Given> extends Access {
  /** The columns that the first row must name, in any order, by their keys or by their labels in either language. */
  required: readonly Column[]
  optional?: readonly Column[]
  ownColumns?(context: Context): Promise<OwnColumn[]>
  /**
   * Loads the records that the rows refer to, once for all rows, and returns the function that reads one row. That
   * function returns what the form would send, and notes in `wrong` what it cannot read. With the `id` of a record the row
   * changes that record. A row for which it returns nothing is left out. Rows that return the same object are one record,
   * each with the next of its lines.
   */
  reader(context: Context, rows: Cells<Column>[]): Promise<(cells: Cells<Column>, wrong: FieldErrors) => Read<Given>>
  /** The resource of the form. Its rules and events are also those of the spreadsheet. */
  into: Saver<Given>
}

/** For `into`, where a record is not stored by a resource. */
export const savingEach = <Given>(save: (context: Context, given: Given) => Promise<unknown>): Saver<Given> => ({
  async saveAll(context, all, refused) {
    for (const [index, given] of all.entries())
      try {
        await save(context, given)
      } catch (refusal) {
        if (!(refusal instanceof Refusal)) throw refusal
        refused(index, refusal)
      }
  },
})

const commas = { en: ', ', ar: '، ' }

const plain = (value: unknown) => plainLetters(String(value ?? '').trim())

/** A date without a time zone is in the time zone of the user. */
const cellText = (cell: unknown) =>
  cell instanceof Date ? cell.toISOString().replace(/(T00:00:00.000)?Z$/, '') : String(cell ?? '').trim()

const labelled = (key: string): OwnColumn => ({ key, name: { en: headingOf('en', key), ar: headingOf('ar', key) } })

/** Exports have these columns too, but nobody expects to set them. */
const givenByServer = ['id', 'created_at'].map(labelled)

const isNamed =
  (heading: string | undefined) =>
  ({ key, name }: OwnColumn) =>
    [key, name.en, name.ar].map(plain).includes(heading!)

const rowsOf = <Column extends string>(
  locale: Locale,
  [head = [], ...body]: unknown[][],
  required: OwnColumn[],
  optional: OwnColumn[],
): { rows: SheetRow<Column>[]; unread: string[] } => {
  const headings: (string | undefined)[] = head.map(plain)
  const hasCells = (place: number) => body.some(row => cellText(row[place]))
  const places = [...required, ...optional].map(column => {
    const place = headings.findIndex(heading => isNamed(heading)(column))
    // If two columns have the same name, the second one takes the second heading.
    if (place >= 0) headings[place] = undefined
    return [column.key, place] as const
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
  const isLost = (heading: string | undefined, place: number) =>
    Boolean(heading) && hasCells(place) && !givenByServer.some(isNamed(heading))
  return { rows, unread: head.map(cellText).filter((_, place) => isLost(headings[place], place)) }
}

/** The number of wrong rows that are listed. Nobody reads more. */
const mostShown = 20

/** What is wrong in each row, by its number. */
class WrongRows extends Map<number, FieldErrors> {
  of(number: number) {
    return this.get(number) ?? this.set(number, {}).get(number)!
  }

  /** Of a record with several rows, what is wrong with a line belongs to the row of that line. */
  note(refusal: unknown, [first, ...others]: number[]) {
    if (!(refusal instanceof Refusal)) throw refusal
    for (const [field, text] of Object.entries(refusal.errors ?? { '': refusal.text })) {
      const line = Number(/^\w+\.(\d+)\./.exec(field)?.[1] ?? 0)
      const wrong = this.of([first, ...others][line] ?? first)
      const noted = Object.keys(wrong).map(column => fieldLabel('en', column))
      // A refusal of the whole row follows from its wrong cells, if there are any.
      if (field ? !noted.includes(fieldLabel('en', field.replace(/_id$/, ''))) : !noted.length) wrong[field] = text
    }
  }

  refuse(locale: Locale) {
    const shown = [...this]
      .filter(([, wrong]) => Object.keys(wrong).length)
      .sort(([one], [other]) => one - other)
      .slice(0, mostShown)
      .map(([number, wrong]) => {
        const told = Object.entries(wrong).map(([field, text]) => say(locale, text, field))
        return [`row_${number}`, { text: `${say(locale, 'row')} ${number}: ${told.join(commas[locale])}` }]
      })
    if (shown.length) throw invalid(Object.fromEntries(shown))
  }
}

const readRows = async <Column extends string, Given>(
  rows: SheetRow<Column>[],
  readRow: (cells: Cells<Column>, wrong: FieldErrors) => Read<Given>,
) => {
  const read: { numbers: number[]; given: Given }[] = []
  const wrongRows = new WrongRows()
  for (const { number, cells } of rows) {
    const failed = Object.keys(cells).filter(column => isCellError(cells[column as Column]))
    const wrong: FieldErrors = Object.fromEntries(failed.map(column => [column, texts.cell_error]))
    try {
      const given = failed.length ? undefined : await readRow(cells, wrong)
      const last = read.at(-1)
      if (given !== undefined && given === last?.given) last.numbers.push(number)
      else if (given !== undefined) read.push({ numbers: [number], given })
    } catch (refusal) {
      wrongRows.note(refusal, [number])
    }
    if (Object.keys(wrong).length) Object.assign(wrongRows.of(number), wrong)
    if (wrongRows.size === mostShown) break
  }
  return { read, wrongRows }
}

/**
 * Imports an uploaded spreadsheet completely or not at all. An error names the wrong rows, and the wrong columns of
 * each.
 */
export const spreadsheetImport = <const Column extends string, Given>(
  path: string,
  { required, optional = [], ownColumns, reader, into, ...access }: ImportOptions<Column, Given>,
): Endpoint => ({
  columns: [...required, ...optional],
  ...post(
    path,
    async outer => {
      const sheet = await readSpreadsheet(outer.body.file)
      return storeOnce({ ...outer, daysFirst: true }, async context => {
        const { locale } = context
        const further = [...optional.map(labelled), ...((await ownColumns?.(context)) ?? [])]
        const { rows, unread } = rowsOf<Column>(locale, sheet, required.map(labelled), further)
        const readRow = await reader(
          context,
          rows.map(({ cells }) => cells),
        )
        const { read, wrongRows } = await readRows(rows, readRow)
        const given = read.map(record => record.given)
        await into.saveAll(context, given, (index, refusal) => {
          wrongRows.note(refusal, read[index].numbers)
          if (wrongRows.size >= mostShown) wrongRows.refuse(locale)
        })
        wrongRows.refuse(locale)
        if (!unread.length) return done(context, 'imported')
        // Stays until it is closed, because somebody may miss what stood in these columns.
        const told = filled(texts.unread, { headings: unread.join(commas[locale]) })
        return { ...done(context, 'imported'), status: 'info', message: say(locale, told) }
      })
    },
    { ...access, ownTransactions: true, largestBody: 10 * 2 ** 20 },
  ),
})

type Name = string | number | LocalText | null | undefined

/** What tells a record from its namesakes: its number, or for a choice its value. */
const markOfRecord = <Found extends object>(record: Found, [value]: Name[]) =>
  String('id' in record ? record.id : value)

/**
 * Finds records by the text of a cell, in any case. By default it is compared with their names in both languages. Of several
 * `names` the first one counts by which any record is found. A text that several records have is refused; their numbers
 * find them.
 */
export const finderOf = <Found extends object>(
  records: Found[],
  names: (record: Found) => Name[] = record => [(record as { name?: Name }).name],
) => {
  const known: Map<string, Found[]>[] = []
  for (const record of records)
    for (const [place, name] of names(record).entries()) {
      const named = (known[place] ??= new Map<string, Found[]>())
      const words = name && typeof name === 'object' ? [name.en, name.ar] : [name]
      for (const word of new Set(words.map(plain))) if (word) named.set(word, [...(named.get(word) ?? []), record])
    }
  const marks = new Map<string, Found>()
  for (const named of known)
    for (const namesakes of named?.values() ?? [])
      if (namesakes.length > 1)
        for (const record of namesakes) marks.set(plain(markOfRecord(record, names(record))), record)

  return (cell: string, among: (record: Found) => boolean = () => true): Found | undefined => {
    for (const named of known) {
      const found = named?.get(plain(cell))?.filter(among) ?? []
      if (found.length === 1) return found[0]
      if (!found.length) continue
      const which = found.map(record => markOfRecord(record, names(record))).join(', ')
      throw new Refusal(422, filled(texts.namesakes, { name: cell, which }))
    }
    const marked = marks.get(plain(cell))
    return marked && among(marked) ? marked : undefined
  }
}

/** Finds what the cell of a column names. An empty cell is no error. */
export const named = <Column extends string, Found>(
  cells: Cells<Column>,
  column: NoInfer<Column>,
  find: (cell: string) => Found | undefined,
  wrong: FieldErrors,
) => {
  if (!cells[column]) return undefined
  try {
    const found = find(cells[column])
    if (!found) wrong[column] = 'missing_record'
    return found
  } catch (refusal) {
    if (!(refusal instanceof Refusal)) throw refusal
    wrong[column] = refusal.text
    return undefined
  }
}

/** Finds the value for a cell, which contains the value itself or its text in either language. */
export const readerOf = (words: Record<string, readonly string[]>) => {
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

/**
 * Returns a function that says whether a row is already stored or repeats an earlier one, so that importing a file again does
 * not double the list. Records of one name are told apart by these fields, unless the stored record or the row leaves them
 * open: somebody may have added a column since.
 */
export const alreadyThere = <Field extends string>(
  stored: ({ name: string } & Record<Field, Name>)[],
  ...fields: Field[]
) => {
  const namesakes = groupsOf(stored, ({ name }) => plain(name))
  const isRepeated = repeats()
  return (row: { name: string } & Record<Field, Name>) => {
    const isSame = (other: Record<Field, Name>) =>
      fields.every(field => !row[field] || !other[field] || plain(row[field]) === plain(other[field]))
    const said = [row.name, ...fields.map(field => row[field] ?? '')]
    return isRepeated(said.join('\n')) || Boolean(namesakes.get(plain(row.name))?.some(isSame))
  }
}
