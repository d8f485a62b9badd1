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

type Row = Record<string, any>

/** The kinds of lines that a record has, by the names under which they are sent and answered. */
export type LineKinds = Record<string, AnyLines>
type NoLines = Record<never, never>
type Answered<L extends LineKinds> = { [K in keyof L]: L[K]['answered'] }

/** All lines of each kind as they will be stored. */
export type LinesRead<L extends LineKinds> = { [K in keyof L]: Awaited<ReturnType<L[K]['read']>> }
/** All lines of each kind as they are stored. */
export type LinesStored<L extends LineKinds> = { [K in keyof L]: Awaited<ReturnType<L[K]['stored']>> }

/** A line on its way to be stored. One that the document has already comes with its id and all that is stored of it. */
export type Line<T extends PgTable, L extends LineKinds = NoLines> = Omit<InferSelectModel<T>, 'id'> & {
  id?: number
} & LinesRead<L>

interface LinesOptions<T extends PgTable, L extends LineKinds> {
  /** The only fields of a line that a request can write. */
  fields: readonly ColumnName<T>[]
  /** The lines that each of these lines has in turn. They may name the document too, by a column of the same name. */
  lines?: L
  /** A document needs at least one. */
  required?: boolean
  /** Rows that name nothing here are left out, as a form sends those that nobody has filled in. */
  naming?: ColumnName<T>
  /** Tells these lines from others that the document has in the same table. */
  only?: Partial<InferSelectModel<T>>
  /** Rules of one line beyond those of the columns; may also complete it, and its own lines, from what was `sent`. */
  check?: (context: Context, line: Line<T, NoInfer<L>>, sent: Row) => FieldErrors | void | Promise<FieldErrors | void>
}

/** What was sent of one document's lines, under the name by which refusals call them. */
interface Sent {
  name: string
  sent: unknown
  former: Row[]
}

/** The lines that one document is to have, in place of its former ones. */
interface Wanted {
  document: number
  lines: Row[]
  former: Row[]
  /** The document above, where this one is a line itself. */
  above?: Row
}

/** Of any table, for those who only hand them on. */
export interface AnyLines {
  stored(context: Context, document: number): Promise<Row[]>
  read(context: Context, name: string, sent: unknown, former?: any[]): Promise<any[]>
  store(context: Context, name: string, document: number, lines: any[], former?: any[]): Promise<Changes>
  /** The lines as a field of the document's record. */
  answered: Field<any>
  /** The same for several documents at once, which are mostly lines themselves. */
  ofEach: {
    stored(context: Context, documents: number[]): Promise<Row[][]>
    read(context: Context, documents: Sent[]): Promise<Row[][]>
    store(context: Context, documents: Wanted[]): Promise<Changes[]>
    told(line: Row): Row
  }
}

const mostLines = 5000

/** For an endpoint whose body has lines under these names. */
export const takingLines = (...names: string[]) => ({
  largestBody: bodySizes.document,
  longerLists: Object.fromEntries(names.map(name => [name, mostLines])),
})

/** A statement takes a limited number of values. */
const mostValues = 30_000

/** A list, JSON text of one, or what a form makes of `items[0][quantity]`. Nothing if it is none of them. */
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

/** The changes of a part, by their names in the whole. */
const within = (name: string, changes: Changes): Changes =>
  Object.fromEntries(Object.entries(changes).map(([field, change]) => [`${name}.${field}`, change]))

/** The lines of a kind of document: the rows of a table that name it in a column. A column `position` keeps their order. */
export const linesOf = <T extends PgTable, L extends LineKinds = NoLines>(
  table: T,
  parent: ColumnName<T>,
  options: LinesOptions<NoInfer<T>, L>,
) => {
  type Stored = InferSelectModel<T> & LinesStored<L>
  const { fields, required, naming, only = {}, check } = options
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
        return [{ name: `${name}.${place}`, row, known, line: { ...known } as Row }]
      })
      if (required && !given.length) errors[name] ??= 'required'
      return given
    })
    refuseWrong()

    const given = ofDocuments.flat()
    const rows = given.map(({ row }) => row)
    const values = await readRows(context, table, fields, index => given[index].name, rows).catch(collecting(errors))
    values?.forEach((read, index) => Object.assign(given[index].line, read))
    for (const [kindName, kind] of kinds) {
      // What was not sent of a known line stays.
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

    for (const { name, row, line } of given)
      for (const [field, text] of Object.entries((await check?.(context, line as Line<T, L>, row)) ?? {}))
        errors[`${name}.${field}`] = text
    refuseWrong()
    return ofDocuments.map(lines => lines.map(({ line }) => line))
  }

  const upsert = async ({ db }: Context, rows: Row[]) => {
    const set = Object.fromEntries(content.map(name => [name, sql`excluded.${sql.identifier(name)}`]))
    const size = Math.floor(mostValues / Object.keys(columns).length)
    const written: Row[] = []
    for (let start = 0; start < rows.length; start += size)
      written.push(
        ...(await db
          .insert(table as PgTable)
          .values(rows.slice(start, start + size))
          .onConflictDoUpdate({ target: [columns.tenant_id, columns.id], set })
          .returning()),
      )
    return written
  }

  const differing = (before: Row, after: Row) => content.filter(name => !isDeepStrictEqual(before[name], after[name]))

  /** A line as the audit log tells it. */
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

  /** Refuses with every wrong field, as `items.3.quantity`. An id that is not among the `former` lines makes a new one. */
  const read = async (context: Context, name: string, sent: unknown, former: Stored[] = []) =>
    (await readOfEach(context, [{ name, sent, former }]))[0] as Line<T, L>[]

  /**
   * Makes these the document's lines and answers what has changed, for the audit log. Each line is afterwards what is
   * stored of it, with its id.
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

  /** The lines as a field of the document's record, each with its own lines and these further fields. */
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

  /** A field `version`: another one as soon as a line is, or what else is named of the document. */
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
