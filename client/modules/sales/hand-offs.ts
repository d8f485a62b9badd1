import type { SalesOrder } from '@server/modules/sales/record'
import { copyOf } from '@/core/helpers/copy'
import type { Item } from '@/core/stores/shared-resources'
import { prefillFromOrder } from '@/modules/invoices/prefill'
import { openGoods } from '@/modules/warehouses/hand-off'

/** What a new invoice takes from an order: all of it, or a paid order would exceed its invoice. */
export const invoicePrefillOf = (order: SalesOrder) => prefillFromOrder(copyOf(order))

/** The lines of an order that are items of the catalog, for documents over goods. */
export const goodsOf = ({ items }: SalesOrder) =>
  items.flatMap(line => (line.item_id ? [{ ...line, item: line.itemizable as Item }] : []))

/** What a new delivery note takes from an order: its goods, as far as they have not been delivered. */
export const deliveryPrefillOf = (order: SalesOrder) => ({
  sales_order_id: order.id,
  customer: copyOf(order.customer),
  items: openGoods(goodsOf(order)),
})
