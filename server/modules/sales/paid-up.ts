import { and, eq, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { scheduledPayments as parts } from '../payments/tables'
import { salesOrders as orders } from './tables'

/** Those of these orders on which nothing is due any more. */
export const paidUpOrders = async ({ db }: Context, ids: number[]) => {
  if (!ids.length) return new Set<number>()
  const paid = sql`(select coalesce(sum(${parts.amount}), 0) from ${parts}
    where ${and(eq(parts.order_id, orders.id), eq(parts.status, 'completed'))})`
  const found = await db
    .select({ id: orders.id })
    .from(orders)
    .where(and(among(orders.id, ids), sql`${orders.currency_sales} <= ${paid}`))
  return new Set(found.map(({ id }) => id))
}
