import type { SalesOrder } from '@server/modules/sales/record'
import { copyOf } from '@/core/helpers/copy'
import type { Item } from '@/core/stores/shared-resources'
import { prefillFromOrder } from '@/modules/invoices/prefill'

/** A new invoice takes all lines of the order. Otherwise the payments of a paid order could exceed its invoice. */
export const invoicePrefillOf = (order: SalesOrder) => prefillFromOrder(copyOf(order))

/** The lines of an order that sell catalog items, for documents about goods. */
export const goodsOf = ({ items }: SalesOrder) =>
  items.flatMap(line => (line.item_id ? [{ ...line, item: line.itemizable as Item }] : []))
