/*
 * Compares each sales order in the CRM reports with its invoice, and then the profit totals of
 * several reports with each other. Orders, invoices and returns are read before the loop, which
 * works out each order's profit from them and collects differences in `wrong`. These are asserted
 * together after the loop, followed by the three grouped profit reports against the sum over all
 * orders.
 */
import { returnTypes } from '@contract/invoices'
import { exactSum, sumOf } from '@contract/values'
import { expect } from 'vitest'
import type { Caller } from './company'

const everything = 'branch_id=all&per_page=500&date_range[]=2000-01-01&date_range[]=2100-01-01'

/** In the company's currency, before tax. */
const profitOf = ({ subtotal, total_discount_amount, total_cost }: any) =>
  exactSum([subtotal, -total_discount_amount, -total_cost])

/**
 * Checks that an order is worth what its invoice says: what is due and overdue on it, its profit and its commission. What
 * came back whole leaves neither. Profit by item, customer and seller adds up to one figure.
 */
export const agreeingOrders = async ({ owner }: { owner: Caller }) => {
  const read = async (path: string, filter = '') => (await owner.get(`modules/${path}?${everything}${filter}`)).body
  const rowsOf = async (report: string, filter?: string): Promise<any[]> => {
    const body = await read(`crm/reports/${report}`, filter)
    return (body.reports ?? body).data
  }
  const documents = async (type: string): Promise<any[]> =>
    (await read('invoices/invoices', `&type=${type}`)).data.filter((one: any) => !one.is_draft && !one.is_canceled)
  const invoices = await documents('invoices')
  const returns = (await Promise.all(returnTypes.map(documents))).flat()
  const due = new Map((await rowsOf('client-call-sales')).map(row => [row.sales_order_id, row.sales_remaining]))
  const overdue = new Map((await rowsOf('client-overdue')).map(row => [row.sales_orders_id, row.total_overdue]))

  const wrong: string[] = []
  const profits: number[] = []
  for (const order of (await read('common/resources/sales-orders')).data) {
    const { id, source, invoice_id, sales, tax_total, extra_tax_amount, total_cost, extra_cost } = order
    const invoice = invoices.find(one => one.id === invoice_id)
    // An order without an invoice must not match returns that refer to none, hence the first test.
    const back = returns.filter(({ reference_id }) => reference_id && reference_id === invoice_id)
    // Returns take their own profit back: 40 on the invoice, 15 on a return and 5 of extra cost
    // leave 20.
    const ofInvoice = invoice && exactSum([profitOf(invoice), ...back.map(one => -profitOf(one)), -extra_cost])
    const profit = ofInvoice ?? exactSum([sales, -tax_total, extra_tax_amount, -total_cost])
    // Has to come before the `continue` below, since orders without an invoice in the list still
    // count in the total.
    profits.push(profit)
    if (!invoice) continue

    const { balance, total, currency_total } = invoice
    const compare = (figure: string, told: number, meant: number) => {
      if (Math.abs(told - meant) > 0.01)
        wrong.push(`order ${id}: ${figure} is ${told} in the CRM, and ${meant} by its invoice ${invoice_id}`)
    }
    // `total` over `currency_total` is the invoice's rate: 50 due on 200 that are worth 100
    // becomes 25. A negative amount counts as zero.
    const inBase = (amount: number) => (Math.max(0, amount) * total) / currency_total
    compare('due', due.get(id) ?? 0, inBase(balance.due))
    compare('overdue', overdue.get(id) ?? 0, inBase(balance.overdue))
    // The item reports below are narrowed to one order by its source, so an order without one
    // cannot be compared there.
    if (!source) continue
    const ofOrder = `&source=${source}`
    compare('profit', sumOf(await rowsOf('items-net-profit', ofOrder), 'net_profit'), profit)
    if (balance.returned === currency_total)
      compare('commission', sumOf(await rowsOf('items-sales', ofOrder), 'total_commission'), 0)
  }
  expect(wrong).toEqual([])

  const told: Record<string, number> = { orders: exactSum(profits) }
  for (const by of ['items', 'clients', 'members']) told[by] = sumOf(await rowsOf(`${by}-net-profit`), 'net_profit')
  // With one digit, `toBeCloseTo` accepts differences below 0.05.
  for (const [by, profit] of Object.entries(told)) expect(profit, `profit by ${by}`).toBeCloseTo(told.orders, 1)
}
