import { wsmTransactionTypes } from '@contract/stock-transactions'
import { and, sql, type SQL } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { isOutgoing } from './kinds'
import { stockLines, stockMovements, stockTransactions } from './tables'

// How much of each item is in a warehouse, and how much is reserved. It is always worked out as a sum and never stored. Each of these is a subquery; `where` can use `warehouse_id` and
// `item_id`.

/** `(warehouse_id, item_id, expires_at, quantity)`: goods that are reserved by pending notes. */
const held = (where: SQL) => sql`(
  select warehouse_id, item_id, expires_at, sum(quantity) as quantity
  from ${stockLines} line join ${stockTransactions} note on note.id = line.transaction_id
  where state = 'pending' and type in ${wsmTransactionTypes.filter(isOutgoing)} and ${where} group by 1, 2, 3)`

/**
 * `(warehouse_id, item_id, stock, value, holding_stock)` for every item that has moved or is reserved in a warehouse.
 */
export const stockLevels = (where = sql`true`) => sql`(
  select warehouse_id, item_id, sum(quantity) as stock, sum(value) as value, sum(held) as holding_stock from (
    select warehouse_id, item_id, sum(quantity) as quantity, sum(value) as value, 0 as held
    from ${stockMovements} where ${where} group by 1, 2
    union all select warehouse_id, item_id, 0, 0, quantity from ${held(where)} held
  ) parts group by 1, 2)`

/** How much of each item is in a warehouse and not reserved. Items that were never there have no entry. */
export const freeStockIn = async ({ db }: Context, warehouse_id: number, itemIds: number[]) => {
  if (!itemIds.length) return new Map<number, number>()
  const levels = stockLevels(and(sql`warehouse_id = ${warehouse_id}`, among(sql`item_id`, itemIds)))
  const found = await db
    .select({ id: sql<number>`item_id`, free: sql`stock - holding_stock`.mapWith(Number) })
    .from(sql`${levels} levels`)
  return new Map(found.map(({ id, free }) => [id, free]))
}

/**
 * `(warehouse_id, item_id, expires_at, stock, holding_stock)`: the stock by expiry date. Reservations without a date
 * count for the earliest dates first.
 */
export const stockLots = (where = sql`true`) => sql`(select * from (
  select warehouse_id, item_id, expires_at, stock,
    dated + greatest(0, least(stock - dated, sum(undated) over shelf - (sum(stock - dated) over earlier - (stock - dated)))) as holding_stock
  from (
    select warehouse_id, item_id, expires_at, sum(quantity) as stock,
      coalesce(sum(held) filter (where expires_at is not null), 0) as dated,
      coalesce(sum(held) filter (where expires_at is null), 0) as undated
    from (
      select warehouse_id, item_id, expires_at, quantity, 0 as held from ${stockMovements} where ${where}
      union all select warehouse_id, item_id, expires_at, 0, quantity from ${held(where)} held
    ) parts group by 1, 2, 3
  ) lots
  window shelf as (partition by warehouse_id, item_id), earlier as (shelf order by expires_at nulls last)
) held_lots where stock > 0)`

/** `(warehouse_id, item_id, expires_at, serial_number)`: the units with serial numbers that are in stock. */
export const serialsInStock = (where = sql`true`) => sql`(
  select warehouse_id, item_id, expires_at, serial_number
  from ${stockMovements}, jsonb_array_elements_text(serial_numbers) serial_number
  where serial_numbers <> '[]' and ${where} group by 1, 2, 3, 4 having sum(sign(quantity)) > 0)`
