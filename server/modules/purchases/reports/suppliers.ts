/*
 * Builds four supplier reports, each from one SQL query limited by the scope of the request.
 * Balances and transactions read the journal lines booked on supplier accounts, through one shared
 * join and one shared set of conditions. The two statistics read the invoices and returns
 * themselves. The lists of figures serve both as row types and as sort keys, so their entries must
 * match the column aliases in the SQL.
 */
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { numberOf } from '../../../core/branch-numbers'
import type { Context } from '../../../core/context'
import { report, type ReportScope } from '../../../core/report'
import { journalNotes } from '../../books'
import { accounts, journalLines, journals } from '../../books/tables'
import { payments } from '../../payments/tables'
import { suppliers } from '../../suppliers/tables'
import { invoiceKind, returnKind, type Kind } from '../kinds'
import { purchaseInvoices as invoices, purchaseReturns as returns } from '../tables'
import { counted, countedLines, forPurchasers } from './facts'

/**
 * The target's type is checked together with its id, since the same id can occur under another
 * type. The joins are inner, so lines on other accounts drop out.
 */
const ofSupplierAccounts = sql`${journalLines}
  join ${accounts} on accounts.id = journal_lines.account_id and targetable_type = ${modelClass.supplier}
  join ${suppliers} on suppliers.id = targetable_id`

const bookedIn = (scope: ReportScope) => sql`${scope.branch(journalLines.branch_id)}
  and ${scope.during(journalLines.date)} and ${scope.containing([suppliers.name], 'supplier_name')}`

interface Sides {
  total_credit: number
  total_debit: number
  total_amount: number
}

/**
 * The balance is credit minus debit: 1,000 credited and 400 debited gives 600. The coalesce is
 * needed for the ungrouped totals, where a sum over no lines would be null.
 */
const sides = sql`coalesce(sum(currency_credit), 0) as total_credit, coalesce(sum(currency_debit), 0) as total_debit,
  coalesce(sum(currency_credit - currency_debit), 0) as total_amount`

export const supplierBalance = report(
  'modules/pms/reports/supplier-balance',
  scope => sql<Sides & { targetable_id: number; name: string }>`
    select targetable_id, suppliers.name, ${sides} from ${ofSupplierAccounts} where ${bookedIn(scope)} group by 1, 2`,
  {
    ...forPurchasers,
    rows: 'records',
    sort: ['total_amount', 'targetable_id'],
    // Uses the same join and conditions as the rows but no grouping. If the two drifted apart, the
    // totals would no longer be the sum of the suppliers.
    extra: async scope => ({
      totals: await scope.row(sql<Sides>`select ${sides} from ${ofSupplierAccounts} where ${bookedIn(scope)}`),
    }),
    sheet: [
      { key: 'targetable_id', label: 'id' },
      { key: 'name', label: 'supplier' },
      { key: 'total_credit', label: 'credit', amount: true },
      { key: 'total_debit', label: 'debit', amount: true },
      { key: 'total_amount', label: 'balance', amount: true },
    ],
  },
)

const itemFigures = [
  'total_invoices_amount',
  'total_invoices_qty',
  'total_bounce_invoices_qty',
  'total_bounce_invoices_amount',
] as const

/**
 * Stacks invoiced lines, marked 1 in bought, on returned lines, marked 0, so that one grouping
 * fills both pairs of sums. With 10 invoiced and 2 returned, the first quantity is 1 * 10 + 0 * 2
 * = 10 and the second 0 * 10 + 1 * 2 = 2. A plain union would merge identical lines. Both halves
 * must give the same columns in the same order.
 */
export const supplierItemStats = report(
  'modules/pms/reports/supplier-item-stats',
  scope => sql<
    Record<(typeof itemFigures)[number] | 'supplier_id', number> & Record<'supplier_name' | 'item_name', string>
  >`
    select supplier_id, supplier_name, item_name,
      sum(bought * quantity) as total_invoices_qty, sum(bought * amount) as total_invoices_amount,
      sum((1 - bought) * quantity) as total_bounce_invoices_qty, sum((1 - bought) * amount) as total_bounce_invoices_amount
    from (
      select *, 1 as bought from ${countedLines(scope, invoiceKind)} invoiced
      union all select *, 0 from ${countedLines(scope, returnKind)} returned
    ) lines group by 1, 2, 3`,
  { ...forPurchasers, rows: 'records', sort: [...itemFigures, 'item_name', 'supplier_id'] },
)

/**
 * Sums the lines in a subquery for each document. Joining them would repeat the document: an
 * invoice of 300 with three lines would count as three invoices and 900.
 */
const bySupplier = (scope: ReportScope, kind: Kind) => {
  const { table, lineTable: line } = kind
  return sql`(
    select supplier_id, count(*) as count, sum(currency_total) as total,
      sum((select sum(quantity) from ${line} where ${line.invoice_id} = ${table.id})) as quantity
    from ${table} where ${counted(scope, kind)} group by 1)`
}

const supplierFigures = [
  'pms_invoices_count',
  'pms_invoices_sum_total',
  'pms_invoices_items_sum_quantity',
  'pms_bounce_invoices_count',
  'pms_bounce_invoices_sum_total',
  'pms_bounce_invoices_items_sum_quantity',
] as const

/**
 * The full join keeps suppliers with just invoices or just returns, and coalesce turns the missing
 * side into zeros. Suppliers with neither do not appear.
 */
export const supplierStats = report(
  'modules/pms/reports/supplier-stats',
  scope => sql<Record<(typeof supplierFigures)[number] | 'id', number> & { name: string }>`
    select suppliers.id, name,
      coalesce(bought.count, 0) as pms_invoices_count, coalesce(bought.total, 0) as pms_invoices_sum_total,
      coalesce(bought.quantity, 0) as pms_invoices_items_sum_quantity,
      coalesce(returned.count, 0) as pms_bounce_invoices_count, coalesce(returned.total, 0) as pms_bounce_invoices_sum_total,
      coalesce(returned.quantity, 0) as pms_bounce_invoices_items_sum_quantity
    from ${bySupplier(scope, invoiceKind)} bought full join ${bySupplier(scope, returnKind)} returned using (supplier_id)
      join ${suppliers} on suppliers.id = supplier_id
    where ${scope.containing([suppliers.name], 'supplier_name')}`,
  { ...forPurchasers, rows: 'records', sort: [...supplierFigures, 'id'] },
)

type Titled = Parameters<typeof journalNotes>[1]

interface Movement {
  id: number
  date: string
  day: string
  journal_id: number
  account: { name: string }
  journal: Titled & {
    created_at: string
    source_type: string | null
    source_id: number | null
    source: { payable_id: number | null }
  }
  /** The number of the booked invoice or return, or of the invoice that was paid. */
  document_number: string | null
  /** In the company's currency. */
  credit: number
  debit: number
  line_notes: string | null
}

/**
 * A journal's source is a type and an id, so each left join checks the type as well. Payments must
 * be joined before invoices, whose case reads payable_id: a journal from payment 7, made for
 * invoice 12, finds invoice 12. Lines from other sources stay, without a document number.
 */
export const supplierTransactions = report(
  'modules/pms/reports/supplier-transactions',
  scope => sql<Movement>`
    select journal_lines.id, journal_lines.date, ${scope.period('day', journalLines.date)} as day, journal_id, journal_lines.notes as line_notes,
      coalesce(${numberOf(invoices)}, ${numberOf(returns)}) as document_number,
      currency_credit as credit, currency_debit as debit, jsonb_build_object('name', suppliers.name) as account,
      jsonb_build_object(
        'created_at', journals.created_at, 'source_type', source_type, 'source_id', source_id,
        'source', jsonb_build_object('payable_id', payable_id), 'kind', kind, 'title', title, 'notes', journals.notes
      ) as journal
    from ${ofSupplierAccounts} join ${journals} on journals.id = journal_id
      left join ${payments} on source_type = ${modelClass.gfPayment} and payments.id = source_id
      left join ${invoices} on pms_invoices.id = case
        when source_type = ${modelClass.pmsInvoice} then source_id
        when payable_type = ${modelClass.pmsInvoice} then payable_id end
      left join ${returns} on source_type = ${modelClass.pmsBounceInvoice} and pms_bounce_invoices.id = source_id
    where ${bookedIn(scope)}`,
  {
    ...forPurchasers,
    sort: ['date', 'id'],
    shownAs: { date: 'day' },
    ofDays: true,
    fields: {
      // The line's own note wins, even an empty one, as ?? replaces null but not an empty text.
      notes: ({ locale }: Context, rows: Movement[]) =>
        rows.map(({ line_notes, journal }) => line_notes ?? journalNotes(locale, journal)),
    },
  },
)
