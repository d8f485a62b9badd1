import { and, asc, eq, gt, max, min, ne, sql, type SQL } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { asId, asNumber } from '../../core/query'
import { groups, tasks } from './tables'

/** Enough room to drop ten records at the same place. After that, the neighbors get new numbers. */
const step = 1024

type Ordered = typeof tasks | typeof groups

const inOrder = (table: Ordered) => [asc(table.order), asc(table.id)]

/** The place of a new record, after all others. */
export const lastPlace = async ({ db }: Context, table: Ordered, within: SQL) => {
  const [{ last }] = await db
    .select({ last: max(table.order) })
    .from(table as typeof tasks)
    .where(within)
  return (last ?? 0) + step
}

/** Gives all of them new numbers. Nobody has edited the records, so neither their date nor the history shows it. */
const spread = ({ db }: Context, table: Ordered, within: SQL) =>
  db.execute(sql`update ${table} set "order" = spread.place * ${step}
    from (select id as moved, row_number() over (order by "order", id) as place from ${table} where ${within}) spread
    where id = spread.moved`)

/** A number directly after a record, or before all of them. */
const placeBehind = async (context: Context, table: Ordered, within: SQL, after?: number): Promise<number> => {
  const { db } = context
  const source = table as typeof tasks
  if (!after) {
    const [{ first }] = await db
      .select({ first: min(source.order) })
      .from(source)
      .where(within)
    return (first ?? 2 * step) - step
  }
  const [{ order }] = await db.select().from(source).where(eq(source.id, after))
  const [{ next }] = await db
    .select({ next: min(source.order) })
    .from(source)
    .where(and(within, gt(source.order, order), ne(source.id, after)))
  if (next === null) return order + step
  if (next - order > 1) return Math.floor((order + next) / 2)
  await spread(context, table, within)
  return placeBehind(context, table, within, after)
}

/**
 * The place for a record that was dropped: directly after `after_id`, the record above it on the user's screen, or
 * before all others. If `after_id` was not sent or has moved to another list, `new_order` is the place among the
 * records that the user sees.
 */
export const droppedPlace = async (context: Context, table: Ordered, id: number, within: SQL, seen?: SQL) => {
  const { db, body } = context
  const source = table as typeof tasks
  const others = and(within, ne(source.id, id))!
  if (body.after_id === null || body.after_id === '') return placeBehind(context, table, others)
  const [named] = await db
    .select({ id: source.id })
    .from(source)
    .where(and(others, eq(source.id, asId(body.after_id) ?? 0)))
  if (named) return placeBehind(context, table, others, named.id)
  const place = Math.max(0, Math.floor(asNumber(body.new_order) ?? 0))
  if (!place) return placeBehind(context, table, others)
  const above = await db
    .select({ id: source.id })
    .from(source)
    .where(and(others, seen, eq(source.archived, false)))
    .orderBy(...inOrder(table))
    .limit(1)
    .offset(place - 1)
  return above.length ? placeBehind(context, table, others, above[0].id) : lastPlace(context, table, others)
}
