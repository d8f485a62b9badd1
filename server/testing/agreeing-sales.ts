import { exactSum, sumOf } from '@contract/values'
import { expect } from 'vitest'
import type { Caller } from './company'
import { trialBalance } from './books'

const all = 'branch_id=all&per_page=500&date_range[]=2000-01-01&date_range[]=2100-01-01'
/** To a thousandth of a cent: what is added in another order may differ further behind. */
const agree = (figures: number[]) => Math.max(...figures) - Math.min(...figures) < 0.00001

/** The reports of sales, the dashboards and the books state one figure for one thing, whatever has been sold and paid. */
export const agreeingSales = async (here: { owner: Caller } & Parameters<typeof trialBalance>[0]) => {
  const read = async (path: string) => (await here.owner.get(`modules/${path}?${all}`)).body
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

  const figures: Record<string, number[]> = {
    sales: [
      board.totalSales,
      due.totals.total_sales,
      sellers.totals.sales_amount,
      overview.sales,
      ofType(true, 'total'),
    ],
    returns: [board.totalBounces, due.totalBounces, overview.bouncesTotal, ofType(false, 'total')],
    paid: [board.totalPaymentsAmount, due.totals.total_collection, overview.salesPaymentAmount],
    due: [
      board.totalDue,
      due.totals.total_due,
      overview.salesDue,
      exactSum([board.totalSales, -board.totalBounces, -board.totalPaymentsAmount]),
    ],
    overdue: [board.totalOverDue, overview.salesOverDue],
    net: [
      sumOf(taxed, 'total_price'),
      exactSum([sumOf(net.data, 'total_sales'), -sumOf(net.data, 'total_return')]),
      exactSum([sumOf(sold.data, 'sales_amount'), -sumOf(sold.data, 'return_amount')]),
    ],
    tax: [
      sumOf(taxed, 'total_tax'),
      -(balances.vatOut ?? 0),
      exactSum([ofType(true, 'taxes'), -ofType(false, 'taxes')]),
    ],
    subtotals: [
      exactSum([ofType(true, 'subtotal'), -ofType(false, 'subtotal')]),
      -exactSum([balances.sales, balances.returns]),
    ],
  }
  expect(clients.data.length).toBeGreaterThan(0)
  const crm = await read('crm/reports/client-sales')
  const ofMembers = (await read('crm/reports/member-statistics')).reports.data
  figures.ordered = [crm.totalSales.total_sales, sumOf(ofMembers, 'sales')]
  figures.collected = [crm.totalCollection.total_collection, sumOf(ofMembers, 'collection')]
  expect(Object.fromEntries(Object.entries(figures).filter(([, stated]) => !agree(stated)))).toEqual({})
}
