import { and, eq, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { scheduledPayments as parts } from '../payments/tables'
import { returnsOfOrders } from './facts'
import { salesOrders as orders } from './tables'

/** Those of these orders whose goods have come back completely. */
export const returnedOrders = async (context: Context, ids: number[]) => {
  if (!ids.length) return new Set<number>()
  const found = await context.db
    .select({ id: orders.id })
    .from(orders)
    .innerJoin(sql`(${returnsOfOrders().byOrder({ context })}) back`, sql`back.order_id = ${orders.id}`)
    .where(and(among(orders.id, ids), sql`${orders.currency_sales} <= back.total`))
  return new Set(found.map(({ id }) => id))
}

/** Those of these orders on which nothing is due any more. */
export const paidUpOrders = async (context: Context, ids: number[]) => {
  if (!ids.length) return new Set<number>()
  const paid = sql`(select coalesce(sum(${parts.amount}), 0) from ${parts}
    where ${and(eq(parts.order_id, orders.id), eq(parts.status, 'completed'))})`
  const found = await context.db
    .select({ id: orders.id })
    .from(orders)
    .leftJoin(sql`(${returnsOfOrders().byOrder({ context })}) back`, sql`back.order_id = ${orders.id}`)
    .where(and(among(orders.id, ids), sql`${orders.currency_sales} <= ${paid} + coalesce(back.total, 0)`))
  return new Set(found.map(({ id }) => id))
}
