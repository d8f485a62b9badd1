import { and, sql, type SQL } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { reportScope } from '../../core/report-scope'
import { moneyPaid } from '../payments'
import { scheduledPayments as parts } from '../payments/tables'
import { inBase, isOfSale, isPaid, sold, soldOrders } from './order-worth'

interface Worth {
  /** What the customer is charged: the total of the invoice, once there is one. */
  currency_sold: number
  /** The money that came and stays. */
  currency_collection: number
  collection: number
}

/** What these orders are worth, by their ids. Amounts with `currency_` are in the order's currency. */
export const worthsOf = async (context: Context, ids: number[]): Promise<Record<string, Worth>> => {
  if (!ids.length) return {}
  const scope = reportScope(context, [])
  const money = sql`${moneyPaid} * ${sold.part_earned}`
  return scope.keyed(
    sql<Worth & { id: number }>`
    select ${sold.id}, ${sold.currency_sales} as currency_sold, coalesce(sum(${money}), 0) as currency_collection,
      coalesce(sum(${inBase(money)}), 0) as collection
    from ${soldOrders(scope)} left join ${parts} on ${parts.order_id} = ${sold.id} and ${isOfSale} and ${isPaid}
    where ${among(sold.id, ids)} group by 1, 2`,
    'id',
  )
}

const ordersWhere = async (context: Context, ids: number[], condition: SQL) => {
  if (!ids.length) return new Set<number>()
  const scope = reportScope(context, [])
  const found = await scope.rows(sql<{ id: number }>`
    select ${sold.id} from ${soldOrders(scope)} where ${and(among(sold.id, ids), condition)}`)
  return new Set(found.map(({ id }) => id))
}

/** Those of these orders whose goods have come back completely. */
export const returnedOrders = (context: Context, ids: number[]) =>
  ordersWhere(context, ids, sql`${sold.is_returned} and ${sold.kept} <= 0`)

/**
 * For records that own an order and were called off: those of their orders that still count as sold. Calling off takes
 * neither the order nor the money for it back. That is up to whoever sells.
 */
export const standingOrders = async (context: Context, canceled: { sales_order_id: number | null }[]) => {
  const ids = canceled.flatMap(({ sales_order_id }) => sales_order_id ?? [])
  const returned = await returnedOrders(context, ids)
  return new Set(ids.filter(id => !returned.has(id)))
}

/** Those of these orders on which nothing is due any more. */
export const paidUpOrders = (context: Context, ids: number[]) =>
  ordersWhere(
    context,
    ids,
    sql`${sold.kept} <= (select coalesce(sum(${parts.amount}), 0) from ${parts}
      where ${parts.order_id} = ${sold.id} and ${isOfSale} and ${isPaid})`,
  )
