import { modelClass } from '@contract/models'
import { exactSum, sumOf } from '@contract/values'
import { sql } from 'drizzle-orm'
import { expect } from 'vitest'
import { asOwner } from '../core/callers'
import { baseCurrency } from '../modules/common/exchange-rates'
import invoicesProof from '../modules/invoices/proof'
import type { Caller } from './company'
import { trialBalance } from './books'
import { rowsOf, type Sold } from './proof'
import { proofs } from './proofs'

const everything = 'branch_id=all&per_page=500&date_range[]=2000-01-01&date_range[]=2100-01-01'
/** To a thousandth of a cent: what is added in another order may differ further behind. */
const agree = (figures: number[]) => Math.max(...figures) - Math.min(...figures) < 0.00001

/**
 * What the account of each customer holds beside his invoices and his money, which the reports of invoices leave out: opening
 * balances, bookings by hand, and the documents of other apps. Those who have traded in other currencies are left out.
 */
const besideInvoices = (here: Parameters<typeof asOwner>[0]) => {
  const others = proofs.flatMap(proof => (proof.owed && proof !== invoicesProof ? [proof.owed] : []))
  return asOwner(here, async context => {
    const base = await baseCurrency(context)
    return rowsOf<{ id: number; balance: number; beside: number }>(
      context,
      sql`with lines as (
          select targetable_id as id, currency_code, kind, currency_debit - currency_credit as amount from journal_lines
          join accounts on accounts.id = account_id and targetable_type = ${modelClass.customer}
          join journals on journals.id = journal_id)
        select id, sum(amount) as balance, coalesce(sum(amount) filter (where kind is null or kind = 'opening_balance'), 0) + coalesce((
          select sum(owed.amount) from (${sql.join(others, sql` union all `)}) owed where customer_id = lines.id), 0) as beside
        from lines group by id having bool_and(currency_code = ${base})`,
    )
  })
}

/** The reports of sales, the dashboards and the books state one figure for one thing, whatever has been sold and paid. */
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
  /** With the sales that no invoice holds. */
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
  const accounts = (await besideInvoices(here)).map(({ id, balance, beside }) => [id, exactSum([balance, -beside])])
  expect(accounts.filter(([id, owed]) => !agree([owed, debits.get(id) ?? 0]))).toEqual([])

  const crm = await read('crm/reports/client-sales')
  const ofMembers = (await read('crm/reports/member-statistics')).reports.data
  figures.ordered = [crm.totalSales.total_sales, sumOf(ofMembers, 'sales')]
  figures.collected = [crm.totalCollection.total_collection, sumOf(ofMembers, 'collection')]
  expect(Object.fromEntries(Object.entries(figures).filter(([, stated]) => !agree(stated)))).toEqual({})
}
