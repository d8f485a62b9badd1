import type { SalesOrder } from '@server/modules/sales/record'
import dayjs from 'dayjs'
import { copyOf } from '@/core/helpers/copy'
import { randomId } from '@/core/helpers/random'
import type { Item } from '@/core/stores/shared-resources'
import { prefillFromOrder } from '@/modules/invoices/prefill'

/** A new invoice takes all lines of the order. Otherwise the payments of a paid order could exceed its invoice. */
export const invoicePrefillOf = (order: SalesOrder) => prefillFromOrder(copyOf(order))

/**
 * The values for selling the same again, to a customer that the user picks: the lines, the terms on which their worth depends,
 * and the way of paying, as many days later.
 */
export const againOf = (order: SalesOrder) => {
  const { discount_type, discount_value, tax_type, tax_value, extra_tax, payment_type } = order
  const days = dayjs().startOf('day').diff(dayjs(order.created_at).startOf('day'), 'day')
  const later = (date: string | null) => date && dayjs(date).add(days, 'day').toISOString()
  return {
    discount_type,
    discount_value,
    tax_type,
    tax_value,
    extra_tax,
    payment_type,
    pay_starts_at: later(order.pay_starts_at),
    pay_ends_at: later(order.pay_ends_at),
    items: order.items.map(line => ({ ...line, id: randomId() })),
  }
}

/** The lines of an order that sell catalog items, for documents about goods. */
export const goodsOf = ({ items }: SalesOrder) =>
  items.flatMap(line => (line.item_id ? [{ ...line, item: line.itemizable as Item }] : []))
