import { sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { provided } from '../../core/provided'
import { idsOf, type Field } from '../../core/record'
import { realEstateItems, type UnitRow } from './tables'

// What is left of a unit, in SQL over its table under its own name.

type OfUnit<T> = (context: Context, unit: SQLWrapper) => SQL<T>

/** How many of a unit are sold or let at present, and the latest order that counts for it. */
export const ordersOfUnits = provided<{ quantity: OfUnit<number>; latest: OfUnit<number | null> }>(
  'the orders of units',
)

/** How many of a unit are booked by customers who have not bought it yet. */
export const bookingsOfUnits = provided<{ quantity: OfUnit<number> }>('the bookings of units')

export const unitId = sql`${realEstateItems}.id`

export const sold = (context: Context) => ordersOfUnits().quantity(context, unitId)

export const left = (context: Context) => sql<number>`greatest(${realEstateItems.stock} - ${sold(context)}, 0)`

/** Works out what is left once, however often it is asked about. */
const counted = (context: Context) => sql`(select ${left(context)} as left_over offset 0) counted`

const chosen = sql`${realEstateItems.availability_status}`

export const availability = (context: Context) => sql<UnitRow['availability_status']>`(select case
  when left_over <= 0 then (case ${chosen} when 'delivered' then 'delivered' else 'not_available' end)
  when ${chosen} = 'available' and ${bookingsOfUnits().quantity(context, unitId)} >= left_over then 'booked'
  else ${chosen} end from ${counted(context)})`

/** The units that meet a condition, each with how it stands; after `from`. */
export const standingUnits = (context: Context, where: SQL) =>
  sql`(select ${realEstateItems}.*, ${availability(context)} as standing from ${realEstateItems} where ${where}) standing_units`

interface Standing {
  id: number
  stock: number
  sales_order_items_sum_quantity: number
  availability_status: UnitRow['availability_status']
  sales_order_id: number | null
}

/** How units stand at present, by their ids. */
export const standingOf = async (context: Context, ids: number[]) => {
  const { db } = context
  const found = await db
    .select({
      id: realEstateItems.id,
      stock: left(context).mapWith(Number),
      sales_order_items_sum_quantity: sold(context).mapWith(Number),
      availability_status: availability(context),
      sales_order_id: ordersOfUnits().latest(context, unitId),
    })
    .from(realEstateItems)
    .where(among(realEstateItems.id, ids))
  return new Map(found.map((one): [number, Standing] => [one.id, one]))
}

/** Read once for all the fields of the same records. */
const standings = new WeakMap<object, ReturnType<typeof standingOf>>()

const standing =
  <Name extends keyof Standing>(name: Name): Field<Standing[Name]> =>
  async (context, rows: UnitRow[], records) => {
    if (!standings.has(records)) standings.set(records, standingOf(context, idsOf(rows) as number[]))
    const found = await standings.get(records)!
    return rows.map(({ id }) => found.get(id)![name])
  }

/** What follows from orders and contracts. */
export const standingFields = {
  stock: standing('stock'),
  sales_order_items_sum_quantity: standing('sales_order_items_sum_quantity'),
  availability_status: standing('availability_status'),
  /** The order that has taken the last of them. */
  sales_order_id: async (context: Context, rows: UnitRow[], records: Standing[]) =>
    (await standing('sales_order_id')(context, rows, records)).map((id, index) => (records[index].stock ? null : id)),
}
