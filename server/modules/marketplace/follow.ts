import { modelClass } from '@contract/models'
import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { credit, debit, keepsCurrency, ownRate, postJournal, unpostJournal, type AccountRef } from '../books'
import { customers } from '../customers/tables'
import { collectInCash, definePayable, syncPayable } from '../payments'
import { automaticNoteOf, defineStockSource, moveWhatIsOpen } from '../stock'
import { countsStock, shopWarehouse } from './stock'
import { ecomOrderItems, ecomOrders, type EComOrderRow } from './tables'

// How an order appears to the books, the payments and the stock.

export const orderReference = (id: number) => ({ type: modelClass.ecomOrder, id })

const findOrder = async ({ db }: Context, id: number) =>
  (await db.select().from(ecomOrders).where(eq(ecomOrders.id, id))).at(0)

const partyOf = ({ customer_id }: EComOrderRow): AccountRef =>
  customer_id ? { type: modelClass.customer, id: customer_id } : 'walkIn'

/** Only a completed order is a sale. */
const soldAt = ({ status, completed_at }: EComOrderRow) => (status === 'completed' ? completed_at! : undefined)

export const postOrder = async (context: Context, order: EComOrderRow) => {
  const { id, branch_id, currency, subtotal, discount_amount, total } = order
  const date = soldAt(order)
  if (!date) return unpostJournal(context, orderReference(id), 'ecom_order')
  const rate = await ownRate(context, currency)
  const lines = [debit(partyOf(order), total), debit('discountGiven', discount_amount), credit('sales', subtotal)]
  await postJournal(context, orderReference(id), 'ecom_order', { date, branch_id, currency, rate, lines })
}

keepsCurrency(({ db }) => db.$count(ecomOrders, eq(ecomOrders.status, 'pending')))

definePayable(modelClass.ecomOrder, async (context, id) => {
  const order = await findOrder(context, id)
  if (!order) return
  const { total, currency, branch_id, customer_id } = order
  const [customer] = customer_id
    ? await context.db.select({ name: customers.company_name }).from(customers).where(eq(customers.id, customer_id))
    : []
  return {
    // An order that is not sold yet accepts no money, not even planned payments.
    state: soldAt(order) ? 'open' : 'canceled',
    total,
    currency,
    rate: 1,
    account: partyOf(order),
    branch_id,
    date: soldAt(order) ?? order.created_at,
    name: customer?.name,
  }
})

defineStockSource(modelClass.ecomOrder, async (context, id) => {
  const order = await findOrder(context, id)
  if (!order || order.status === 'canceled') return
  const { item_id, qty: quantity, price } = ecomOrderItems
  const lines = await context.db
    .select({ item_id, quantity, price })
    .from(ecomOrderItems)
    .where(eq(ecomOrderItems.order_id, id))
    .orderBy(ecomOrderItems.position)
  return { moves: 'delivery_note', party_id: order.customer_id, lines }
})

/** Reserved goods are taken from where they are reserved, all others from the shop's warehouse. */
const moveGoods = async (context: Context, order: EComOrderRow) => {
  const document = orderReference(order.id)
  const note = await automaticNoteOf(context, document)
  const warehouse_id = note?.warehouse_id ?? (countsStock(context) && (await shopWarehouse(context, order.branch_id)))
  if (!warehouse_id) return
  const date = soldAt(order)
  await moveWhatIsOpen(context, document, {
    warehouse_id,
    date: date ?? order.created_at,
    state: date ? 'completed' : 'pending',
  })
}

/**
 * Call it after an order was placed or its status has changed. It updates journal, payment and goods, or refuses the
 * change.
 */
export const followOrder = async (context: Context, order: EComOrderRow, before?: EComOrderRow) => {
  const document = orderReference(order.id)
  // Money moves only if the order is sold now or was sold before.
  if (soldAt(order) || (before && soldAt(before))) {
    await postOrder(context, order)
    if (soldAt(order)) await collectInCash(context, document)
    else await syncPayable(context, document)
  }
  await moveGoods(context, order)
}
