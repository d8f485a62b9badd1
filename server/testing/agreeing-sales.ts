/*
 * Collects the same sales figures from invoice reports, overviews, tax details, the CRM and the
 * books, and expects them to match. Most are gathered by name in `figures`, one list for each, and
 * compared only at the end, while balances and debts by customer are checked on the way against
 * accounts read with SQL. Where a page also covers sales outside invoices, `all` adds what the
 * `proofs` report, so those are read before the lists are built.
 */
import { modelClass } from '@contract/models'
import { groupsOf } from '@contract/groups'
import { exactSum, sumOf } from '@contract/values'
import { sql } from 'drizzle-orm'
import { expect } from 'vitest'
import { asOwner } from '../core/callers'
import type { Caller } from './company'
import { trialBalance } from './books'
import { rowsOf, type Sold } from './proof'
import { proofs } from './proofs'

const everything = 'branch_id=all&per_page=500&date_range[]=2000-01-01&date_range[]=2100-01-01'
/** Compares to a thousandth of a cent, because adding in another order can change the digits after that. */
const agree = (figures: number[]) => Math.max(...figures) - Math.min(...figures) < 0.00001

/** The balances of the customers' accounts, and of that for sales without a customer, whose id is null. */
const accountsOfCustomers = (here: Parameters<typeof asOwner>[0]) =>
  asOwner(here, context =>
    rowsOf<{ id: number | null; owed: number }>(
      context,
      sql`select targetable_id as id, sum(currency_debit - currency_credit) as owed from journal_lines
        join accounts on accounts.id = account_id and (targetable_type = ${modelClass.customer} or role = 'walkIn') group by 1`,
    ),
  )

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
  // Quotations are in neither sum. With `isSale` false, every other type that is not an invoice is
  // added up.
  const ofType = (isSale: boolean, figure: string) =>
    sumOf(
      documents.filter(({ type }: any) => type !== 'quotations' && (type === 'invoices') === isSale),
      figure,
    )
  const taxed = tax.data.salesRecords
  const aged: any[] = (await invoices('days-overdue')).reports.data
  const accounts = await accountsOfCustomers(here)
  // Only positive balances: accounts at 100 and -30 give 100 due, as the credit of one customer
  // does not lower the debt of another.
  const owing = accounts.filter(({ owed }) => owed > 0)
  // A proof without `sold` yields undefined here, which `all` counts as 0.
  const others = await Promise.all(proofs.map(proof => proof.sold?.(here.owner)))
  /** Adds the sales that are not on invoices. */
  const all = (figure: keyof Sold, invoiced: number) => exactSum([invoiced, ...others.map(own => own?.[figure] ?? 0)])

  // Each list holds one figure as told by different sources, and its members must lie within
  // 0.00001 of each other. The books carry sales and output tax with the opposite sign, so they
  // are negated: -500 for sales and 80 for returns give 420.
  const figures: Record<string, number[]> = {
    sales: [board.totalSales, due.totals.total_sales, sellers.totals.sales_amount, ofType(true, 'total')],
    allSales: [all('sales', board.totalSales), overview.sales],
    returns: [board.totalBounces, due.totalBounces, ofType(false, 'total')],
    allReturns: [all('returns', board.totalBounces), overview.bouncesTotal],
    paid: [board.totalPaymentsAmount, due.totals.total_collection],
    allPaid: [all('paid', board.totalPaymentsAmount), overview.salesPaymentAmount],
    due: [board.totalDue, due.totals.total_due, overview.salesDue, sumOf(owing, 'owed')],
    credit: [board.totalCredit, due.totals.total_credit],
    overdue: [board.totalOverDue, overview.salesOverDue, sumOf(aged, 'total_amount')],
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
  // Without any client, comparing empty reports could pass and prove nothing.
  expect(clients.data.length).toBeGreaterThan(0)
  expect(board.totalOverDue).toBeLessThanOrEqual(board.totalDue + 0.00001)
  // An account whose id is missing from the report is compared with 0, so it passes only if
  // nothing is left on it.
  const debits = new Map<number | null, number>(clients.data.map(({ id, debit }: any) => [id, debit]))
  expect(accounts.filter(({ id, owed }) => !agree([owed, debits.get(id) ?? 0]))).toEqual([])
  const owes = new Map(owing.map(({ id, owed }) => [id, owed]))
  // Aged debts may be less than the balance, but not more. A client whose account owes nothing has
  // no entry in `owes`, so the limit becomes NaN and the check fails.
  for (const [client, debts] of groupsOf(aged, debt => debt.client_id))
    expect(sumOf(debts, 'total_amount'), `debts of ${client}`).toBeLessThanOrEqual(owes.get(client)! + 0.00001)

  const crm = await read('crm/reports/client-sales')
  const ofMembers = (await read('crm/reports/member-statistics')).reports.data
  figures.ordered = [crm.totalSales.total_sales, sumOf(ofMembers, 'sales')]
  figures.collected = [crm.totalCollection.total_collection, sumOf(ofMembers, 'collection')]
  // Keeps only the names whose figures disagree, so a failure shows all of them with their numbers
  // at once.
  expect(Object.fromEntries(Object.entries(figures).filter(([, stated]) => !agree(stated)))).toEqual({})
}
