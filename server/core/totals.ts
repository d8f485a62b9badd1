import { count, sum, type SQL } from 'drizzle-orm'
import { getTableConfig, type PgColumn, type PgTable } from 'drizzle-orm/pg-core'
import type { Context } from './context'
import type { Db } from './database'
import { onRecordEvent } from './events'
import { amongProcesses } from './realtime'

/** Counting so many rows takes longer than reading a page of them, so the number is kept for some seconds. */
const large = 5000
const kept = 20_000

const totals = new Map<string, Map<string, { found: Counted; until: number }>>()
const placeOf = ({ tenant }: Context, table: PgTable) => `${tenant.id} ${getTableConfig(table).name}`

const forget = (place: string) => void totals.delete(place)
const forgetEverywhere = amongProcesses('totals', forget)

/** Which tables each transaction has changed. */
const changed = new WeakMap<Db, Set<string>>()

onRecordEvent((context, { table }) => {
  const place = placeOf(context, table)
  forget(place)
  const known = changed.get(context.db) ?? changed.set(context.db, new Set()).get(context.db)!
  if (known.has(place)) return
  known.add(place)
  // Until the commit, other transactions count without this change.
  context.afterCommit(() => {
    forget(place)
    forgetEverywhere(place)
  })
})

type Counted = { total: number }[]

const counted = async <Found extends Counted>(
  context: Context,
  table: PgTable,
  query: PromiseLike<Found> & { toSQL(): { sql: string; params: unknown[] } },
): Promise<Found> => {
  const { sql, params } = query.toSQL()
  const place = placeOf(context, table)
  const wanted = JSON.stringify([sql, params])
  const held = totals.get(place)?.get(wanted)
  if (held && held.until > Date.now()) return held.found as Found

  const found = await query
  if (found.reduce((sum, { total }) => sum + total, 0) < large) return found
  if (totals.size > 1000) totals.clear()
  const beside = totals.get(place) ?? totals.set(place, new Map()).get(place)!
  if (beside.size > 100) beside.clear()
  beside.set(wanted, { found, until: Date.now() + kept })
  return found
}

export const countRows = async (context: Context, table: PgTable, where: SQL | undefined) =>
  (await counted(context, table, context.db.select({ total: count() }).from(table).where(where)))[0].total

/** Sums over a whole list, for the line below it. */
export const sumRows = async <Name extends string>(
  context: Context,
  table: PgTable,
  where: SQL | undefined,
  columns: Record<Name, PgColumn>,
) => {
  const sums = Object.entries<PgColumn>(columns).map(([name, column]) => [name, sum(column).mapWith(Number)])
  const query = context.db
    .select({ total: count(), ...(Object.fromEntries(sums) as Record<Name, SQL<number | null>>) })
    .from(table)
    .where(where)
  const [{ total: _, ...found }] = await counted(context, table, query as any)
  return found as Record<Name, number | null>
}

/** How many rows have each value of a column, for the tabs above a list. */
export const countRowsBy = async (
  context: Context,
  column: PgColumn,
  where: SQL | undefined,
): Promise<Record<string, number>> => {
  const query = context.db.select({ value: column, total: count() }).from(column.table).where(where).groupBy(column)
  return Object.fromEntries((await counted(context, column.table, query)).map(({ value, total }) => [value, total]))
}
