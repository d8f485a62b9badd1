import { modelClass } from '@contract/models'
import { exactSum, sumOf } from '@contract/values'
import { sql } from 'drizzle-orm'
import { expect } from 'vitest'
import { asOwner } from '../core/callers'
import invoicesProof from '../modules/invoices/proof'
import salesProof from '../modules/sales/proof'
import type { Caller } from './company'
import { trialBalance } from './books'
import { rowsOf, type Sold } from './proof'
import { proofs } from './proofs'

const everything = 'branch_id=all&per_page=500&date_range[]=2000-01-01&date_range[]=2100-01-01'
/** Compares to a thousandth of a cent, because adding in another order can change the digits after that. */
const agree = (figures: number[]) => Math.max(...figures) - Math.min(...figures) < 0.00001

/**
 * What each customer owes according to his account, without what the reports of invoices leave out: opening balances,
 * entries by hand, payments on orders that have no invoice, and the documents of other apps, which are all in the
 * company's currency.
 */
const owedForInvoices = (here: Parameters<typeof asOwner>[0]) => {
  const others = proofs.flatMap(({ owed }) =>
    owed && ![invoicesProof, salesProof].some(own => own.owed === owed) ? [owed] : [],
  )
  return asOwner(here, context =>
    rowsOf<{ id: number; owed: number }>(
      context,
      sql`select targetable_id as id, sum(amount) as owed from (
          select targetable_id, currency_debit - currency_credit as amount from journal_lines
          join accounts on accounts.id = account_id and targetable_type = ${modelClass.customer}
          join journals on journals.id = journal_id where kind <> 'opening_balance'
          union all select customer_id, part.amount * sales_orders.currency_rate from scheduled_payments part
          join sales_orders on sales_orders.id = order_id where part.status = 'completed' and part.invoice_id is null
          union all select customer_id, -amount from (${sql.join(others, sql` union all `)}) documents
        ) parts group by 1`,
    ),
  )
}

/**
 * Checks that the sales reports, the dashboards and the books show the same figures, whatever has been sold and paid.
 */
export const agreeingSales = async (here: { owner: Caller } & Parameters<typeof trialBalance>[0]) => {
  const read = async (path: string) => (await here.owner.get(`modules/${path}?${everything}`)).body
  const invoices = (report: string) => read(`invoices/reports/${report}`)
  const [board, clients, due] = [await invoices('dashboard'), await invoices('clients'), await invoices('payments-due')]
  const [net, sold, sellers] = [
    await invoices('item-netsales'),
    await invoices('item-sales'),
    await invoices('member-statistics'),
  ]
  const [overview, tax, balances] = [
    await read('ga/reports/overview'),
    await read('ga/reports/tax-details'),
    await trialBalance(here),
  ]
  const documents = (await invoices('documents')).data
  const ofType = (isSale: boolean, figure: string) =>
    sumOf(
      documents.filter(({ type }: any) => type !== 'quotations' && (type === 'invoices') === isSale),
      figure,
    )
  const taxed = tax.data.salesRecords
  const others = await Promise.all(proofs.map(proof => proof.sold?.(here.owner)))
  /** Adds the sales that are not on invoices. */
  const all = (figure: keyof Sold, invoiced: number) => exactSum([invoiced, ...others.map(own => own?.[figure] ?? 0)])

  const figures: Record<string, number[]> = {
    sales: [board.totalSales, due.totals.total_sales, sellers.totals.sales_amount, ofType(true, 'total')],
    allSales: [all('sales', board.totalSales), overview.sales],
    returns: [board.totalBounces, due.totalBounces, ofType(false, 'total')],
    allReturns: [all('returns', board.totalBounces), overview.bouncesTotal],
    paid: [board.totalPaymentsAmount, due.totals.total_collection],
    allPaid: [all('paid', board.totalPaymentsAmount), overview.salesPaymentAmount],
    due: [
      board.totalDue,
      due.totals.total_due,
      exactSum([
        board.totalSales,
        -board.totalBounces,
        -board.totalPaymentsAmount,
        -board.totalOnAccount,
        board.totalCredit,
      ]),
    ],
    allDue: [all('due', board.totalDue), overview.salesDue],
    allOverdue: [all('overdue', board.totalOverDue), overview.salesOverDue],
    taxed: [sumOf(taxed, 'total_price'), all('net', exactSum([ofType(true, 'subtotal'), -ofType(false, 'subtotal')]))],
    net: [
      all('net', exactSum([sumOf(net.data, 'total_sales'), -sumOf(net.data, 'total_return')])),
      all('net', exactSum([sumOf(sold.data, 'sales_amount'), -sumOf(sold.data, 'return_amount')])),
    ],
    tax: [
      sumOf(taxed, 'total_tax'),
      -(balances.vatOut ?? 0),
      all('tax', exactSum([ofType(true, 'taxes'), -ofType(false, 'taxes')])),
    ],
    subtotals: [
      all('subtotals', exactSum([ofType(true, 'subtotal'), -ofType(false, 'subtotal')])),
      -exactSum([balances.sales, balances.returns]),
    ],
  }
  expect(clients.data.length).toBeGreaterThan(0)
  expect(board.totalOverDue).toBeLessThanOrEqual(board.totalDue + 0.00001)
  const debits = new Map<number, number>(clients.data.map(({ id, debit }: any) => [id, debit]))
  // The books round each payment in another currency separately, so small differences are allowed.
  const isOther = ({ id, owed }: { id: number; owed: number }) => Math.abs(owed - (debits.get(id) ?? 0)) >= 0.05
  expect((await owedForInvoices(here)).filter(isOther)).toEqual([])

  const crm = await read('crm/reports/client-sales')
  const ofMembers = (await read('crm/reports/member-statistics')).reports.data
  figures.ordered = [crm.totalSales.total_sales, sumOf(ofMembers, 'sales')]
  figures.collected = [crm.totalCollection.total_collection, sumOf(ofMembers, 'collection')]
  expect(Object.fromEntries(Object.entries(figures).filter(([, stated]) => !agree(stated)))).toEqual({})
}
