import { count, type SQL } from 'drizzle-orm'
import { getTableConfig, type PgTable } from 'drizzle-orm/pg-core'
import type { Context } from './context'
import { onRecordEvent } from './events'

/** Counting so many rows takes longer than reading a page of them, so their number is kept for some seconds. */
const large = 5000
const kept = 20_000

const totals = new Map<string, Map<string, { total: number; until: number }>>()
const placeOf = ({ tenant }: Context, table: PgTable) => `${tenant.id} ${getTableConfig(table).name}`

onRecordEvent((context, { table }) => {
  const forget = () => void totals.delete(placeOf(context, table))
  forget()
  // Until then others still count without the change.
  context.afterCommit(forget)
})

export const countRows = async (context: Context, table: PgTable, where: SQL | undefined) => {
  const query = context.db.select({ total: count() }).from(table).where(where)
  const { sql, params } = query.toSQL()
  const place = placeOf(context, table)
  const wanted = JSON.stringify([sql, params])
  const held = totals.get(place)?.get(wanted)
  if (held && held.until > Date.now()) return held.total

  const [{ total }] = await query
  if (total < large) return total
  if (totals.size > 1000) totals.clear()
  const beside = totals.get(place) ?? totals.set(place, new Map()).get(place)!
  if (beside.size > 100) beside.clear()
  beside.set(wanted, { total, until: Date.now() + kept })
  return total
}
