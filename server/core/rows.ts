import { eq, getTableColumns, SQL, sql, type InferInsertModel, type InferSelectModel } from 'drizzle-orm'
import type { PgColumn, PgTable, PgUpdateSetSource } from 'drizzle-orm/pg-core'
import { among } from './columns'
import type { Context } from './context'
import { rowsOf } from './database'
import { raise, runGuards } from './events'
import type { AnyRow, Fields, RecordOf, RecordType } from './record'

// Changes of rows that come from no form. They check neither input nor rights, but raise the events that others wait for.

type Row<T extends PgTable> = InferSelectModel<T>
type Type<T extends PgTable, F extends Fields> = Pick<RecordType<T, F>, 'table' | 'complete'>

/** A single SQL statement can have only a limited number of values. */
const mostValues = 30_000

/** Divides rows into parts that one statement can insert. */
export const insertableParts = <Row>(table: PgTable, rows: Row[]) => {
  const size = Math.floor(mostValues / Object.keys(getTableColumns(table)).length)
  return Array.from({ length: Math.ceil(rows.length / size) }, (_, part) => rows.slice(part * size, (part + 1) * size))
}

/**
 * Stores many rows by a statement that gets each column as one list. One that names each value takes many times as long.
 * Returns nothing if only that one can say which rows get a value that the database works out.
 */
const insertLists = async ({ db }: Context, table: PgTable, rows: AnyRow[]) => {
  const columns = Object.entries(getTableColumns(table))
  const names: SQL[] = []
  const lists: SQL[] = []
  for (const [name, column] of columns) {
    const usual = column.hasDefault ? column.default : null
    const values = rows.map(row => (row[name] === undefined ? usual : row[name]))
    if (values.every(value => value === usual)) continue
    if (values.some(value => value === undefined || value instanceof SQL)) return undefined
    const texts = values.map(value => (value === null ? null : String(column.mapToDriverValue(value))))
    names.push(sql`${sql.identifier(column.name)}`)
    lists.push(sql`${sql.param(texts)}::text[]::${sql.raw(column.getSQLType())}[]`)
  }
  if (!names.length) return undefined
  const stored = await rowsOf(
    db,
    sql<AnyRow>`insert into ${table} (${sql.join(names, sql`, `)})
      select * from unnest(${sql.join(lists, sql`, `)}) returning *`,
  )
  const read = (column: PgColumn, value: unknown) => (value === null ? null : column.mapFromDriverValue(value))
  return stored.map(row => Object.fromEntries(columns.map(([name, column]) => [name, read(column, row[column.name])])))
}

const manyRows = 50

/** Stores any number of rows and returns them in their order. It raises no events. */
export const insertAll = async <T extends PgTable>(context: Context, table: T, rows: InferInsertModel<T>[]) => {
  const stored: AnyRow[] = []
  for (const part of insertableParts(table, rows)) {
    const quickly = part.length < manyRows ? undefined : await insertLists(context, table, part)
    stored.push(
      ...(quickly ??
        (await context.db
          .insert(table as PgTable)
          .values(part)
          .returning())),
    )
  }
  return stored as Row<T>[]
}

const completedAtOnce = 500

/** Raises "created" for rows that are already stored, and returns their records. */
export const raiseCreated = async <T extends PgTable, F extends Fields>(
  context: Context,
  type: Type<T, F>,
  rows: Row<T>[],
) => {
  const records: RecordOf<T, F>[] = []
  for (let start = 0; start < rows.length; start += completedAtOnce)
    for (const record of await type.complete(context, rows.slice(start, start + completedAtOnce))) {
      await raise(context, { name: 'created', table: type.table, record })
      records.push(record)
    }
  return records
}

/** Raises "updated" for rows that are already stored, and returns their records. */
export const raiseUpdated = async <T extends PgTable, F extends Fields>(
  context: Context,
  type: Type<T, F>,
  changed: [before: Row<T>, after: Row<T>][],
) => {
  const records: RecordOf<T, F>[] = []
  for (const [before, after] of changed) await runGuards(context, { table: type.table, before, after })
  for (let start = 0; start < changed.length; start += completedAtOnce) {
    const part = changed.slice(start, start + completedAtOnce)
    const completed = await type.complete(
      context,
      part.map(([, after]) => after),
    )
    for (const [index, record] of completed.entries()) {
      const [before, after] = part[index]
      await raise(context, { name: 'updated', table: type.table, record, before, after })
      records.push(record)
    }
  }
  return records
}

/** Makes the same change to any number of rows, raises "updated" for each, and returns their records. */
export const updateAll = async <T extends PgTable, F extends Fields>(
  context: Context,
  type: Type<T, F>,
  rows: (Row<T> & { id: number })[],
  values: PgUpdateSetSource<T>,
) => {
  const former = new Map(rows.map(row => [row.id, row]))
  if (!former.size) return []
  const changed = (await context.db
    .update(type.table as PgTable)
    .set(values)
    .where(among(getTableColumns(type.table).id, [...former.keys()]))
    .returning()) as typeof rows
  return raiseUpdated(
    context,
    type,
    changed.map(after => [former.get(after.id)!, after]),
  )
}

/**
 * Changes one row, raises "updated" and returns its record. `follow` runs before the event, so that the record already
 * shows what it does.
 */
export const updateRow = async <T extends PgTable, F extends Fields>(
  context: Context,
  type: Type<T, F>,
  before: Row<T> & { id: number },
  values: PgUpdateSetSource<T>,
  follow?: (after: Row<T>) => unknown,
) => {
  const [after] = (await context.db
    .update(type.table as PgTable)
    .set(values)
    .where(eq(getTableColumns(type.table).id, before.id))
    .returning()) as Row<T>[]
  await follow?.(after)
  return (await raiseUpdated(context, type, [[before, after]]))[0]
}
