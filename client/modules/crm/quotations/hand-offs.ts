import { invoiceTotals } from '@contract/invoices'
import { asDocumentLine, asDocumentTerms } from '@contract/quotations'
import { valueCasts } from '@contract/values'
import { copyOf } from '@/core/helpers/copy'
import { randomId } from '@/core/helpers/random'
import type { InvoiceFormPrefill } from '@/modules/invoices/prefill'
import type { CrmCustomerQuotation } from './store'

type Line = CrmCustomerQuotation['items'][number]

/** The value of a line depends on these, so they are passed together with the lines. */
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
  // With the number of decimals that orders and invoices store.
  return { ...entered, name, description, currency_cost, currency_rate, tax_value: valueCasts.number(tax_value, 10) }
}

/** The initial values of an invoice from a quotation. Lines without an item of the catalog are left out. */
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

/** The initial values of a sales order from a quotation, with all its lines. */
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
