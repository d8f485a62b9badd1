import { and, eq, getTableColumns, sql, type InferSelectModel, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { isDeepStrictEqual } from 'node:util'
import { bodySizes } from './body'
import { among, type ColumnName } from './columns'
import type { Context } from './context'
import type { Changes } from './events'
import { readRows } from './input'
import { asId, asObject, parseField } from './query'
import { many, record, versionOf, type Field, type Fields, type RecordType } from './record'
import { invalid, type FieldErrors } from './refusal'

type Row = Record<string, any>

/** A line on its way to be stored. One that the document has already comes with its id and all that is stored of it. */
export type Line<T extends PgTable> = Omit<InferSelectModel<T>, 'id'> & { id?: number }

interface LinesOptions<T extends PgTable> {
  /** The only fields of a line that a request can write. */
  fields: readonly ColumnName<T>[]
  /** A document needs at least one. */
  required?: boolean
  /** Rows that name nothing here are left out, as a form sends those that nobody has filled in. */
  naming?: ColumnName<T>
  /** Tells these lines from others that the document has in the same table. */
  only?: Partial<InferSelectModel<T>>
  /** Rules of one line beyond those of the columns; may also complete it from what was `sent`. */
  check?: (context: Context, line: Line<T>, sent: Row) => FieldErrors | void | Promise<FieldErrors | void>
}

/** Of any table, for those who only hand them on. */
export interface AnyLines {
  stored(context: Context, document: number): Promise<Row[]>
  read(context: Context, name: string, sent: unknown, former?: any[]): Promise<any[]>
  store(context: Context, name: string, document: number, lines: any[], former?: any[]): Promise<Changes>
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

/** The lines of a kind of document: the rows of a table that name it in a column. A column `position` keeps their order. */
export const linesOf = <T extends PgTable>(table: T, parent: ColumnName<T>, options: LinesOptions<NoInfer<T>>) => {
  const { fields, required, naming, only = {}, check } = options
  const columns = getTableColumns(table) as Record<string, PgColumn>
  const content = Object.keys(columns).filter(
    name => !['id', 'tenant_id', 'created_at', 'updated_at', parent].includes(name),
  )
  const ofKind = and(...Object.entries(only).map(([name, value]) => eq(columns[name], value)))
  const order: SQL[] = [columns.position, columns.id].filter(Boolean).map(column => sql`${column}`)

  const stored = async ({ db }: Context, document: number) =>
    (await db
      .select()
      .from(table as PgTable)
      .where(and(eq(columns[parent], document), ofKind))
      .orderBy(...order)) as InferSelectModel<T>[]

  /** Refuses with every wrong field, as `items.3.quantity`. An id that is not among the `former` lines makes a new one. */
  const read = async (context: Context, name: string, sent: unknown, former: InferSelectModel<T>[] = []) => {
    const all = asLines(sent)
    if (!all || all.length > mostLines) throw invalid({ [name]: 'wrong' })
    const given = naming ? all.filter(line => line[naming]) : all
    if (required && !given.length) throw invalid({ [name]: 'required' })

    const placeOf = (index: number) => (naming ? all.indexOf(given[index]) : index)
    const unclaimed = new Map((former as Row[]).map(line => [line.id, line]))
    const lines = (await readRows(context, table, fields, name, given, placeOf)).map((line, index) => {
      const known = unclaimed.get(asId(given[index].id))
      unclaimed.delete(known?.id)
      return { ...known, ...line } as Line<T>
    })
    const errors: FieldErrors = {}
    for (const [index, line] of lines.entries())
      for (const [field, text] of Object.entries((await check?.(context, line, given[index])) ?? {}))
        errors[`${name}.${placeOf(index)}.${field}`] = text
    if (Object.keys(errors).length) throw invalid(errors)
    return lines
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
  const told = (line: Row) =>
    Object.fromEntries(fields.flatMap(name => (line[name] === null ? [] : [[name, line[name]]])))

  /**
   * Makes these the document's lines and answers what has changed, for the audit log. Each line is afterwards what is
   * stored of it, with its id.
   */
  const store = async (
    context: Context,
    name: string,
    document: number,
    lines: Partial<InferSelectModel<T>>[],
    former?: InferSelectModel<T>[],
  ) => {
    const before = (former ?? (await stored(context, document))) as Row[]
    const gone = new Map(before.map(line => [line.id, line]))
    const entries = (lines as Row[]).map((line, position) => {
      const known = gone.get(line.id)
      gone.delete(line.id)
      const own = { id: known?.id, [parent]: document, ...only, ...(columns.position && { position }) }
      return { line, position, known, row: { ...known, ...line, ...own } }
    })
    if (gone.size) await context.db.delete(table).where(among(columns.id, [...gone.keys()]))
    const touched = entries.filter(({ known, row }) => !known || differing(known, row).length)
    const written = await upsert(
      context,
      touched.map(({ row }) => row),
    )
    for (const { line, row } of entries) Object.assign(line, row)

    const changes: Changes = {}
    touched.forEach(({ line, position, known }, index) => {
      Object.assign(line, written[index])
      if (!known) changes[`${name}.${position}`] = [null, told(line)]
      else
        for (const field of differing(known, line).filter(field => field !== 'position'))
          changes[`${name}.${position}.${field}`] = [known[field], line[field]]
    })
    before.forEach((line, position) => {
      if (gone.has(line.id)) changes[`${name}.${position}`] = [told(line), changes[`${name}.${position}`]?.[1] ?? null]
    })
    return changes
  }

  /** The lines as a field of the document's record, each with these further fields. */
  const field = <F extends Fields = Record<never, never>>(further = {} as F) => {
    const type: RecordType<T, F> = record(table, further)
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

  return { stored, read, store, field, version }
}
