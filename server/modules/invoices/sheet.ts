/*
 * Defines the columns of the invoice export, each with a function that takes its value from one
 * found invoice. The base currency and the names of countries and states are loaded once
 * beforehand, so the functions need no query for each row.
 */
import { invoiceNumber, invoiceState } from '@contract/invoices'
import { roundMoney } from '@contract/money'
import type { Context } from '../../core/context'
import type { SheetColumn } from '../../core/export'
import type { Found } from '../../core/record'
import { countries, states } from '../central/tables'
import { baseCurrency } from '../common/exchange-rates'
import type { invoiceRecord } from './record'

// The spreadsheet of documents.

/** Amounts are in the company's currency, so that a column can be added up. */
export const invoiceSheet = async (context: Context): Promise<SheetColumn<Found<typeof invoiceRecord>>[]> => {
  const { db } = context
  const base = await baseCurrency(context)
  const countryNames = new Map((await db.select().from(countries)).map(({ code, name }) => [code, name]))
  const stateNames = new Map((await db.select().from(states)).map(({ id, name }) => [id, name]))
  return [
    { key: 'id', value: invoice => invoiceNumber(invoice) },
    { key: 'amount', amount: true, value: ({ total }) => total },
    { key: 'date', day: true, value: ({ invoice_date }) => invoice_date },
    {
      key: 'status',
      // A status on the record comes first; otherwise it is worked out from the invoice. The
      // result is a key of `states` below, which holds the English and Arabic labels.
      value: invoice => invoice.status ?? invoiceState(invoice),
      states: {
        paid: ['Paid', 'مدفوعة'],
        partially_paid: ['Partly Paid', 'مدفوعة جزئيًا'],
        unpaid: ['Unpaid', 'غير مدفوعة'],
      },
    },
    {
      key: 'paid_amount',
      amount: true,
      // Payments are in the document's currency and are converted here: 100 paid at a rate of 50
      // gives 5000. Without a balance the amount is 0.
      value: ({ balance, currency_rate }) => roundMoney((balance?.paid ?? 0) * currency_rate, base),
    },
    { key: 'client', value: ({ to_name }) => to_name },
    { key: 'country', value: ({ invoiceable }) => countryNames.get(invoiceable?.country_code ?? '') },
    { key: 'city', value: ({ invoiceable }) => stateNames.get(invoiceable?.state_id ?? 0) },
    { key: 'area', value: ({ invoiceable }) => invoiceable?.area },
  ]
}
