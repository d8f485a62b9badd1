import { taxedAt, taxRatesOf, taxRowsOf, type InvoiceTax } from '@contract/tax-details'
import type { SheetColumn } from '../../../core/export'

export type { InvoiceTax }

/** Invoices with their amounts and with taxes by rate. `party` is the field with the customer or supplier. */
export const taxSheet = <Tax extends InvoiceTax>(
  records: Tax[],
  party: keyof Tax & string,
  trade: 'sales' | 'purchases',
) => {
  const columnsOf = (group: string, figure: 'total_price' | 'total_tax') => {
    const at = (key: string, rate?: number, label?: SheetColumn['label']): SheetColumn => ({
      key,
      label,
      group,
      amount: true,
      value: ({ taxes }) => taxedAt(taxes, figure, rate),
    })
    const rates = taxRatesOf(records).map(rate => at('rate', rate, { en: `${rate}%`, ar: `${rate}%` }))
    return [at('exempt', 0), ...rates, at('total')]
  }
  const columns: SheetColumn[] = [
    { key: party },
    { key: 'tax_card_number' },
    { key: 'invoice_display_id', label: 'invoice_number' },
    { key: 'date', day: true, value: ({ invoice_date }) => invoice_date },
    ...columnsOf(trade, 'total_price'),
    ...columnsOf('tax', 'total_tax'),
    { key: 'invoice_total', amount: true },
  ]
  return { columns, rows: taxRowsOf(records) }
}
