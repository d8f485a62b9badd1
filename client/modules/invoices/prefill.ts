import type { SalesOrder } from '@server/modules/sales/record'
import type { AnyRecord } from '@/core/crud'
import type { Invoice } from './store'

/** Any field of a new document, and the records that it is made from. */
export interface InvoiceFormPrefill extends AnyRecord {
  /** The call, contract or order. One that has a `sales_order_id` fills the document from that order. */
  target?: { id: number; model_name?: string; sales_order_id?: number | null } | null
  /** The customer. */
  invoiceable?: AnyRecord | null
  customerBranch?: AnyRecord | null
  sales_order_id?: number | null
  /** With `item`, `name`, `quantity`, `currency_price`, and whatever else is entered of a line. */
  items?: AnyRecord[]
}

const picked = <Source extends AnyRecord>(source: Source, names: (keyof Source & string)[]) =>
  Object.fromEntries(names.map(name => [name, source[name]]))

/** What lines are worth depends on these, so they travel with them. */
const termsOf = (document: SalesOrder | Invoice) =>
  picked(document, ['discount_type', 'discount_value', 'tax_type', 'extra_tax'])

/** All that makes an invoice as much as its order. */
export const fromOrderLines = (order: SalesOrder): InvoiceFormPrefill => ({
  ...termsOf(order),
  ...picked(order, ['currency', 'currency_rate']),
  items: order.items.map(line => ({
    ...picked(line, ['name', 'description', 'quantity', 'currency_price', 'currency_cost']),
    ...picked(line, ['discount_value', 'tax_value', 'tax_included']),
    // What is no item goes on as a typed line.
    item: line.item_id ? line.itemizable : null,
    item_id: line.item_id,
  })),
})

export const prefillFromOrder = (order: SalesOrder): InvoiceFormPrefill => ({
  ...fromOrderLines(order),
  ...picked(order, ['payment_type', 'pay_starts_at', 'pay_ends_at']),
  target: order,
  invoiceable: order.customer,
  sales_order_id: order.id,
})

/** The same sale again, to whomever is picked. */
export const prefillFromInvoice = (invoice: Invoice): InvoiceFormPrefill => ({
  ...picked(invoice, ['target_type', 'payment_type', 'pay_starts_at', 'pay_ends_at', 'currency']),
  ...termsOf(invoice),
  ...picked(invoice, ['total_discount_type', 'total_discount_value', 'currency_shipping_cost']),
  items: invoice.items.map(({ id: _, ...line }) => line),
})
