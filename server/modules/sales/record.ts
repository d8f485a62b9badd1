/*
 * Describes how orders, their lines, subscriptions and costs are read: the stored rows plus fields
 * worked out from them. Such a field gets a whole batch of rows and answers with one value per
 * row, in the same order, so that a list of orders needs no query for each. orderRecord joins the
 * other records: its lines say what was delivered, and its three amounts come from one shared call
 * of worthsOf. The exported types are derived from the records, so a changed field changes its
 * type too.
 */
import { modelClass } from '@contract/models'
import { roundMoney } from '@contract/money'
import { asc } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { many, one, record, type RecordFrom } from '../../core/record'
import { approvalOf, approvedAt, approverList } from '../approvals/record'
import { baseCurrency } from '../common/exchange-rates'
import { shortCustomer } from '../customers'
import { attachedFiles } from '../files/record'
import { linkedRecord } from '../items'
import { installmentRecord } from '../payments'
import { movedForEach, withProcessed } from '../stock'
import { warehouses } from '../stock/tables'
import { shortMember } from '../team/members'
import { saleable } from './owned'
import { worthsOf } from './paid-up'
import {
  salesCosts,
  salesOrderCosts,
  salesOrderItems,
  salesOrders,
  salesSubscriptions,
  type OrderLineRow,
  type OrderRow,
} from './tables'

const orderLineRecord = record(salesOrderItems, {
  itemizable: linkedRecord,
  // One value per line, in the order of the rows, since values are matched to lines by position.
  original_quantity: (_, rows: OrderLineRow[]) => rows.map(line => line.quantity),
  currency_unit_amount: (_, rows: OrderLineRow[]) => rows.map(line => line.unit_amount),
})

export const subscriptionRecord = record(salesSubscriptions)
export const salesCostRecord = record(salesCosts)

export const orderCostRecord = record(salesOrderCosts, {
  cost: one('cost_id', () => salesCostRecord),
  deal_id: (_, rows: { order_id: number }[]) => rows.map(row => row.order_id),
})

/** Several fields of the same orders need their worths. */
const found = new WeakMap<OrderRow[], ReturnType<typeof worthsOf>>()
/**
 * Makes the field for one of the three amounts. An order that worthsOf does not find gets 0. The
 * collection is rounded as base currency, the other two in the currency of the order.
 */
const worth =
  (name: 'currency_sold' | 'currency_collection' | 'collection') => async (context: Context, rows: OrderRow[]) => {
    const ids = rows.map(({ id }) => id)
    // The key is the array itself, so the fields share a query only if they are handed the same
    // array. The promise is kept, not its result, so a field that starts while the first one waits
    // joins it.
    if (!found.has(rows)) found.set(rows, worthsOf(context, ids))
    const [worths, base] = [await found.get(rows)!, await baseCurrency(context)]
    return rows.map(({ id, currency }) => roundMoney(worths[id]?.[name] ?? 0, name === 'collection' ? base : currency))
  }

const storedItems = many(
  () => orderLineRecord,
  'order_id',
  ({ position }) => [asc(position)],
)

/** Adds to each line how much of it was delivered, through notes of the order or of its invoice. */
const items = async (context: Context, rows: OrderRow[]) => {
  // Lines and movements are matched by index alone, so both lists must keep the order of rows.
  const lines = await storedItems(context, rows)
  const moved = await movedForEach(
    context,
    rows.map(({ id, invoice_id }) => [
      { type: modelClass.salesOrder, id },
      ...(invoice_id ? [{ type: modelClass.invoice, id: invoice_id }] : []),
    ]),
  )
  return lines.map((own, index) => withProcessed(own, moved[index]))
}

export const orderRecord = record(salesOrders, {
  scheduled_payments: many(
    () => installmentRecord,
    'order_id',
    ({ pay_at, id }) => [asc(pay_at), asc(id)],
  ),
  currency_sold: worth('currency_sold'),
  currency_collection: worth('currency_collection'),
  collection: worth('collection'),
  member: one('member_id', () => shortMember),
  customer: one('customer_id', () => shortCustomer),
  warehouse: one('warehouse_id', () => record(warehouses)),
  saleable,
  subscription: one('subscription_id', () => subscriptionRecord),
  items,
  approval: approvalOf(modelClass.salesOrder),
  approvers: approverList,
  approved_at: approvedAt,
  files: attachedFiles(salesOrders),
})

export type SalesOrder = RecordFrom<typeof orderRecord>
export type SalesOrderItem = RecordFrom<typeof orderLineRecord>
export type SalesSubscription = RecordFrom<typeof subscriptionRecord>
export type SalesCost = RecordFrom<typeof salesCostRecord>
export type SalesOrderCost = RecordFrom<typeof orderCostRecord>
