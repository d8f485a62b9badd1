import { and, sql, type SQL } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { reportScope } from '../../core/report-scope'
import { scheduledPayments as parts } from '../payments/tables'
import { isOfSale, kept, soldOrders, withReturns } from './facts'
import { salesOrders as orders } from './tables'

const ordersWhere = async (context: Context, ids: number[], condition: SQL) => {
  if (!ids.length) return new Set<number>()
  const scope = reportScope(context, [])
  const found = await scope.rows(sql<{ id: number }>`
    select ${orders.id} from ${soldOrders(scope)} ${withReturns(scope)} where ${and(among(orders.id, ids), condition)}`)
  return new Set(found.map(({ id }) => id))
}

/** Those of these orders whose goods have come back completely. */
export const returnedOrders = (context: Context, ids: number[]) =>
  ordersWhere(context, ids, sql`back.order_id is not null and ${kept} <= 0`)

/** Those of these orders on which nothing is due any more. */
export const paidUpOrders = (context: Context, ids: number[]) =>
  ordersWhere(
    context,
    ids,
    sql`${kept} <= (select coalesce(sum(${parts.amount}), 0) from ${parts}
      where ${parts.order_id} = ${orders.id} and ${isOfSale} and ${parts.status} = 'completed')`,
  )
