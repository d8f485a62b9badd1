import { modelClass } from '@contract/models'
import { and, asc, eq, ne, or, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { idsOf, many, one, only, record, type Field, type RecordFrom } from '../../core/record'
import { branchRecord, shortCustomer } from '../customers/record'
import { attachedFiles } from '../files/record'
import { shortItem } from '../items/record'
import { installmentRecord } from '../payments'
import { processedQuantities } from '../stock'
import { stockLines, stockTransactions as notes } from '../stock/tables'
import { shortMember } from '../team/members'
import { invoiceLines } from './lines'
import { due, isSale, overdue, paid, paymentStatus, returned } from './sums'
import { invoices, type InvoiceRow } from './tables'

/** Where a published sales invoice stands with its customer, in its own currency. Other documents owe nothing. */
export interface Balance {
  status: 'paid' | 'partially_paid' | 'unpaid'
  paid: number
  returned: number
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
  const byId = new Map(found.map(({ id, balance }) => [id, balance]))
  return rows.map(({ id }) => byId.get(id) ?? null)
}

const storedItems = invoiceLines.field({ item: one('item_id', () => shortItem) })

/** Each line tells how much of it the notes of the document, or of its order, have moved. */
const items = async (context: Context, rows: InvoiceRow[]) => {
  const orders = rows.flatMap(({ sales_order_id }) => sales_order_id ?? [])
  const own = and(eq(notes.reference_type, modelClass.invoice), among(notes.reference_id, idsOf(rows)))
  const moved = await context.db
    .select({
      ...{ type: notes.reference_type, document: notes.reference_id, order: notes.sales_order_id },
      ...{ item: stockLines.item_id, quantity: stockLines.quantity },
    })
    .from(notes)
    .innerJoin(stockLines, eq(stockLines.transaction_id, notes.id))
    .where(and(ne(notes.state, 'canceled'), or(own, among(notes.sales_order_id, orders))))
  const lines = await storedItems(context, rows)
  return rows.map(({ id, sales_order_id }, index) => {
    const byItem = new Map<number, number>()
    for (const { type, document, order, item, quantity } of moved)
      if ((type === modelClass.invoice && document === id) || (order !== null && order === sales_order_id))
        byItem.set(item, (byItem.get(item) ?? 0) + quantity)
    const processed = processedQuantities(lines[index], byItem)
    return lines[index].map((line, at) => ({ ...line, processed_quantity: processed[at] }))
  })
}

type Balanced = InvoiceRow & { balance: Balance | null }
type Planned = { scheduled_payments: { revenue_id: number | null }[] }

/** A document as other records carry it: enough to name it and to open it. */
export const shortInvoice = only(record(invoices), [
  ...(['id', 'model_name', 'type', 'branch_id', 'display_id', 'invoice_date', 'is_draft', 'is_canceled'] as const),
  ...(['to_name', 'currency', 'currency_total', 'total'] as const),
])

export const invoiceRecord = record(invoices, {
  member: one('member_id', () => shortMember),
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

/** A single document also names its neighbours in its series. */
export type Invoice = RecordFrom<typeof invoiceRecord> & { next?: number | null; previous?: number | null }
export type InvoiceItem = Invoice['items'][number]
