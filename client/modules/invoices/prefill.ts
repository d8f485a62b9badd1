import type { Invoice } from '@server/modules/invoices/record'
import type { SalesOrder } from '@server/modules/sales/record'
import type { AnyRecord } from '@/core/crud'

/** The values of a new document, and the records for which it is made. */
export interface InvoiceFormPrefill extends AnyRecord {
  /**
   * The call, contract or order for which the document is made. If it has a `sales_order_id`, the values come from that
   * order.
   */
  target?: { id: number; model_name?: string; sales_order_id?: number | null } | null
  invoiceable?: AnyRecord | null
  customerBranch?: AnyRecord | null
  sales_order_id?: number | null
  /** Each with `item`, `name`, `quantity`, `currency_price` and any other field of a line. */
  items?: AnyRecord[]
}

const picked = <Source extends AnyRecord>(source: Source, names: (keyof Source & string)[]) =>
  Object.fromEntries(names.map(name => [name, source[name]]))

/** The amounts of the lines depend on these fields, so they are copied with the lines. */
const termsOf = (document: SalesOrder | Invoice) =>
  picked(document, ['discount_type', 'discount_value', 'tax_type', 'extra_tax'])

/** All fields that the total depends on, so that the invoice has the same total as its order. */
export const fromOrderLines = (order: SalesOrder): InvoiceFormPrefill => ({
  ...termsOf(order),
  ...picked(order, ['currency', 'currency_rate']),
  items: order.items.map(line => ({
    order_line_id: line.id,
    ...picked(line, ['name', 'description', 'quantity', 'currency_price', 'currency_cost']),
    ...picked(line, ['discount_value', 'tax_value', 'tax_included']),
    // A line that sells no catalog item becomes a typed line.
    item: line.item_id ? line.itemizable : null,
    item_id: line.item_id,
  })),
})

export const prefillFromOrder = (order: SalesOrder): InvoiceFormPrefill => ({
  ...fromOrderLines(order),
  ...picked(order, ['payment_type', 'pay_starts_at', 'pay_ends_at']),
  // Nobody has paid a new period of a subscription yet, however its first order was paid.
  ...(order.is_renewal && { payment_type: 'installment' }),
  target: order,
  invoiceable: order.customer,
  sales_order_id: order.id,
})

/** The values for selling the same again, to a customer that the user picks. */
export const prefillFromInvoice = (invoice: Invoice): InvoiceFormPrefill => ({
  ...picked(invoice, ['target_type', 'payment_type', 'pay_starts_at', 'pay_ends_at', 'currency']),
  ...termsOf(invoice),
  ...picked(invoice, ['total_discount_type', 'total_discount_value', 'currency_shipping_cost']),
  items: invoice.items.map(line => ({ ...line, order_line_id: null, sale_line_id: null, service_order_id: undefined })),
})
