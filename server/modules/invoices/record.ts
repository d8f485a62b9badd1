import type { LeftOfSale } from '@contract/invoice-returns'
import { modelClass } from '@contract/models'
import { exactSum } from '@contract/values'
import { and, asc, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { idsOf, many, one, only, outside, record, type Field, type RecordFrom } from '../../core/record'
import { branchRecord, shortCustomer } from '../customers'
import { attachedFiles } from '../files/record'
import { shortItem } from '../items'
import { installmentRecord } from '../payments'
import { movedForEach, withProcessed } from '../stock'
import { shortMember } from '../team/members'
import { invoicesFor } from './access'
import { movedBy } from './documents'
import { invoiceLines } from './lines'
import { givenBackOn } from './refunds'
import { due, isSale, overdue, paid, paymentStatus, returned } from './sums'
import { invoices, type InvoiceRow } from './tables'

// How the API shows a document.

/**
 * The state of a published sales invoice, in its own currency: what is paid and what is due. Other documents have none.
 */
export interface Balance {
  status: 'paid' | 'partially_paid' | 'unpaid'
  paid: number
  returned: number
  /** Money that was handed out again, after goods came back. */
  given_back: number
  due: number
  overdue: number
}

const balance: Field<Balance | null> = async (context, rows: InvoiceRow[]) => {
  const found = await context.db
    .select({
      id: invoices.id,
      balance: { status: sql<Balance['status']>`${paymentStatus}`, paid, returned, due, overdue: overdue(context) },
    })
    .from(invoices)
    .where(and(among(invoices.id, idsOf(rows)), isSale))
  const byId = new Map(found.map(({ id, balance }) => [id, { ...balance, given_back: 0 }]))
  const overpaid = rows.filter(({ id }) => (byId.get(id)?.due ?? 0) < 0)
  for (const [id, given_back] of await givenBackOn(context, overpaid)) {
    const own = byId.get(id)
    if (own) Object.assign(own, { given_back, due: exactSum([own.due, given_back]) })
  }
  return rows.map(({ id }) => byId.get(id) ?? null)
}

const storedItems = invoiceLines.field({ item: one('item_id', () => shortItem) })

/** Adds to each line how much of it was delivered or returned. The parts of a repair left with that. */
const items = async (context: Context, rows: InvoiceRow[]) => {
  const [lines, moved] = [await storedItems(context, rows), await movedForEach(context, rows.map(movedBy))]
  return lines.map((own, index) => {
    const fromStock = own.filter(line => !line.service_order_id)
    const sold = new Map(withProcessed(fromStock, moved[index]).map(line => [line.id, line]))
    return own.map(line => sold.get(line.id) ?? { ...line, processed_quantity: line.quantity })
  })
}

type Balanced = InvoiceRow & { balance: Balance | null }
type Planned = { scheduled_payments: { revenue_id: number | null }[] }

/** A document inside other records, with the fields to name it and to open it. */
const shortInvoice = only(record(invoices), [
  'id',
  'model_name',
  'type',
  'branch_id',
  'display_id',
  'invoice_date',
  'is_draft',
  'is_canceled',
  'to_name',
  'currency',
  'currency_total',
  'total',
])

export const invoiceRecord = record(invoices, {
  member: one('member_id', () => shortMember),
  is_of_others: outside(invoices, context => invoicesFor(context, invoices.member_id)),
  invoiceable: one('customer_id', () => shortCustomer),
  invoiceable_id: (_: Context, rows: InvoiceRow[]) => rows.map(row => row.customer_id),
  invoiceable_type: (_: Context, rows: InvoiceRow[]) => rows.map(row => (row.customer_id ? modelClass.customer : null)),
  customer_branch: one('customer_branch_id', () => branchRecord),
  reference: one('reference_id', () => shortInvoice),
  items,
  files: attachedFiles(invoices),
  scheduled_payments: many(
    () => installmentRecord,
    'invoice_id',
    ({ pay_at, id }) => [asc(pay_at), asc(id)],
  ),
  gf_collected_revenues_count: (_context, _rows, records: Planned[]) =>
    records.map(({ scheduled_payments }) => new Set(scheduled_payments.flatMap(row => row.revenue_id ?? [])).size),
  balance,
  status: (_context, _rows, records: Balanced[]) => records.map(({ balance }) => balance?.status ?? null),
  paid_amount: (_context, _rows, records: Balanced[]) =>
    records.map(({ balance, down_payment }) => balance?.paid ?? down_payment),
})

/**
 * A single document also has the ids of the documents before and after it in its series, and what can still be
 * returned.
 */
export type Invoice = RecordFrom<typeof invoiceRecord> & {
  next?: number | null
  previous?: number | null
  left?: LeftOfSale
}
export type InvoiceItem = Invoice['items'][number]
