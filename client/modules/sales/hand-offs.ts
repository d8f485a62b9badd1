import type { SalesOrder } from '@server/modules/sales/record'
import { copyOf } from '@/core/helpers/copy'
import { prefillFromOrder } from '@/modules/invoices/prefill'
import { openGoods } from '@/modules/warehouses/hand-off'

/**
 * What a new invoice takes from an order: also what was merely typed, or a paid order would exceed its invoice. Only
 * lines that are tied to a record of another kind than items stay behind.
 */
export const invoicePrefillOf = (order: SalesOrder) =>
  prefillFromOrder(copyOf({ ...order, items: order.items.filter(line => line.item_id || !line.itemizable_type) }))

/** What a new delivery note takes from an order: its linked lines, as far as they have not been delivered. */
export const deliveryPrefillOf = ({ id, customer, items }: SalesOrder) => ({
  sales_order_id: id,
  customer: copyOf(customer),
  items: openGoods(items.map(line => ({ ...line, item: line.itemizable }))),
})
