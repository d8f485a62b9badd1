/*
 * Sets up the endpoints for purchase orders by handing documentEndpoints their fields, filters,
 * rights and two hooks, and registers orders as a source for receiving notes. The check hook
 * refuses a request that already has an order, and follow keeps the status of the linked request
 * in step with the order.
 */
import { purchaseOrderTracking } from '@contract/purchases'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { during, equals } from '../../core/resource'
import { defineStockSource } from '../stock'
import { ofDebtAge } from './debts'
import { documentEndpoints, findDocument, stockSourceOf } from './documents'
import { orderKind } from './kinds'
import { orderRecord } from './record'
import { isOrdered, markRequest } from './requests'
import { purchaseOrders as orders, type OrderRow } from './tables'
import { texts } from './texts'

defineStockSource(orderKind.type, async (context, id) =>
  stockSourceOf(context, orderKind, 'receiving_note', await findDocument(context, orders, id)),
)

const allOr = (column: PgColumn) => (value: unknown) => (value === 'all' ? undefined : equals(column, value))

/**
 * Gives null for a canceled order as for one without a request, so follow treats canceling like
 * unlinking.
 */
const requestServedBy = (order?: OrderRow) => (order && !order.canceled_at ? order.request_id : null)

export default documentEndpoints({
  path: 'purchase-orders',
  kind: orderKind,
  record: orderRecord,
  rights: {
    view: 'pms_purchase_orders_view',
    create: 'pms_purchase_orders_create',
    update: 'pms_purchase_orders_update',
  },
  // Needed to write the invoices for received goods.
  openedBy: ['pms_invoices_create'],
  proposes: 'order_id',
  fields: ['due_days', 'request_id', ...purchaseOrderTracking],
  tracking: purchaseOrderTracking,
  where: {
    stage: allOr(orders.stage),
    priority: allOr(orders.priority),
    delivery_date_range: (range, context) => during(orders.delivery_date, range, context),
    payment_due_days: ofDebtAge(orderKind),
  },
  async check(context, { request_id }, before) {
    // An update that sends the order's own request again is let through, as this very order is
    // what serves it.
    if (request_id && request_id !== before?.request_id && (await isOrdered(context, request_id)))
      return { request_id: texts.request_ordered }
  },
  // When an order moves from request 7 to 9, 7 goes back to pending and 9 is completed. An
  // unchanged link marks nothing.
  async follow(context, order, before) {
    const [was, is] = [requestServedBy(before), requestServedBy(order)]
    if (was && was !== is) await markRequest(context, was, 'pending')
    if (is && was !== is) await markRequest(context, is, 'completed')
  },
})
