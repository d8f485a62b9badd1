import { mealPlans } from '@contract/hotels'
import { and, eq, isNotNull, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { onEventOf } from '../../core/events'
import { idsOf, type Field } from '../../core/record'
import { invoiceItems, invoices } from '../invoices/tables'
import { salesOrderItems, salesOrders } from '../sales/tables'
import { hotels, packages, stays, trips, type PackageRow } from './tables'

// What a package comes to, beside what its order charges for it. Both before discounts: whoever gives something away writes
// its price and a discount. The queries read packages under their own name.

const ofPackage = sql`reservation_id = ${packages}.id`

/** The hotel's price of a plan for a whole stay. */
const mealPrice = sql`(select case ${packages}.meal_plan ${sql.join(
  mealPlans
    .slice(1)
    .map(plan => sql`when ${plan} then ${hotels[`mp_${plan as Exclude<typeof plan, 'no_meal'>}_price`]}`),
  sql` `,
)} else 0 end from ${hotels} where ${hotels}.id = ${packages}.hotel_id)`

/** As the form proposes it for the order (`orderLines` in its form). What is canceled costs nothing. */
const worth = sql`(
  case when ${packages}.is_hotel_reservation and ${packages}.hotel_reservation_status <> 'cancelled' then coalesce(${mealPrice}, 0) + coalesce(
    (select sum(case when declined_at is null then price else 0 end) from ${stays} where ${ofPackage}), ${packages}.price) else 0 end
  + case when ${packages}.is_transportation_reservation and ${packages}.transportation_reservation_status <> 'cancelled'
    then ${packages}.transportation_price else 0 end
  + case when ${packages}.is_internal_trips_reservation
    then coalesce((select sum(price) from ${trips} where ${ofPackage} and status <> 'cancelled'), 0) else 0 end)`

/** Once an order has an invoice, the invoice is what the customer is charged. */
const charged = sql`coalesce((
  select case when invoice_id is null
    then (select sum(currency_price * quantity) from ${salesOrderItems} where order_id = ${salesOrders}.id) * currency_rate
    else (select sum(line.currency_price * line.quantity * sale.currency_rate) from ${invoiceItems} line
      join ${invoices} sale on sale.id = line.invoice_id where sale.id = ${salesOrders}.invoice_id) end
  from ${salesOrders} where ${salesOrders}.id = ${packages}.sales_order_id), 0)`

/** What came back of the invoice may be what the package has lost, or was given away. */
const returned = sql`coalesce((
  select sum(line.currency_price * line.quantity * back.currency_rate) from ${salesOrders}
    join ${invoices} back on back.reference_id = ${salesOrders}.invoice_id and not back.is_draft and not back.is_canceled
    join ${invoiceItems} line on line.invoice_id = back.id
  where ${salesOrders}.id = ${packages}.sales_order_id), 0)`

/** An amount in another currency is a little more or less than that in the company's. */
const rounding = sql`(select currency_rate / 100 from ${salesOrders} where id = ${packages}.sales_order_id)`

const difference = sql<number>`round(${worth} - ${charged}, 2)`

/**
 * How much more a package comes to than its order charges. Below zero, the order charges more than the package comes to.
 * What both differed by when the order was made is what was agreed with the customer.
 */
export const beyondOrder: Field<number> = async ({ db }, rows: PackageRow[]) => {
  const ordered = rows.filter(({ sales_order_id }) => sales_order_id)
  if (!ordered.length) return rows.map(() => 0)
  const open = sql`${difference} - coalesce(${packages}.agreed_difference, 0)`
  const found = await db
    .select({
      id: packages.id,
      beyond:
        sql`(select case when abs(open) < ${rounding} then 0 when open > 0 then open else least(0, open + round(${returned}, 2)) end
        from (select ${open} as open offset 0) compared)`.mapWith(Number),
    })
    .from(packages)
    .where(among(packages.id, idsOf(ordered)))
  const beyond = new Map(found.map(one => [one.id, one.beyond]))
  return rows.map(({ id }) => beyond.get(id) ?? 0)
}

/** Call it when a package has got its order. */
export const agreeOn = ({ db }: Context, order: number) =>
  db.update(packages).set({ agreed_difference: difference }).where(eq(packages.sales_order_id, order))

/** A hotel that raises the price of its meals does not raise that of the packages which were sold. */
onEventOf(hotels, async ({ db }, { name, record: hotel, changes }) => {
  if (name !== 'updated') return
  for (const plan of mealPlans) {
    const [was, is] = (plan === 'no_meal' ? [] : (changes[`mp_${plan}_price`] ?? [])) as number[]
    if (was === is) continue
    const sold = and(eq(packages.hotel_id, hotel.id), eq(packages.meal_plan, plan), isNotNull(packages.sales_order_id))
    await db
      .update(packages)
      .set({ agreed_difference: sql`${packages.agreed_difference} + ${is - was}` })
      .where(and(sold, packages.is_hotel_reservation))
  }
})

/**
 * Only for data from before 2026-12-30: packages knew only what their rooms cost when the order was made. What was shown as not yet
 * charged stays so, and all else counts as agreed.
 */
export const agreeOnOlder = async ({ db }: Context) => {
  const rooms = sql`(select coalesce(sum(price), 0) from ${stays} where ${ofPackage} and declined_at is null)`
  const ordered = sql`coalesce((to_jsonb(${packages}) ->> 'ordered_rooms_price')::numeric, ${rooms})`
  await db
    .update(packages)
    .set({
      agreed_difference: sql`${difference} - greatest(0, ${rooms} - ${ordered})`,
      updated_at: packages.updated_at,
    })
    .where(isNotNull(packages.sales_order_id))
}
