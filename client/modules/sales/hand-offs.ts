import type { SalesOrder } from '@server/modules/sales/record'
import { copyOf } from '@/core/helpers/copy'
import { isOfCatalog } from './order-lines'

/** What a new invoice takes from an order. Lines that are no items of the catalog stay behind. */
export const invoicePrefillOf = (given: SalesOrder) => {
  const order = copyOf(given)
  const { discount_type, tax_type, extra_tax, currency, currency_rate, payment_type } = order
  return {
    ...{ target: order, invoiceable: order.customer, sales_order_id: order.id },
    ...{ payment_type, pay_starts_at: order.pay_starts_at, pay_ends_at: order.pay_ends_at },
    ...{ discount_type, discount_value: order.discount_value, tax_type, tax_value: order.tax_value },
    ...{ extra_tax, currency, currency_rate },
    items: order.items.filter(isOfCatalog).map(line => ({
      ...{ item: line.itemizable, item_id: line.itemizable_id, name: line.name, quantity: line.quantity },
      ...{ currency, currency_price: line.currency_price, currency_cost: line.currency_cost },
      ...{ price: line.price, cost: line.cost, amount: line.total_amount },
      ...{ discount_type, discount_value: line.discount_value, discount_amount: line.discount_total },
      ...{ tax_type, tax_value: line.tax_value, tax_included: line.tax_included, tax_amount: line.tax_total },
      currency_discount_amount: line.currency_discount_total,
      currency_tax_amount: line.currency_tax_total,
    })),
  }
}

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
