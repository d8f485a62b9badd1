import { invoiceTotals } from '@contract/invoices'
import { asDocumentLine, asDocumentTerms } from '@contract/quotations'
import { valueCasts } from '@contract/values'
import { copyOf } from '@/core/helpers/copy'
import { randomId } from '@/core/helpers/random'
import type { InvoiceFormPrefill } from '@/modules/invoices/prefill'
import type { CrmCustomerQuotation } from './store'

type Line = CrmCustomerQuotation['items'][number]

/** What lines are worth depends on these, so they travel with them. */
const termsOf = (quotation: CrmCustomerQuotation, currency_rate: number) => ({
  ...asDocumentTerms(quotation),
  currency_rate,
  discount_value: quotation.discount_value,
  tax_value: quotation.tax_type === 'percentage' ? quotation.tax_value : 0,
})

const entriesOf = (line: Line, quotation: CrmCustomerQuotation) => {
  const { tax_value, ...entered } = asDocumentLine(line, quotation)
  const { name, description, cost: currency_cost } = line
  const { currency_rate } = quotation
  // With as many decimals as orders and invoices keep.
  return { ...entered, name, description, currency_cost, currency_rate, tax_value: valueCasts.number(tax_value, 10) }
}

/** What a new invoice takes from a quotation. Lines that are no items of the catalog stay behind. */
export const invoicePrefillOf = (quotation: CrmCustomerQuotation, rate: number) => {
  const { customer, primary_contact: contact, client_name, client_address, template_id, po } = quotation
  return copyOf({
    ...termsOf(quotation, rate),
    target: quotation,
    invoiceable: customer,
    client_type: customer ? 'customer' : 'anonymous',
    to_name: client_name,
    to_email: contact?.email,
    to_phone: contact?.contact_phone,
    to_address: client_address,
    payment_type: 'cash',
    template_id,
    po,
    items: quotation.items
      .filter(line => line.item_id)
      .map(line => ({ ...entriesOf(line, quotation), item: line.item, item_id: line.item_id })),
  }) satisfies InvoiceFormPrefill
}

/** What a new sales order takes from a quotation: all of its lines. */
export const orderValuesOf = (quotation: CrmCustomerQuotation, rate: number) =>
  copyOf({
    ...termsOf(quotation, rate),
    customer: quotation.customer,
    saleable_type: quotation.model_name,
    saleable_id: quotation.id,
    items: quotation.items.map(line => ({
      ...entriesOf(line, quotation),
      id: randomId(),
      itemizable_type: line.item?.model_name ?? null,
      itemizable_id: line.item_id,
      itemizable: line.item,
      unit_capacity: line.unit_capacity,
      unit_amount: line.unit_amount,
      currency_unit_amount: line.unit_amount,
    })),
  })

export type HandedOver = ReturnType<typeof invoicePrefillOf | typeof orderValuesOf>

export const totalOf = (document: HandedOver) => invoiceTotals(document.items, document).amounts.total
