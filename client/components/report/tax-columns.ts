/*
 * Builds the columns of a tax table: party and invoice, amounts by rate, taxes by rate, and the
 * invoice total. The rates are read from `records`, so these should be the records behind the
 * shown rows, or a rate could lack its column.
 */
import { taxedAt, taxRatesOf, type InvoiceTax, type taxRowsOf } from '@contract/tax-details'
import dayjs from 'dayjs'
import type { Column, Columns } from '@/components/list/columns'
import { t } from '@/core/i18n'

type TaxRow = ReturnType<typeof taxRowsOf<InvoiceTax>>[number]

/** The message keys of headings that differ between sales and purchases. */
type Titles = Record<'party' | 'number' | 'date' | 'amounts', string>

/**
 * The columns for the result of `taxRowsOf`: amounts and taxes by rate. `party` is the field with the customer or
 * supplier.
 */
export const taxColumns = <Tax extends InvoiceTax>(
  records: Tax[],
  party: keyof Tax & string,
  titles: Titles,
): Columns<TaxRow> => {
  const columnsOf = (group: string, figure: 'total_price' | 'total_tax', unit = '') => {
    // Without a rate the column holds the total, so the exempt rate 0 must stay distinct from
    // undefined. The figure in the key keeps amounts and taxes apart.
    const at = (title: string, rate?: number): Column<TaxRow> => ({
      key: `_${figure}_${rate}`,
      title,
      group,
      kind: 'amount',
      value: ({ taxes }) => taxedAt(taxes, figure, rate),
    })
    return [at('shared.exempt', 0), ...taxRatesOf(records).map(rate => at(`${rate}${unit}`, rate)), at('shared.total')]
  }
  return [
    {
      key: '_party',
      title: titles.party,
      strong: true,
      text: ({ item }) => String((item.taxes[0] as Tax)[party] ?? t('shared.no_customer')),
      // The isolate marks separate the number from the direction of the surrounding text. An empty
      // number also becomes dashes.
      note: ({ item }) => `${t('shared.tax_card_number')}: \u2068${item.tax_card_number || '--'}\u2069`,
    },
    { key: 'invoice_display_id', title: titles.number },
    {
      key: 'invoice_date',
      title: titles.date,
      kind: 'date',
      text: ({ value }) => `\u2066${dayjs(value).format('YYYY-MM-DD')}\u2069`,
    },
    ...columnsOf(titles.amounts, 'total_price'),
    ...columnsOf('shared.tax', 'total_tax', '%'),
    { key: 'invoice_total', title: 'shared.invoice_total', kind: 'amount', strong: true },
  ]
}
