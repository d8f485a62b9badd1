import type { SalesOrder } from '@server/modules/sales/record'
import { copyOf } from '@/core/helpers/copy'
import { prefillFromOrder } from '@/modules/invoices/prefill'

/** What a new invoice takes from an order. Lines that are no items of the catalog stay behind. */
export const invoicePrefillOf = (order: SalesOrder) =>
  prefillFromOrder(copyOf({ ...order, items: order.items.filter(line => line.item_id) }))

/** What a new delivery note takes from an order: its linked lines. */
export const deliveryPrefillOf = (given: SalesOrder) => {
  const { id, customer, items } = copyOf(given)
  return {
    sales_order_id: id,
    customer,
    items: items.flatMap(({ itemizable: item, quantity }) =>
      item && !item.is_service ? { item, quantity, custom_price: 1, custom_cost: 1 } : [],
    ),
  }
}
