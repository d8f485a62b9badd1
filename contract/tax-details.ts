import { groupsOf } from './groups'
import { exactSum, sumOf } from './values'

/** The amounts of an invoice for one tax rate. */
export interface InvoiceTax {
  invoice_id: number
  /** The number as people know it: for an invoice, together with its branch. */
  invoice_display_id: number | string
  invoice_date: string
  tax_card_number: string | null
  /** In percent. 0 means exempt from tax. */
  tax_value: number
  total_price: number
  total_tax: number
}

/** All rates above 0, in the order of their first use. */
export const taxRatesOf = (records: InvoiceTax[]) =>
  [...new Set(records.map(({ tax_value }) => tax_value))].filter(rate => rate > 0)

/** One row for each invoice, with the oldest first. */
export const taxRowsOf = <Tax extends InvoiceTax>(records: Tax[]) =>
  [...groupsOf(records, tax => tax.invoice_id).values()]
    .map(taxes => ({
      ...taxes[0],
      taxes,
      invoice_total: exactSum([sumOf(taxes, 'total_price'), sumOf(taxes, 'total_tax')]),
    }))
    .sort((a, b) => a.invoice_id - b.invoice_id)

/** An invoice's amount or tax for one rate, or for all rates together. */
export const taxedAt = (taxes: InvoiceTax[], figure: 'total_price' | 'total_tax', rate?: number) =>
  sumOf(
    taxes.filter(tax => rate === undefined || tax.tax_value === rate),
    figure,
  )
