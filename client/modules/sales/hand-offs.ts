import type { SalesOrder } from '@server/modules/sales/record'
import { copyOf } from '@/core/helpers/copy'
import type { Item } from '@/core/stores/shared-resources'
import { prefillFromOrder } from '@/modules/invoices/prefill'
import { openGoods } from '@/modules/warehouses/hand-off'

/** A new invoice takes all lines of the order. Otherwise the payments of a paid order could exceed its invoice. */
export const invoicePrefillOf = (order: SalesOrder) => prefillFromOrder(copyOf(order))

/** The lines of an order that sell catalog items, for documents about goods. */
export const goodsOf = ({ items }: SalesOrder) =>
  items.flatMap(line => (line.item_id ? [{ ...line, item: line.itemizable as Item }] : []))

/** The values of a new delivery note: the goods of the order that have not been delivered yet. */
export const deliveryPrefillOf = (order: SalesOrder) => ({
  sales_order_id: order.id,
  customer: copyOf(order.customer),
  items: openGoods(goodsOf(order)),
})
