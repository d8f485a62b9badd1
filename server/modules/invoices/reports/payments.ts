/*
 * Defines two reports over the same source, invoice payments. One lists completed payments on the
 * day they were paid, in the invoice's currency, and joins a short record of the invoice to each.
 * The other starts from the sale and shows its parts, pending ones too, beside the invoice's
 * total.
 */
import { sql } from 'drizzle-orm'
import { one, only, record } from '../../../core/record'
import { report } from '../../../core/report'
import { memberName } from '../../team/member-name'
import { invoicePayments } from '../facts'
import { invoices } from '../tables'
import { amountColumn, forReaders } from './frame'

interface Payment {
  id: number
  completed_at: string
  /** In the invoice's currency. */
  amount: number
  invoice_id: number
}

/**
 * Rows carry `invoice_id` so that this can find their invoice. Only the five named columns are
 * passed on, and `currency` tells how to read `amount`.
 */
const payable = one('invoice_id', () =>
  only(record(invoices), ['id', 'branch_id', 'display_id', 'to_name', 'currency']),
)

export const payments = report(
  'modules/invoices/reports/payments',
  scope => {
    // Pending parts are left out, because money counts here only once it has been paid.
    const paid = invoicePayments(scope, { completed: true })
    return sql<Payment>`
      select ${paid.payment_id} as id, ${paid.date} as completed_at, ${paid.currency_amount} as amount,
        ${paid.invoice_id}
      from ${paid}`
  },
  { ...forReaders, sort: ['completed_at', 'id'], ungrouped: true, filled: true, fields: { payable } },
)

interface Collection extends Record<'id' | 'sales_amount' | 'paid_amount', number> {
  invoice_display_id: string
  member_name: string
  client_name: string | null
  sales_date: string
  payment_type: 'cash' | 'installment'
  status: 'pending' | 'completed'
  payment_date: string
}

export const collectionDetails = report(
  'modules/invoices/reports/collection-details',
  scope => {
    // The period applies to the sale's date, so a sale of 2024 also shows the part that was paid
    // in 2025. Without `completed`, pending parts are listed too.
    const parts = invoicePayments(scope, { bySaleDate: true })
    return sql<Collection>`
      select ${parts.payment_id} as id, coalesce(${memberName(parts.member_id)}, '') as member_name,
        ${parts.party_name} as client_name, ${parts.number} as invoice_display_id, ${parts.invoice_total} as sales_amount,
        ${parts.invoice_date} as sales_date, ${parts.amount} as paid_amount, ${parts.payment_type}, ${parts.status},
        ${parts.date} as payment_date
      from ${parts}`
  },
  {
    ...forReaders,
    sort: ['sales_date', 'invoice_display_id', 'payment_date', 'id'],
    ungrouped: true,
    filled: true,
    sheet: [
      { key: 'member_name', label: 'member' },
      { key: 'client_name', label: 'customer' },
      { key: 'invoice_display_id', label: 'invoice_id' },
      amountColumn('sales_amount', 'total_sales'),
      { key: 'sales_date', label: 'sales_created_at' },
      amountColumn('paid_amount', 'payment_amount'),
      { key: 'payment_type', states: true },
      { key: 'status' },
      { key: 'payment_date', label: 'date' },
    ],
  },
)
