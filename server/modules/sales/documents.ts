import { modelClass } from '@contract/models'
import { valueCasts } from '@contract/values'
import { eq, max } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { onEventOf, raise } from '../../core/events'
import { invalid, notFound } from '../../core/refusal'
import { updateRow } from '../../core/rows'
import { approvals } from '../approvals/tables'
import { holdBooks } from '../books'
import { customers } from '../customers/tables'
import { definePayable } from '../payments'
import { defineStockSource, leftOfLines, loadSource, type StockSource } from '../stock'
import { defineChainedDocument } from './chains'
import { orderLines } from './lines'
import { orderRecord } from './record'
import { salesOrders, type OrderRow } from './tables'
import { texts } from './texts'

// How an order appears to the payments, the stock, the chains, and apps further up.

export const orderReference = (id: number) => ({ type: modelClass.salesOrder, id })

export const invoiceOf = ({ invoice_id }: OrderRow) =>
  invoice_id ? { type: modelClass.invoice, id: invoice_id } : null

export const findOrder = async ({ db }: Context, id: number): Promise<OrderRow | undefined> =>
  (await db.select().from(salesOrders).where(eq(salesOrders.id, id)))[0]

/** With this rate, the payments for an order or invoice add up to its value in the company's currency. */
export const rateOfPayments = ({
  sales,
  currency_sales,
  currency_rate,
}: Pick<OrderRow, 'sales' | 'currency_sales' | 'currency_rate'>) =>
  currency_sales ? valueCasts.number(sales / currency_sales, 8) : currency_rate

/** All branches together use one series of order numbers. */
export const nextOrderNumber = async (context: Context) => {
  await holdBooks(context)
  const [{ last }] = await context.db.select({ last: max(salesOrders.number) }).from(salesOrders)
  const number = (last ?? 0) + 1
  return { number, code: `SO-${String(number).padStart(5, '0')}` }
}

/** Changes the columns that link an order to other records, and raises the event. */
export const tieOrder = async (
  context: Context,
  id: number,
  ties: Partial<Pick<OrderRow, 'call_id' | 'invoice_id' | 'subscription_id' | 'member_id'>>,
) => {
  const before = await findOrder(context, id)
  if (!before) throw notFound()
  if (Object.entries(ties).every(([name, value]) => before[name as keyof typeof ties] === value)) return
  await updateRow(context, orderRecord, before, ties)
}

/**
 * Call it after every change of an invoice and before `syncPayable`. `order_id` is the invoice's order while the
 * invoice is published and not canceled, otherwise null. An order has only one such invoice, with the same customer and
 * currency.
 */
export const syncInvoicedOrder = async (
  context: Context,
  invoice: { id: number; customer_id: number | null; currency: string },
  order_id: number | null,
) => {
  await holdBooks(context)
  const [former] = await context.db.select().from(salesOrders).where(eq(salesOrders.invoice_id, invoice.id))
  if (former && former.id !== order_id) await tieOrder(context, former.id, { invoice_id: null })
  if (!order_id) return
  const order = await findOrder(context, order_id)
  if (!order) throw invalid({ sales_order_id: 'missing_record' })
  if (order.invoice_id && order.invoice_id !== invoice.id)
    throw invalid({ sales_order_id: texts.has_invoice }, texts.has_invoice)
  if (order.customer_id !== invoice.customer_id || order.currency !== invoice.currency)
    throw invalid({ sales_order_id: texts.invoice_differs }, texts.invoice_differs)
  await tieOrder(context, order_id, { invoice_id: invoice.id })
}

definePayable(modelClass.salesOrder, async ({ db }, id) => {
  const [found] = await db
    .select({ order: salesOrders, name: customers.company_name })
    .from(salesOrders)
    .innerJoin(customers, eq(customers.id, salesOrders.customer_id))
    .where(eq(salesOrders.id, id))
  if (!found) return
  const { order, name } = found
  return {
    is: 'order',
    state: 'open',
    total: order.currency_sales,
    currency: order.currency,
    rate: order.currency_rate,
    worth_rate: rateOfPayments(order),
    account: { type: modelClass.customer, id: order.customer_id },
    branch_id: order.branch_id,
    date: order.created_at,
    due_on: order.pay_ends_at,
    name,
    invoice: invoiceOf(order),
  }
})

defineStockSource(modelClass.salesOrder, async (context, id) => {
  const order = await findOrder(context, id)
  if (!order) return
  const invoice = invoiceOf(order)
  const ordered = await orderLines.stored(context, id)
  // An invoiced order has sold what its invoice says. If that names no goods but only an amount, it has sold what was
  // ordered, without the parts of repairs that have left already.
  const sold = invoice ? await loadSource(context, invoice) : undefined
  const billed: (StockSource['lines'][0] & { order_line_id?: number | null })[] = sold?.lines ?? []
  const left = leftOfLines(ordered, sold?.handed_out ?? [])
  const lines = billed.some(({ item_id }) => item_id)
    ? billed.map(({ order_line_id, ...line }) => ({ ...line, id: order_line_id }))
    : ordered.flatMap((line, at) => (left[at] > 0 ? { ...line, quantity: left[at] } : []))
  return { moves: 'delivery_note', party_id: order.customer_id, lines, along: invoice ? [invoice] : [] }
})

defineChainedDocument(salesOrders, ({ id, customer_id, member_id, approved_at, approvers }) => ({
  document: orderReference(id),
  customer_id,
  member_id,
  // If nobody has to approve an order, the chain shows no state of approval.
  state: approvers?.length ? { approved_at } : {},
}))

onEventOf(approvals, async (context, { name, record }) => {
  if (name !== 'approved' || record.approvable_type !== modelClass.salesOrder) return
  const order = await orderRecord.find(context, record.approvable_id)
  if (order) await raise(context, { name: 'approved', table: salesOrders, record: order })
})
