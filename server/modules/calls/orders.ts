/*
 * Keeps the link between calls and sales orders equal on both sides: a call names its order in
 * `sales_order_id`, and an order names one call in `call_id`. For a changed call, `checkOrder`
 * judges the link without writing, and `followOrder` releases the former order before it ties the
 * new one. In the other direction, a new order writes its id into its call, and an order that a
 * call names cannot change its customer.
 */
import { and, asc, eq, ne } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { onEventOf } from '../../core/events'
import { invalid, namedIn } from '../../core/refusal'
import { findOrder, ordersForCallOf, refuseOrder, texts as salesTexts, tieOrder, visibleOrder } from '../sales'
import { salesOrders, type OrderRow } from '../sales/tables'
import { calls, type CallRow } from './tables'
import { texts } from './texts'

// Several calls may name the same order. It counts as the sale of the first call, and of that call's representative.

export const checkOrder = async (context: Context, call: CallRow, before?: CallRow) => {
  const { sales_order_id: id, customer_id } = call
  // A new customer can make an unchanged order wrong, so both fields must be the same to skip the
  // checks.
  if (!id || (id === before?.sales_order_id && customer_id === before.customer_id)) return
  const order = await namedIn('sales_order_id', visibleOrder(context, id))
  if (order.customer_id !== customer_id) throw invalid({ sales_order_id: texts.order_of_another })
  const linkable = and(eq(salesOrders.id, id), ordersForCallOf(context, call.representative_id))
  if (!(await context.db.$count(salesOrders, linkable))) throw invalid({ sales_order_id: texts.order_stays })
}

/** When a call no longer names an order, the order goes to the next call that names it. */
export const releaseOrder = async (context: Context, { id, sales_order_id }: CallRow) => {
  // Only the call that the order is tied to can pass it on. The next one is the call with the
  // lowest id, and without one the order is left with no call.
  if (!sales_order_id || (await findOrder(context, sales_order_id))?.call_id !== id) return
  const [next] = await context.db
    .select({ call_id: calls.id })
    .from(calls)
    .where(and(eq(calls.sales_order_id, sales_order_id), ne(calls.id, id)))
    .orderBy(asc(calls.id))
    .limit(1)
  await tieOrder(context, sales_order_id, next ?? { call_id: null })
}

export const followOrder = async (context: Context, call: CallRow, before?: CallRow) => {
  // A new call without an order compares null with null and ends here.
  if (call.sales_order_id === (before?.sales_order_id ?? null)) return
  if (before) await releaseOrder(context, before)
  if (call.sales_order_id && !(await findOrder(context, call.sales_order_id))?.call_id)
    await tieOrder(context, call.sales_order_id, { call_id: call.id, member_id: call.representative_id })
}

onEventOf(salesOrders, async ({ db }, { name, record: order, changes }) => {
  if (name === 'created' && order.call_id) {
    const own = eq(calls.id, order.call_id)
    // The lock keeps the call as `refuseOrder` sees it until the transaction ends, so two orders
    // created at once for one call are judged one after the other.
    const [call] = await db.select().from(calls).where(own).for('update')
    refuseOrder(call, order as OrderRow)
    await db.update(calls).set({ sales_order_id: order.id }).where(own)
  }
  if (name === 'updated' && changes.customer_id && (await db.$count(calls, eq(calls.sales_order_id, order.id))))
    throw invalid({ customer_id: salesTexts.order_of_another })
})
