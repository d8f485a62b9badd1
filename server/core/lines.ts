import { and, eq, getTableColumns, sql, type InferSelectModel, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { isDeepStrictEqual } from 'node:util'
import { bodySizes } from './body'
import { among, type ColumnName } from './columns'
import type { Context } from './context'
import type { Changes } from './events'
import { readRows } from './input'
import { asId, asObject, parseField } from './query'
import { dealt, idsOf, many, record, versionOf, type Field, type Fields, type RecordType } from './record'
import { collecting, invalid, type FieldErrors } from './refusal'
import { insertableParts } from './rows'

// Reads, checks and stores the lines of documents, such as the items of an invoice.

type Row = Record<string, any>

/** The kinds of lines of a document, by the names of their fields. */
export type LineKinds = Record<string, AnyLines>
type NoLines = Record<never, never>
type Answered<L extends LineKinds> = { [K in keyof L]: L[K]['answered'] }

/** All lines of each kind, as they will be stored. */
export type LinesRead<L extends LineKinds> = { [K in keyof L]: Awaited<ReturnType<L[K]['read']>> }
/** All lines of each kind, as they are stored now. */
export type LinesStored<L extends LineKinds> = { [K in keyof L]: Awaited<ReturnType<L[K]['stored']>> }

/** A line that will be stored. If the document has it already, it has its id and all stored values. */
export type Line<T extends PgTable, L extends LineKinds = NoLines> = Omit<InferSelectModel<T>, 'id'> & {
  id?: number
} & LinesRead<L>

interface LinesOptions<T extends PgTable, L extends LineKinds> {
  /** The fields that a request can write. */
  fields: readonly ColumnName<T>[]
  /**
   * Lines that each of these lines has itself. If their table has a column with the name of `parent`, too, it gets the id of
   * the document.
   */
  lines?: L
  /** A document needs at least one line. */
  required?: boolean
  /** Rows without a value in this column are left out, because forms also send rows that nobody has filled in. */
  naming?: ColumnName<T>
  /**
   * For lines that other records know by their ids. A program may send them without ids, and then each takes the place of
   * the stored line that is most like it. `record` says what a line is about, if it is no mere text.
   */
  knownBy?: { record: ColumnName<T>[]; price: ColumnName<T> }
  /** The values by which these lines differ from other lines of the document in the same table. */
  only?: Partial<InferSelectModel<T>>
  /** Fills in what a line does not say itself. It may read further values from `sent`. */
  complete?: (context: Context, line: Line<T, NoInfer<L>>, sent: Row) => unknown
  /** Checks a completed line beyond the rules of its columns. */
  check?: (context: Context, line: Line<T, NoInfer<L>>, sent: Row) => FieldErrors | void | Promise<FieldErrors | void>
}

/** The lines that were sent for one document. `name` is their name in refusals. */
interface Sent {
  name: string
  sent: unknown
  former: Row[]
}

/** A line that was sent, and the stored one whose place it takes. */
interface Given {
  name: string
  row: Row
  known?: Row
  line: Row
}

/** The lines of one document that will replace its former lines. */
interface Wanted {
  document: number
  lines: Row[]
  former: Row[]
  /** If the document is a line itself: the column and the id of the document above. */
  above?: Row
}

/** Lines of any table, for code that treats all kinds alike. */
interface AnyLines {
  stored(context: Context, document: number): Promise<Row[]>
  read(context: Context, name: string, sent: unknown, former?: any[]): Promise<any[]>
  store(context: Context, name: string, document: number, lines: any[], former?: any[]): Promise<Changes>
  /** A field of the document's record with its lines. */
  answered: Field<any>
  /** The same for several documents at once. This is used for the lines of lines. */
  ofEach: {
    stored(context: Context, documents: number[]): Promise<Row[][]>
    read(context: Context, documents: Sent[]): Promise<Row[][]>
    store(context: Context, documents: Wanted[]): Promise<Changes[]>
    told(line: Row): Row
  }
}

const mostLines = 5000

/** Options for an endpoint that takes lines in these fields. */
export const takingLines = (...names: string[]) => ({
  largestBody: bodySizes.document,
  longerLists: Object.fromEntries(names.map(name => [name, mostLines])),
})

/** Takes a list, a list as JSON text, or what a form makes of `items[0][quantity]`. Returns undefined for anything else. */
const asLines = (sent: unknown): Row[] | undefined => {
  if (sent === undefined || sent === null || sent === '') return []
  try {
    const list = typeof sent === 'string' ? parseField(sent, { '': mostLines }) : sent
    const entries = typeof list === 'object' ? Object.values(list) : undefined
    const lines = entries?.map(entry => (typeof entry === 'string' ? parseField(entry) : entry))
    return lines?.every(line => line && typeof line === 'object') ? lines.map(asObject) : undefined
  } catch {
    return undefined
  }
}

/** Puts a name before the names of changes: "quantity" becomes "items.3.quantity". */
export const within = (name: string, changes: Changes): Changes =>
  Object.fromEntries(Object.entries(changes).map(([field, change]) => [`${name}.${field}`, change]))

/** The changes by which the lines of a deleted document have gone with it. */
export const linesGone = (name: string, told: Row[]) =>
  within(name, Object.fromEntries(told.map((line, position) => [position, [line, null]])))

/**
 * Describes the lines of a document: the rows of `table` whose column `parent` refers to it. If the table has a column
 * `position`, the lines keep their order.
 */
export const linesOf = <T extends PgTable, L extends LineKinds = NoLines>(
  table: T,
  parent: ColumnName<T>,
  options: LinesOptions<NoInfer<T>, L>,
) => {
  type Stored = InferSelectModel<T> & LinesStored<L>
  const { fields, required, naming, knownBy, only = {}, complete, check } = options
  const kinds = Object.entries(options.lines ?? {})
  const columns = getTableColumns(table) as Record<string, PgColumn>
  const content = Object.keys(columns).filter(
    name => !['id', 'tenant_id', 'created_at', 'updated_at', parent].includes(name),
  )
  const ofKind = and(...Object.entries(only).map(([name, value]) => eq(columns[name], value)))
  const order: SQL[] = [columns.position, columns.id].filter(Boolean).map(column => sql`${column}`)

  const storedOfEach = async (context: Context, documents: number[]) => {
    if (!documents.length) return []
    const lines: Row[] = await context.db
      .select()
      .from(table as PgTable)
      .where(and(among(columns[parent], documents), ofKind))
      .orderBy(...order)
    for (const [name, kind] of kinds) {
      const own = await kind.ofEach.stored(context, idsOf(lines) as number[])
      lines.forEach((line, index) => (line[name] = own[index]))
    }
    return dealt(
      documents.map(id => ({ id })),
      lines.map(line => [line[parent], line]),
    )
  }

  /** In which columns lines are alike, beginning with those that are most alike. */
  const likeness = knownBy
    ? [[knownBy.price, 'name', 'quantity'], [knownBy.price, 'name'], [knownBy.price], ['name'], []]
    : []

  /** Finds the stored lines of those that were sent without ids. If several are alike, they keep their order. */
  const recognize = (given: Given[], former: Row[]) => {
    const taken = new Set(given.map(({ known }) => known))
    for (const names of likeness) {
      const likenessOf = (line: Row) => {
        const record = knownBy!.record.map(name => line[name])
        // Lines that are only texts are not alike for having no record.
        return names.length || record.some(Boolean)
          ? JSON.stringify([record, names.map(name => line[name])])
          : undefined
      }
      const open = new Map<string | undefined, Row[]>()
      for (const line of former.filter(line => !taken.has(line))) {
        const alike = open.get(likenessOf(line))
        if (alike) alike.push(line)
        else open.set(likenessOf(line), [line])
      }
      open.delete(undefined)
      for (const entry of given.filter(({ known }) => !known)) {
        const known = open.get(likenessOf(entry.line))?.shift()
        if (known) Object.assign(entry, { known, line: { ...known, ...entry.line } })
        taken.add(known)
      }
    }
  }

  const readOfEach = async (context: Context, documents: Sent[]) => {
    const errors: FieldErrors = {}
    const refuseWrong = () => {
      if (Object.keys(errors).length) throw invalid(errors)
    }
    const ofDocuments = documents.map(({ name, sent, former }) => {
      const rows = asLines(sent)
      if (!rows || rows.length > mostLines) errors[name] = 'wrong'
      const unclaimed = new Map(former.map(line => [line.id, line]))
      const given = (rows ?? []).flatMap((row, place) => {
        if (naming && !row[naming]) return []
        const known = unclaimed.get(asId(row.id))
        unclaimed.delete(known?.id)
        return [{ name: `${name}.${place}`, row, known, line: { ...known } } as Given]
      })
      if (required && !given.length) errors[name] ??= 'required'
      return given
    })
    refuseWrong()

    const given = ofDocuments.flat()
    const rows = given.map(({ row }) => row)
    const values = await readRows(context, table, fields, index => given[index].name, rows).catch(collecting(errors))
    values?.forEach((read, index) => Object.assign(given[index].line, read))
    if (values) ofDocuments.forEach((lines, index) => recognize(lines, documents[index].former))
    for (const [kindName, kind] of kinds) {
      // A stored line keeps its own lines if none were sent.
      const sent = given.filter(({ row, known }) => !known || row[kindName] !== undefined)
      const own = sent.map(({ name, row, known }) => ({
        name: `${name}.${kindName}`,
        sent: row[kindName],
        former: known?.[kindName] ?? [],
      }))
      const read = await kind.ofEach.read(context, own).catch(collecting(errors))
      read?.forEach((lines, index) => (sent[index].line[kindName] = lines))
    }
    refuseWrong()

    for (const { name, row, line } of given) {
      await complete?.(context, line as Line<T, L>, row)
      for (const [field, text] of Object.entries((await check?.(context, line as Line<T, L>, row)) ?? {}))
        errors[`${name}.${field}`] = text
    }
    refuseWrong()
    return ofDocuments.map(lines => lines.map(({ line }) => line))
  }

  const upsert = async ({ db }: Context, rows: Row[]) => {
    const set = Object.fromEntries(content.map(name => [name, sql`excluded.${sql.identifier(name)}`]))
    const written: Row[] = []
    for (const part of insertableParts(table, rows))
      written.push(
        ...(await db
          .insert(table as PgTable)
          .values(part)
          .onConflictDoUpdate({ target: [columns.tenant_id, columns.id], set })
          .returning()),
      )
    return written
  }

  const differing = (before: Row, after: Row) => content.filter(name => !isDeepStrictEqual(before[name], after[name]))

  /** The values of a line for the audit log. */
  const told = (line: Row): Row => ({
    ...Object.fromEntries(fields.flatMap(name => (line[name] === null ? [] : [[name, line[name]]]))),
    ...Object.fromEntries(
      kinds.flatMap(([name, kind]) => (line[name]?.length ? [[name, line[name].map(kind.ofEach.told)]] : [])),
    ),
  })

  const storeOfEach = async (context: Context, documents: Wanted[]) => {
    const ofDocuments = documents.map(({ document, lines, former, above = {} }) => {
      const gone = new Map(former.map(line => [line.id, line]))
      const named = Object.fromEntries(Object.entries(above).filter(([column]) => column in columns))
      const entries = lines.map((line, position) => {
        const known = gone.get(line.id)
        gone.delete(line.id)
        const own = { id: known?.id, ...named, [parent]: document, ...only, ...(columns.position && { position }) }
        return { line, known, row: { ...known, ...line, ...own } as Row, changes: {} as Changes }
      })
      return { entries, gone }
    })
    const gone = ofDocuments.flatMap(document => [...document.gone.keys()])
    if (gone.length) await context.db.delete(table).where(among(columns.id, gone))

    const entries = ofDocuments.flatMap(document => document.entries)
    const touched = entries.filter(({ known, row }) => !known || differing(known, row).length)
    for (const { line, row } of entries) Object.assign(line, row)
    const written = await upsert(
      context,
      touched.map(({ row }) => row),
    )
    touched.forEach(({ line }, index) => Object.assign(line, written[index]))
    for (const [name, kind] of kinds) {
      const changes = await kind.ofEach.store(
        context,
        entries.map(({ line, known }) => ({
          document: line.id,
          lines: line[name] ?? [],
          former: known?.[name] ?? [],
          above: { [parent]: line[parent] },
        })),
      )
      entries.forEach((entry, index) => Object.assign(entry.changes, within(name, changes[index])))
    }

    return ofDocuments.map(({ entries, gone }, index) => {
      const changes: Changes = {}
      entries.forEach(({ line, known, changes: ofOwn }, position) => {
        if (!known) changes[position] = [null, told(line)]
        else {
          for (const field of differing(known, line).filter(field => field !== 'position'))
            changes[`${position}.${field}`] = [known[field], line[field]]
          Object.assign(changes, within(String(position), ofOwn))
        }
      })
      documents[index].former.forEach((line, position) => {
        if (gone.has(line.id)) changes[position] = [told(line), changes[position]?.[1] ?? null]
      })
      return changes
    })
  }

  const stored = async (context: Context, document: number) => (await storedOfEach(context, [document]))[0] as Stored[]

  /** Reads what was sent. A refusal names all wrong fields, like `items.3.quantity`. Lines with unknown ids are new. */
  const read = async (context: Context, name: string, sent: unknown, former: Stored[] = []) =>
    (await readOfEach(context, [{ name, sent, former }]))[0] as Line<T, L>[]

  /**
   * Replaces the lines of a document. Returns the changes for the audit log. Afterwards, `lines` have their ids and all
   * stored values.
   */
  const store = async (
    context: Context,
    name: string,
    document: number,
    lines: Partial<Stored>[],
    former?: Stored[],
  ) => {
    const wanted = { document, lines, former: former ?? (await stored(context, document)) }
    return within(name, (await storeOfEach(context, [wanted]))[0])
  }

  /** A field of the document's record with its lines. Each line has its own lines, and the `further` fields. */
  const field = <F extends Fields = Record<never, never>>(further = {} as F) => {
    const own = Object.fromEntries(kinds.map(([name, kind]) => [name, kind.answered]))
    const type: RecordType<T, Answered<L> & F> = record(table, { ...own, ...further } as Answered<L> & F)
    return many(
      () => type,
      parent,
      () => order,
      ofKind,
    )
  }

  /** A field `version` of the document's record. It changes with the lines, and with what `contentOf` returns. */
  const version = (contentOf: (document: Row) => unknown = () => null): Field<string> => {
    const linesOfAll = field()
    return async (context, documents) => {
      const lines = await linesOfAll(context, documents)
      return documents.map((document, index) => versionOf(lines[index], contentOf(document)))
    }
  }

  return {
    stored,
    read,
    store,
    field,
    version,
    answered: field(),
    ofEach: { stored: storedOfEach, read: readOfEach, store: storeOfEach, told },
  }
}
