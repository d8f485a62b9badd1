import { modelClass } from '@contract/models'
import { eq, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { today } from '../../core/dates'
import { Refusal } from '../../core/refusal'
import type { Wanting } from '../items'
import { bookingsOfUnits, oneDay, ordersOfUnits } from '../real-estates'
import { realEstateItems } from '../real-estates/tables'
import { billing } from './order-worth'
import { salesOrderItems, salesOrders, salesSubscriptions } from './tables'
import { texts } from './texts'

/** An order with a subscription rents its unit until the subscription's last day has ended. */
const isStanding = (context: Context) => sql`(term.ends_at is null or term.ends_at >= ${today(context)})`

/** The orders that sell or rent units, with their lines. Renewals are left out, because they take no further unit. */
const ofUnits = sql`${salesOrderItems} line
  join ${salesOrders} deal on deal.id = line.order_id
  left join ${salesSubscriptions} term on term.id = deal.subscription_id
  where line.itemizable_type = ${modelClass.realEstateItem} and not deal.is_renewal`
const ofUnit = (unit: SQLWrapper) => sql`${ofUnits} and line.itemizable_id = ${unit}`

/** What has come back, as with an invoice that was returned, can be sold again. */
const kept = () => sql`greatest(line.quantity - ${billing().returnedOf(sql`line`)}, 0)`

/** The same for many lines. Few orders have returns, so only theirs are looked at. */
const keptOfMany = (context: Context) => sql`(case
  when line.order_id in (select order_id from (${billing().returns({ context })}) returned) then ${kept()} else line.quantity end)`

/**
 * For each unit, how many of it are sold or rented at the same time in the period of an order, or from today on. That
 * order itself does not count. A unit can be let to the next tenant while the present one still lives there.
 */
const takenIn = (context: Context, where: SQL, { id, starts_at, ends_at }: Wanting = {}, quantity = kept()) => {
  const from = sql`${starts_at ?? today(context)}::date`
  const first = sql`coalesce(term.starts_at, deal.created_at::date)`
  const claims = sql`
    select line.itemizable_id as unit_id, ${quantity} as quantity, greatest(${first}, ${from}) as first,
      coalesce(term.ends_at, 'infinity'::date) as last
    from ${ofUnits} and ${where} and (term.ends_at is null or term.ends_at >= ${from})
      and ${id ? sql`deal.id <> ${id}` : sql`true`} and ${ends_at ? sql`${first} <= ${ends_at}::date` : sql`true`}`
  // Whoever leaves on one day makes room for who comes on the next, so changes below zero come first.
  return sql`
    with claims as materialized (${claims})
    select unit_id, max(quantity) as quantity from (
      select unit_id, sum(change) over (partition by unit_id order by day, change) as quantity from (
        select unit_id, first as day, quantity as change from claims
        union all select unit_id, last + 1, -quantity from claims where last < 'infinity'
      ) changes
    ) at_once group by 1`
}

ordersOfUnits.provide({
  quantity: (context, unit, order) =>
    sql`(select coalesce(sum(quantity), 0) from (${takenIn(context, sql`line.itemizable_id = ${unit}`, order)}) taken)`,
  totals: context => takenIn(context, sql`true`, {}, keptOfMany(context)),
  latest: (context, unit) =>
    sql`(select max(deal.id) from ${ofUnit(unit)} and ${isStanding(context)} and ${kept()} > 0)`,
  lets: order => sql`(select subscription_id is not null from ${salesOrders} where id = ${order})`,
})

/** The lines of an order without the units that have come back. */
export const linesStillLet = async <Line extends { id: number; quantity: number }>(
  { db }: Context,
  order_id: number,
  lines: Line[],
) => {
  const units = await db
    .select({ id: sql<number>`id`, quantity: sql`quantity`.mapWith(Number) })
    .from(sql`(select line.id, ${kept()} as quantity from ${ofUnits} and deal.id = ${order_id}) units`)
  const left = new Map(units.map(({ id, quantity }) => [id, quantity]))
  return lines.flatMap(line => {
    const quantity = left.get(line.id) ?? line.quantity
    return quantity > 0 ? [{ ...line, quantity }] : []
  })
}

/**
 * Call it when less of an order has come back than before: its units may have been sold, let or reserved for somebody
 * else since.
 */
export const keepUnitsFree = async (context: Context, order_id: number) => {
  const own = sql`select itemizable_id from ${salesOrderItems} own
    where own.order_id = ${order_id} and own.itemizable_type = ${modelClass.realEstateItem}`
  const ofOrder = sql`line.itemizable_id in (${own})`
  const [{ customer_id }] = await context.db.select().from(salesOrders).where(eq(salesOrders.id, order_id))
  // A unit can be let to one customer and reserved for another, but not sold to him.
  const reserved = bookingsOfUnits().quantity(context, sql`sold.unit_id`, { customer_id })
  const taken = await context.db.$count(
    sql`(select unit_id from (${takenIn(context, ofOrder)}) taken join ${realEstateItems} on ${realEstateItems.id} = unit_id
      where quantity > ${realEstateItems.stock}
      union all select unit_id from (${takenIn(context, ofOrder, oneDay)}) sold
        join ${realEstateItems} on ${realEstateItems.id} = sold.unit_id
      where quantity > 0 and quantity + ${reserved} > ${realEstateItems.stock}) taken_since`,
  )
  if (taken) throw new Refusal(409, texts.sold_again)
}

/**
 * What a customer has got of a unit, with `at` and `quantity`, except by one order. Whoever only rents what is for sale has
 * not bought it. A unit has few orders, so these are searched first.
 */
export const boughtOf = (unit: SQLWrapper, customer: SQLWrapper, except = 0) =>
  sql`select at, quantity from (
    select deal.customer_id, deal.created_at as at, line.quantity from ${ofUnit(unit)} and deal.id <> ${except}
      and (term.id is null or (select is_rent from ${realEstateItems} flat where flat.id = ${unit})) offset 0
  ) deals where deals.customer_id = ${customer}`
