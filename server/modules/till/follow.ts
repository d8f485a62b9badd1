/*
 * Carries an order of the till over to the books, the payments and the stock. Two callbacks
 * registered here let payments and stock look an order up by its id, while `followOrder` pushes a
 * change into all three. What they get depends on whether the status is live: a live order has a
 * journal, a payable and open goods, and one that was called off has them withdrawn. The callbacks
 * read the order from the database again, so its row must be stored before `followOrder` runs and
 * must still exist while it does.
 */
import { branchNumber } from '@contract/branch-number'
import { modelClass } from '@contract/models'
import { isLiveOrder } from '@contract/till'
import { exactSum } from '@contract/values'
import { eq } from 'drizzle-orm'
import { knownByNumber } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import { credit, debit, ownRate, postJournal, unpostJournal, type AccountRef } from '../books'
import { customers } from '../customers/tables'
import { collectInCash, definePayable, installmentsOf, syncPayable } from '../payments'
import { defineStockSource, moveWhatIsOpen } from '../stock'
import { orderLines } from './record'
import { posOrders, type PosOrderRow } from './tables'

// How an order appears to the books, the payments and the stock.

export const orderReference = (id: number) => ({ type: modelClass.posOrder, id })

const findOrder = async ({ db }: Context, id: number) =>
  (await db.select().from(posOrders).where(eq(posOrders.id, id))).at(0)

/**
 * Without a customer the amount goes to the shared account of walk-in customers. Journal and
 * payment both take the party from here, so that they meet on the same account.
 */
const partyOf = ({ customer_id }: PosOrderRow): AccountRef =>
  customer_id ? { type: modelClass.customer, id: customer_id } : 'walkIn'

export const postOrder = async (context: Context, order: PosOrderRow) => {
  const { id, created_at: date, branch_id, currency, total, tax_amount, delivery_cost } = order
  const source = orderReference(id)
  if (!isLiveOrder(order.status)) return unpostJournal(context, source, 'pos_order')
  const rate = await ownRate(context, currency)
  // Sales are what remains of the total, so debit and credit always balance. A total of 600 with
  // 70 tax and 30 delivery leaves 500 for sales.
  const lines = [
    debit(partyOf(order), total),
    credit('vatOut', tax_amount),
    credit('shipping', delivery_cost),
    credit('sales', exactSum([total, -tax_amount, -delivery_cost])),
  ]
  await postJournal(context, source, 'pos_order', {
    date,
    branch_id,
    currency,
    rate,
    number: branchNumber(order),
    lines,
  })
}

knownByNumber([modelClass.posOrder], posOrders)

definePayable(modelClass.posOrder, async (context, id) => {
  const order = await findOrder(context, id)
  if (!order) return
  const { total, currency, branch_id, created_at: date, customer_id } = order
  const [customer] = customer_id
    ? await context.db.select({ name: customers.company_name }).from(customers).where(eq(customers.id, customer_id))
    : []
  return {
    state: isLiveOrder(order.status) ? 'open' : 'canceled',
    total,
    currency,
    rate: 1,
    account: partyOf(order),
    branch_id,
    date,
    name: customer?.name,
  }
})

defineStockSource(modelClass.posOrder, async (context, id) => {
  const order = await findOrder(context, id)
  // An order without a warehouse moves no goods, and neither does one that was called off.
  if (!order?.warehouse_id || !isLiveOrder(order.status)) return
  return { moves: 'delivery_note', party_id: order.customer_id, lines: await orderLines.stored(context, id) }
})

/**
 * Call it after an order was sold, canceled or reactivated. It updates journal, payment and goods, or refuses the
 * change. Deleting an order cancels it first.
 */
export const followOrder = async (context: Context, order: PosOrderRow) => {
  // A called-off order has its payment brought in line. A live one is collected in cash, unless
  // its payment had already been canceled when it was called off: reactivating it must not bring
  // that money back.
  const document = orderReference(order.id)
  await postOrder(context, order)
  if (!isLiveOrder(order.status)) await syncPayable(context, document)
  else if (!order.payment_canceled) await collectInCash(context, document)
  const { warehouse_id, created_at: date } = order
  if (warehouse_id) await moveWhatIsOpen(context, document, { warehouse_id, date })
}

/** Whether finance has canceled the payment for it. */
export const isUnpaid = async (context: Context, { id, total }: PosOrderRow) =>
  total > 0 && !(await installmentsOf(context, orderReference(id))).some(({ status }) => status === 'completed')
