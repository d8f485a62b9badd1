import { groupsOf } from './groups'
import { exactSum, sumOf } from './values'

/** What one invoice holds at one rate of tax. */
export interface InvoiceTax {
  invoice_id: number
  /** As people know it: an invoice's with its branch. */
  invoice_display_id: number | string
  invoice_date: string
  tax_card_number: string | null
  /** In percent; 0 is exempt. */
  tax_value: number
  total_price: number
  total_tax: number
}

/** The rates above 0, in the order in which they first appear. */
export const taxRatesOf = (records: InvoiceTax[]) =>
  [...new Set(records.map(({ tax_value }) => tax_value))].filter(rate => rate > 0)

/** One row for each invoice, the oldest first. */
export const taxRowsOf = <Tax extends InvoiceTax>(records: Tax[]) =>
  [...groupsOf(records, tax => tax.invoice_id).values()]
    .map(taxes => ({
      ...taxes[0],
      taxes,
      invoice_total: exactSum([sumOf(taxes, 'total_price'), sumOf(taxes, 'total_tax')]),
    }))
    .sort((a, b) => a.invoice_id - b.invoice_id)

/** An invoice's amount or tax at one rate, or at all of them. */
export const taxedAt = (taxes: InvoiceTax[], figure: 'total_price' | 'total_tax', rate?: number) =>
  sumOf(
    taxes.filter(tax => rate === undefined || tax.tax_value === rate),
    figure,
  )
