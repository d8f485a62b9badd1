import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { asDay } from '../../core/dates'
import { asObject } from '../../core/query'
import { salesSubscriptions, type OrderRow } from './tables'

/** The first and the last day of what an order rents. A new order brings its subscription along. */
export const termOf = async (context: Context, { subscription_id }: Partial<OrderRow>) => {
  const stored = eq(salesSubscriptions.id, subscription_id ?? 0)
  const [term] = subscription_id ? await context.db.select().from(salesSubscriptions).where(stored) : []
  const { starts_at, ends_at } = term ?? asObject(context.body.subscription)
  return { starts_at: asDay(starts_at, context), ends_at: asDay(ends_at, context) }
}
