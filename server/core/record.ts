import type { PermissionKey } from '@contract/apps'
import { and, count, eq, getTableColumns, getTableName, sql, type InferSelectModel, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { createHash } from 'node:crypto'
import { among, markOf, tables, type ColumnName } from './columns'
import { readAnew, readOnce, type Context } from './context'
import { onEventOf, type Changes } from './events'
import { asId } from './query'

// Describes how a table's rows are answered as records, with what belongs to them in other tables.

type Row<T extends PgTable> = InferSelectModel<T>

/**
 * A further field of a record: returns its value for each of the given rows, in their order. `records` already hold the
 * fields that are described before this one.
 */
export type Field<V> = (context: Context, rows: any[], records: any[]) => Promise<V[]> | V[]

export type Fields = Record<string, Field<any>>

type Relation<V> = (context: Context, rows: any[]) => Promise<V[]>

/** Only for the compiler: the column of the own table that a field reads. */
interface Reading<Column> {
  column?: Column
}

/** How records of a table are answered: with the columns of the table and the further fields. */
export interface RecordType<T extends PgTable = PgTable, F extends Fields = Fields> {
  table: T
  fields: F
  /** Turns rows of the table into full records. Each relation takes one query for all rows together. */
  complete(context: Context, rows: Row<T>[]): Promise<RecordOf<T, F>[]>
  select(context: Context, where: SQL | undefined, order?: SQL[]): Promise<RecordOf<T, F>[]>
  find(context: Context, id: unknown): Promise<RecordOf<T, F> | undefined>
}

export type RecordOf<T extends PgTable, F extends Fields> = Omit<Row<T>, 'tenant_id' | keyof F> & {
  model_name?: string
  /** The caller can see it, but not change it. */
  is_of_others?: boolean
} & { [K in keyof F]: F[K] extends Field<infer V> ? V : never }

/** The type of a record on the server: `Found<typeof areaRecord>`. */
export type Found<R> = R extends { select(...given: any[]): Promise<(infer One)[]> } ? One : never
/** The type of a record as the client receives it: `RecordFrom<typeof areaRecord>`. */
export type RecordFrom<R> = Sent<Found<R>>
export type Sent<T> = T extends Date
  ? string
  : T extends (infer I)[]
    ? Sent<I>[]
    : T extends object
      ? { [K in keyof T]: Sent<T[K]> }
      : T

/** A row of any table. */
export type AnyRow = Record<string, any>

/** For code that treats records of several kinds alike. */
export type AnyRecordType = RecordType<any, any>

/** Adds the further fields to records, one field after the other. */
export const completeRows = async (context: Context, fields: Fields, records: AnyRow[], rows: AnyRow[] = records) => {
  if (rows.length)
    for (const [name, field] of Object.entries(fields)) {
      const values = await field(context, rows, records)
      records.forEach((entry, index) => (entry[name] = values[index]))
    }
  return records
}

export function record<T extends PgTable>(table: T): RecordType<T, Record<never, never>>
export function record<T extends PgTable, F extends Record<string, Field<any> & Reading<ColumnName<T>>>>(
  table: T,
  fields: F,
): RecordType<T, F>
export function record<T extends PgTable, F extends Fields>(table: T, fields = {} as F): RecordType<T, F> {
  const columns = getTableColumns(table) as Record<string, PgColumn>
  const hidden = Object.keys(columns).filter(name => name === 'tenant_id' || markOf(columns[name]).secret)
  const model_name = tables.get(table)?.model

  const complete = async (context: Context, rows: Row<T>[]) => {
    const records = rows.map(row => ({ ...row, ...(model_name && { model_name }) }) as Record<string, any>)
    await completeRows(context, fields, records, rows)
    for (const entry of records) for (const name of hidden) if (!(name in fields)) delete entry[name]
    return records as RecordOf<T, F>[]
  }
  const select = async ({ db }: Context, where: SQL | undefined, order: SQL[] = [sql`${columns.id}`]) =>
    (await db
      .select()
      .from(table as PgTable)
      .where(where)
      .orderBy(...order)) as Row<T>[]

  return {
    table,
    fields,
    complete,
    select: async (context, where, order) => complete(context, await select(context, where, order)),
    find: async (context, given) => {
      const id = asId(given)
      return id ? (await complete(context, await select(context, sql`${columns.id} = ${id}`)))[0] : undefined
    },
  }
}

/** What a relation needs to know about the records that it shows. */
export interface Embedded<T extends PgTable, R> {
  table: T
  /** The records with these ids, if they are found in another way than by a condition. */
  named?(context: Context, ids: number[]): Promise<R[]>
  complete(context: Context, rows: Row<T>[]): Promise<R[]>
  select(context: Context, where: SQL | undefined, order?: SQL[]): Promise<R[]>
}

/**
 * The short form of a record, for use inside other records. It has only these fields, also when the table gets more.
 */
export const only = <T extends PgTable, R, const K extends keyof R>(
  { table, complete, select }: Embedded<T, R>,
  names: readonly K[],
): Embedded<T, Pick<R, K>> => {
  const cut = (records: R[]) =>
    records.map(entry => Object.fromEntries(names.map(name => [name, entry[name]])) as Pick<R, K>)
  return {
    table,
    complete: async (...given) => cut(await complete(...given)),
    select: async (...given) => cut(await select(...given)),
  }
}

/**
 * For records that appear in many others and hardly ever change. A transaction reads each of them only once, until a
 * record of its table or of one of the `others` changes.
 */
export const readOnceEach = <T extends PgTable, R extends { id: number }>(
  type: Embedded<T, R>,
  ...others: PgTable[]
): Embedded<T, R> => {
  const { table, select } = type
  for (const read of [table, ...others]) onEventOf(read, ({ db }) => readAnew(db))
  return {
    ...type,
    named: async (context, ids) => {
      const known = await readOnce(context.db, `short ${getTableName(table)}`, async () => new Map<number, R>())
      const lacking = ids.filter(id => !known.has(id))
      if (lacking.length)
        for (const found of await select(context, among((table as any).id, lacking))) known.set(found.id, found)
      return ids.flatMap(id => known.get(id) ?? [])
    },
  }
}

/** Finds records by their ids. */
export const recordsNamed = async <T extends PgTable, R extends { id: unknown }>(
  context: Context,
  type: Embedded<T, R>,
  ids: number[],
) => {
  const { named, select, table } = type
  if (!ids.length) return new Map<number, R>()
  const found = await (named ? named(context, ids) : select(context, among((table as any).id, ids)))
  return new Map(found.map(entry => [entry.id as number, entry]))
}

const distinct = (values: unknown[]) => [...new Set(values.filter(value => value !== null && value !== undefined))]

export const idsOf = (rows: { id?: unknown }[]) => rows.map(({ id }) => id)

/** For each row, the values that belong to its id, in their order. */
export const dealt = <V>(rows: { id?: unknown }[], values: [id: unknown, value: V][]) => {
  const byId = new Map(rows.map(({ id }) => [id, [] as V[]]))
  for (const [id, value] of values) byId.get(id)?.push(value)
  return rows.map(({ id }) => byId.get(id)!)
}

/** Hides a column in this form of the record. */
export const withheld: Field<undefined> = (_context, rows) => rows.map(() => undefined)

/** Hides every column but these, also those that the table gets later. For short forms to which others add fields. */
export const withheldBut = <T extends PgTable, const K extends ColumnName<T>>(table: T, names: readonly K[]) =>
  Object.fromEntries(
    Object.keys(getTableColumns(table))
      .filter(name => !names.includes(name as K))
      .map(name => [name, withheld]),
  ) as Record<Exclude<ColumnName<T>, K | 'tenant_id'>, typeof withheld>

/**
 * For each row, whether it fails the rule, such as "the caller may change it". If the rule returns no condition, all
 * rows pass.
 */
export const outside =
  (table: PgTable & { id: PgColumn }, rule: (context: Context) => SQL | undefined) =>
  async (context: Context, rows: { id: number }[]) => {
    const given = rule(context)
    if (!given || !rows.length) return rows.map(() => false)
    const found = await context.db
      .select({ id: table.id })
      .from(table)
      .where(and(among(table.id, idsOf(rows)), given))
    const inside = new Set(idsOf(found))
    return rows.map(({ id }) => !inside.has(id))
  }

/** Marks the records as read-only for callers who may not change them. */
export const shownOnlyWithout =
  (...keys: PermissionKey[]): Field<boolean> =>
  ({ can }, rows) =>
    rows.map(() => !can(...keys))

/** For a field `version`: a short text that changes whenever any of this content changes. */
export const versionOf = (...content: unknown[]) =>
  createHash('sha256').update(JSON.stringify(content)).digest('base64url')

/** The record to which a column refers, or null. */
export const one =
  <T extends PgTable, R extends { id: unknown }, C extends string>(
    column: C,
    type: () => Embedded<T, R>,
  ): Relation<R | null> & Reading<NoInfer<C>> =>
  async (context, rows) => {
    const ids = distinct(rows.map(row => row[column]))
    if (!ids.length) return rows.map(() => null)
    const byId = await recordsNamed(context, type(), ids as number[])
    return rows.map(row => byId.get(row[column]) ?? null)
  }

/** The records of another table that refer to this one by a column. */
export const many =
  <T extends PgTable, R>(
    type: () => Embedded<T, R>,
    column: ColumnName<NoInfer<T>>,
    order?: (table: T) => SQL[],
    where?: SQL,
  ): Relation<R[]> =>
  async (context, rows) => {
    const { table, complete } = type()
    const key = (table as any)[column] as PgColumn
    const found = (await context.db
      .select()
      .from(table as PgTable)
      .where(and(among(key, idsOf(rows)), where))
      .orderBy(...(order?.(table) ?? [sql`${(table as any).id}`]))) as Record<string, any>[]
    const records = await complete(context, found as any)
    return dealt(
      rows,
      records.map((entry, index) => [found[index][column], entry]),
    )
  }

/** How many rows of another table refer to this one by a column. */
export const counted =
  (column: PgColumn, where?: SQL): Field<number> =>
  async ({ db }, rows) => {
    const found = await db
      .select({ id: column, total: count() })
      .from(column.table)
      .where(and(among(column, idsOf(rows)), where))
      .groupBy(column)
    const byId = new Map(found.map(({ id, total }) => [id, total]))
    return rows.map(({ id }) => byId.get(id) ?? 0)
  }

/** The records that are linked to this one by a table of pairs. */
export const linked =
  <P extends PgTable, T extends PgTable, R extends { id: unknown }>(
    pairs: P,
    ownColumn: ColumnName<P>,
    otherColumn: ColumnName<P>,
    type: () => Embedded<T, R>,
  ): Relation<R[]> =>
  async (context, rows) => {
    const columns = getTableColumns(pairs) as Record<string, PgColumn>
    const ties = await context.db
      .select({ own: columns[ownColumn], other: columns[otherColumn] })
      .from(pairs as PgTable)
      .where(among(columns[ownColumn], idsOf(rows)))
      .orderBy(columns.id)
    if (!ties.length) return rows.map(() => [])
    const byId = await recordsNamed(context, type(), distinct(ties.map(tie => tie.other)) as number[])
    return dealt(
      rows,
      ties.filter(tie => byId.has(tie.other as number)).map(tie => [tie.own, byId.get(tie.other as number)!]),
    )
  }

/** Replaces the links of one record in a table of pairs. Tells whether they have changed. */
export const tie = async (
  { db }: Context,
  pairs: PgTable,
  own: Record<string, number>,
  otherColumn: string,
  others: number[],
): Promise<Changes> => {
  const [ownColumn, id] = Object.entries(own)[0]
  const columns = getTableColumns(pairs) as Record<string, PgColumn>
  const former = await db.delete(pairs).where(eq(columns[ownColumn], id)).returning({ other: columns[otherColumn] })
  const [before, after] = [former.map(({ other }) => other as number), distinct(others)]
  if (after.length)
    await db.insert(pairs).values(after.map(other => ({ [ownColumn]: id, [otherColumn]: other })) as any)
  const same = before.length === after.length && before.every(other => after.includes(other))
  return same ? {} : { [`${otherColumn}s`]: [before, after] }
}
