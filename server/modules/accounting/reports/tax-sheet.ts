/*
 * Turns invoices into the rows and columns of a spreadsheet. The prices and the taxes form one
 * column group each, built by the same helper: exempt, one column for each rate that `taxRatesOf`
 * finds in the records, and the total.
 */
import { taxedAt, taxRatesOf, taxRowsOf, type InvoiceTax } from '@contract/tax-details'
import type { LocalText } from '../../../core/columns'
import type { SheetColumn } from '../../../core/export'

export type { InvoiceTax }

type Listed = InvoiceTax & { customer_name?: string | null; supplier_name?: string | null }

/** Invoices with their amounts and with taxes by rate. */
export const taxSheet = (records: Listed[], trade: 'sales' | 'purchases') => {
  const rows = taxRowsOf(records)
  type Column = SheetColumn<(typeof rows)[number]>
  const columnsOf = (group: string, figure: 'total_price' | 'total_tax') => {
    const at = (key: string, rate?: number, label?: LocalText): Column => ({
      key,
      label,
      group,
      amount: true,
      // Without a rate, as for the `total` column, `taxedAt` is asked for no particular one.
      value: ({ taxes }) => taxedAt(taxes, figure, rate),
    })
    // These columns share the key `rate`, so their labels tell them apart.
    const rates = taxRatesOf(records).map(rate => at('rate', rate, { en: `${rate}%`, ar: `${rate}%` }))
    return [at('exempt', 0), ...rates, at('total')]
  }
  const columns: Column[] = [
    { key: trade === 'sales' ? 'customer_name' : 'supplier_name' },
    { key: 'tax_card_number' },
    { key: 'invoice_display_id', label: 'invoice_number' },
    { key: 'date', day: true, value: ({ invoice_date }) => invoice_date },
    ...columnsOf(trade, 'total_price'),
    ...columnsOf('tax', 'total_tax'),
    { key: 'invoice_total', amount: true },
  ]
  return { columns, rows }
}
