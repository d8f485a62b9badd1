/*
 * Reads, inserts, changes and deletes single rows by their `id` column. Writes reach the database
 * before their event is raised, so listeners find the new state. No transaction is opened here.
 */
import { eq, getTableColumns } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import { isDeepStrictEqual } from 'node:util'
import type { Context } from '../../core/context'
import { raise, runGuards } from '../../core/events'
import { invalid, notFound } from '../../core/refusal'
import { insertAll, raiseCreated, raiseUpdated } from '../../core/rows'
import type { ServerText } from '../../core/texts'

// Changes rows of money and raises their events.

type Row<T extends PgTable> = T['$inferSelect']

/** Leaves out undefined values, so that those fields stay as they are. */
export const withoutUndefined = <T extends object>(values: T) =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined)) as T

/**
 * Returns the refusal without throwing it, so callers write `throw refused(...)`.
 */
export const refused = (field: string, text: ServerText) => invalid({ [field]: text }, text)

const withId = (table: PgTable, id: unknown) => eq(getTableColumns(table).id, id)

/**
 * Throws when no row has the id, so callers need not check for undefined.
 */
export const rowOf = async <T extends PgTable>({ db }: Context, table: T, id: number) => {
  const [row] = await db
    .select()
    .from(table as PgTable)
    .where(withId(table, id))
  if (!row) throw notFound()
  return row as Row<T>
}

/** Whoever listens to money reads only its rows. */
const plain = <T extends PgTable>(table: T) => ({ table, complete: async (_: Context, rows: Row<T>[]) => rows })

export const insertRow = async <T extends PgTable>(context: Context, table: T, values: T['$inferInsert']) => {
  const rows = await insertAll(context, table, [values])
  await raiseCreated(context, plain(table), rows)
  return rows[0]
}

/** Stores the changed values and raises the event, if there are any. */
export const changeRow = async <T extends PgTable>(
  context: Context,
  table: T,
  before: Row<T>,
  values: Partial<Row<T>>,
) => {
  // Null is kept and clears a field, while undefined leaves it alone. Dates are compared by value:
  // with `amount` 100 before, `{ amount: 100, name: undefined }` leaves no changes.
  const changes = Object.entries(withoutUndefined(values)).filter(
    ([name, value]) => !isDeepStrictEqual(before[name], value),
  )
  // Must return the same object: `writeAutomaticRevenue` compares by identity to skip posting an
  // unchanged revenue.
  if (!changes.length) return before
  const [record] = (await context.db
    .update(table as PgTable)
    .set(Object.fromEntries(changes))
    .where(withId(table, before.id))
    .returning()) as Row<T>[]
  await raiseUpdated(context, plain(table), [[before, record]])
  return record
}

export const deleteRow = async <T extends PgTable>(context: Context, table: T, record: Row<T>) => {
  // Guards run while the row still exists; if one throws, nothing is deleted.
  await runGuards(context, { table, before: record })
  await context.db.delete(table).where(withId(table, record.id))
  // Passes the row as the caller read it, since it can no longer be selected.
  await raise(context, { name: 'deleted', table, record })
}
