import { eq, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { provided } from '../../core/provided'
import { idsOf, type Field } from '../../core/record'
import { invalid } from '../../core/refusal'
import { holdBooks } from '../books'
import type { Wanting } from '../items'
import { realEstateItems, type UnitRow } from './tables'
import { texts } from './texts'

// SQL for what is left of a unit. The query must read the table of units under its own name.

type OfUnit<T, Asked = never> = (context: Context, unit: SQLWrapper, asked?: Asked) => SQL<T>

interface Claims<Asked> {
  quantity: OfUnit<number, Asked>
  /** The same for all units at once: a query with `unit_id` and `quantity`. */
  totals: (context: Context) => SQL
}

interface Orders extends Claims<Wanting> {
  latest: OfUnit<number | null>
  /** Whether an order rents its units, now or later. If it does not, it sells them. */
  lets: (order: SQLWrapper) => SQL<boolean>
}

/**
 * How many of a unit are sold or rented on the same day, from today on or in the time of an order, which itself does not
 * count. Also the latest of these orders.
 */
export const ordersOfUnits = provided<Orders>('the orders of units')

/** How many of a unit are reserved by customers who have not bought it yet, except for one of them. */
export const bookingsOfUnits = provided<Claims<Pick<Wanting, 'id' | 'customer_id'>>>('the bookings of units')

const unitId = sql`${realEstateItems}.id`

const leftOver = (sold: SQL) => sql<number>`greatest(${realEstateItems.stock} - ${sold}, 0)`

export const sold = (context: Context) => ordersOfUnits().quantity(context, unitId)

export const left = (context: Context) => leftOver(sold(context))

/** What is let is free again one day, and what is sold is not. */
export const oneDay = { starts_at: '9999-12-31' }
export const leftOneDay = (context: Context) => leftOver(ordersOfUnits().quantity(context, unitId, oneDay))

const chosen = sql`${realEstateItems.availability_status}`

const standsWith = (left: SQL, booked: SQL) => sql`(case
  when ${left} <= 0 then (case ${chosen} when 'delivered' then 'delivered' else 'not_available' end)
  when ${chosen} = 'available' and ${booked} >= ${left} then 'booked'
  else ${chosen} end)`

/** The subquery makes the database work out the remaining number only once. */
export const availability = (context: Context) => sql<UnitRow['availability_status']>`(
  select ${standsWith(sql`left_over`, bookingsOfUnits().quantity(context, unitId))}
  from (select ${left(context)} as left_over offset 0) counted)`

/** The units with this status. Only a few units ever have reservations. */
export const standsAs = (context: Context, status: string) => {
  const booked = sql`select unit_id from (${bookingsOfUnits().totals(context)}) bookings
    union all select id from ${realEstateItems} where ${chosen} = 'booked'`
  const possible = status === 'booked' ? sql`${unitId} in (${booked})` : sql`true`
  return sql`(${possible} and ${availability(context)} = ${status})`
}

/** For reports on all units: those that meet a condition, with their present status. Use it after `from`. */
export const standingUnits = (context: Context, where: SQL) => {
  const [sold, booked] = [sql`coalesce(orders.quantity, 0)`, sql`coalesce(bookings.quantity, 0)`]
  return sql`(select ${realEstateItems}.*, ${standsWith(leftOver(sold), booked)} as standing from ${realEstateItems}
    left join (${ordersOfUnits().totals(context)}) orders on orders.unit_id = ${unitId}
    left join (${bookingsOfUnits().totals(context)}) bookings on bookings.unit_id = ${unitId}
    where ${where}) standing_units`
}

/** How many of these units an order can have in its time. Those that other customers have reserved are not left. */
export const leftFor = async (context: Context, ids: number[], order: Wanting) => {
  const taken = ordersOfUnits().quantity(context, unitId, order)
  const booked = bookingsOfUnits().quantity(context, unitId, order)
  const found = await context.db
    .select({ id: realEstateItems.id, left: leftOver(sql`${taken} - ${booked}`).mapWith(Number) })
    .from(realEstateItems)
    .where(among(realEstateItems.id, ids))
  return new Map(found.map(({ id, left }) => [id, left]))
}

/** How many of a unit are sold, rented or reserved. */
export const claimsOn = async (context: Context, id: number) => {
  const claims = sql`${sold(context)} + ${bookingsOfUnits().quantity(context, unitId)}`
  const [found] = await context.db
    .select({ quantity: claims.mapWith(Number) })
    .from(realEstateItems)
    .where(eq(realEstateItems.id, id))
  return found.quantity
}

/** Units that are not sold, and not reserved for other customers. They may be let at present. */
export const leftOneDayFor = (context: Context, ids: number[], customer_id?: number | null) =>
  leftFor(context, ids, { customer_id, ...oneDay })

/** Refuses units that a customer cannot have, because they are sold or reserved for others. */
export const refuseTaken = async (context: Context, ids: number[], customer_id: number | null, field: string) => {
  await holdBooks(context)
  const left = await leftOneDayFor(context, ids, customer_id)
  if (ids.some(id => !left.get(id))) throw invalid({ [field]: texts.none_left })
}

interface Standing {
  id: number
  stock: number
  sales_order_items_sum_quantity: number
  availability_status: UnitRow['availability_status']
  sales_order_id: number | null
  is_let: boolean
}

/** The present status of units, by their ids. */
export const standingOf = async (context: Context, ids: number[]) => {
  const booked = bookingsOfUnits().quantity(context, unitId)
  const latest = ordersOfUnits().latest(context, unitId)
  const left = leftOver(sql`counted.sold`)
  const found = await context.db
    .select({
      id: realEstateItems.id,
      stock: left.mapWith(Number),
      sales_order_items_sum_quantity: sql`counted.sold`.mapWith(Number),
      availability_status: standsWith(left, sql`counted.booked`) as SQL<UnitRow['availability_status']>,
      sales_order_id: sql<number | null>`counted.latest`,
      is_let: sql<boolean>`coalesce(${ordersOfUnits().lets(sql`counted.latest`)}, false)`,
    })
    .from(realEstateItems)
    .innerJoin(
      sql`lateral (select ${sold(context)} as sold, ${booked} as booked, ${latest} as latest offset 0) counted`,
      sql`true`,
    )
    .where(among(realEstateItems.id, ids))
  return new Map(found.map((one): [number, Standing] => [one.id, one]))
}

/** Several fields of the same records need it, so it is read once. */
const standings = new WeakMap<object, ReturnType<typeof standingOf>>()

const standing =
  <Name extends keyof Standing>(name: Name): Field<Standing[Name]> =>
  async (context, rows: UnitRow[], records) => {
    if (!standings.has(records)) standings.set(records, standingOf(context, idsOf(rows) as number[]))
    const found = await standings.get(records)!
    return rows.map(({ id }) => found.get(id)![name])
  }

/** The fields that are worked out from orders and contracts. */
export const standingFields = {
  stock: standing('stock'),
  sales_order_items_sum_quantity: standing('sales_order_items_sum_quantity'),
  availability_status: standing('availability_status'),
  /** The order that has taken the last one. */
  sales_order_id: async (context: Context, rows: UnitRow[], records: Standing[]) =>
    (await standing('sales_order_id')(context, rows, records)).map((id, index) => (records[index].stock ? null : id)),
  /** Whether that order rents it out. What is offered for sale may be let, and the other way round. */
  is_let: standing('is_let'),
}
