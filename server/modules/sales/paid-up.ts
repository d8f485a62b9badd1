import { and, sql, type SQL } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { reportScope } from '../../core/report-scope'
import { moneyPaid } from '../payments'
import { scheduledPayments as parts } from '../payments/tables'
import { inBase, isOfSale, kept, soldOrders, staying, withReturns } from './facts'
import { salesOrders as orders } from './tables'

/** The money that was earned with each of these orders, in its own currency or in the company's. */
export const collectedOn = async (context: Context, ids: number[], inMoneyOf: 'order' | 'company') => {
  const scope = reportScope(context, [])
  const amount = staying(moneyPaid)
  return scope.map(sql<{ key: number; value: number }>`
    select ${orders.id} as key, sum(${inMoneyOf === 'order' ? amount : inBase(amount)}) as value
    from ${soldOrders(scope)} ${withReturns(scope)} join ${parts} on ${parts.order_id} = ${orders.id} and ${isOfSale}
    where ${among(orders.id, ids)} and ${parts.status} = 'completed' group by 1`)
}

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
