/*
 * Checks the invoice reports through their HTTP routes, against a made-up business year whose
 * figures are known. The first tests share one year and add no documents or money to it, so their
 * expected numbers hold in whatever order they run. Tests that post invoices, payments or journal
 * entries first build a year of their own and work with dates counted back from today. Much of the
 * checking compares reports with each other: the same sum must come out of the dashboard, the
 * lists, the balances and the ages of debts.
 */
import { modelClass } from '@contract/models'
import { exactSum } from '@contract/values'
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { asOwner } from '../../../core/callers'
import { agreeingAges } from '../../../testing/agreeing-ages'
import type { Caller } from '../../../testing/company'
import { download } from '../../../testing/spreadsheets'
import { businessYear } from '../../../testing/year'
import { credit, debit, postJournal, type AccountRef } from '../../books'
import { customers } from '../../customers/tables'
import { cancelRevenue, collect, saveExpense, saveRevenue } from '../../payments'
import { members } from '../../team/tables'
import reports from '.'

/**
 * Shared by the tests that don't build their own year. Posting a document or payment here would
 * shift the totals that they expect.
 */
const year = await businessYear()
const { here, owner, mona, karim, sara, lotus, palm, cedar } = year

const path = 'modules/invoices/reports'
/**
 * The status is checked here, so a refused or failing report stops the test before its body is
 * read. The owner asks unless another caller is given.
 */
const ask = async (report: string, caller: Caller = owner) => {
  const { status, body } = await caller.get(`${path}/${report}`)
  expect(status).toBe(200)
  return body
}
/**
 * Reports answer in three shapes: the page of rows lies under `reports`, under `records`, or is
 * the answer itself.
 */
const rowsOf = async (report: string, caller?: Caller): Promise<any[]> => {
  const answer = await ask(report, caller)
  return (answer.reports ?? answer.records ?? answer).data
}
/**
 * Gives the UTC day as YYYY-MM-DD. A negative count gives a day to come, which the tests below use
 * for debts that are not due yet.
 */
const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10)
const cellsOf = async (report: string, ...keys: string[]) =>
  (await rowsOf(report)).map(row => keys.map(key => row[key]))

// The two rows differ by one sale outside the leader's team: 4396.5 - 2906.5 = 1490 sold and
// 1706.5 - 1216.5 = 490 paid, which leaves 1000. `late` adds up invoices one by one, while
// `overdue` sets Palm's advance against its debt: 1462 - 500 = 962. For the leader both are 462.
test.each([
  // Palm owes 1,000 for invoices, and has paid 500 for an order.
  ['the owner', owner, { sales: 4396.5, paid: 1706.5, due: 1962, overdue: 962, late: 1462, net: 3916.5 }],
  ['a team leader', mona, { sales: 2906.5, paid: 1216.5, due: 1462, overdue: 462, late: 462, net: 2566.5 }],
])('the reports of a year agree for %s', async (_who, caller, { sales, paid, due, overdue, late, net }) => {
  const answer = (report: string) => ask(`${report}?year=2024`, caller)
  /** Adds up all pages, with two rows each. */
  const sum = async (report: string, figure: (row: any, answer: any) => number, reader = caller, more = '') => {
    // Figures are collected from all pages and added once by `exactSum`, so that `toEqual` can
    // compare exact amounts. With two rows to a page, a sort that repeats or skips rows between
    // pages would show up as a wrong sum.
    const figures: number[] = []
    for (let page = 1, last = 1; page <= last; page++) {
      const answer = await ask(`${report}?year=2024&per_page=2&page=${page}${more}`, reader)
      const { data, last_page } = answer.reports ?? answer
      figures.push(...data.map((row: any) => figure(row, answer)))
      // The first answer tells how many pages there are; until then the loop only knows of one.
      last = last_page
    }
    return exactSum(figures)
  }
  // The dashboard is read once, and its totals are the first figure in the comparisons of sales,
  // payments, dues and overdue amounts.
  const dashboard = await answer('dashboard')
  const { totals } = await answer('member-statistics')

  expect([
    dashboard.totalSales,
    totals.sales_amount,
    await sum('member-statistics', row => row.invoices_sum_total),
    await sum('client-category-sales', row => row.total_sales),
  ]).toEqual(Array(4).fill(sales))

  expect([
    dashboard.totalPaymentsAmount,
    totals.total_collection,
    await sum('member-statistics', row => row.completed_scheduled_payments_sum_amount),
    await sum('client-category-sales', (row, { payments }) => payments[row.category_id ?? ''].total_collection),
  ]).toEqual(Array(4).fill(paid))

  // What is due is reached in four ways. The last two build it row by row, from sales less returns
  // and payments, plus what was booked on the account without an invoice.
  const owed = await answer('payments-due')
  expect([
    dashboard.totalDue,
    owed.totals.total_due,
    await sum('clients', row => row.net_sales - row.invoice_payments_sum_amount + row.others),
    await sum(
      'payments-due',
      (row, { bounces }) =>
        row.total_sales - bounces[row.client_id ?? ''].total_bounce - row.total_collection + row.total_others,
    ),
  ]).toEqual(Array(4).fill(due))

  // Only members who can see everybody's records may open these two reports. So the owner asks for the leader's team
  // instead.
  const team = caller === owner ? '' : `&member_ids=${mona.id},${karim.id}`
  // This list is not limited to 2024, and its balances are in each invoice's currency, so they are
  // multiplied by the invoice's rate before they are added.
  const listed = (await caller.get('modules/invoices/invoices')).body.data
  expect([
    dashboard.totalOverDue - dashboard.totalOverDuePayments,
    await sum('days-overdue', row => row.total_amount, owner, team),
  ]).toEqual(Array(2).fill(overdue))
  expect(exactSum(listed.map((invoice: any) => (invoice.balance?.overdue ?? 0) * invoice.currency_rate))).toBe(late)

  // Returns have to be taken off in each report's own way: as a separate column, by the type of
  // the row, or from separate totals. All five must reach the same net amount.
  const profit = await ask(`item-net-profit?year=2024${team}`)
  expect([
    await sum('item-sales', row => row.sales_amount - row.return_amount),
    await sum('item-netsales', row => row.total_sales - row.total_return),
    await sum('items', row => (row.invoice_type === modelClass.invoice ? row.amount : -row.amount)),
    await sum('item-net-profit', row => row.total_sales, owner, team),
    profit.totals.total_sales - profit.bounceTotals.total_sales,
  ]).toEqual(Array(5).fill(net))
})

// Covers three limits in turn: the right to open a report, the members whose records a caller
// sees, and what changes once both rights are granted.
test('every report needs its right, and no filter reaches beyond the members whom the caller leads', async () => {
  // Has the invoices app but no right to any report, so a refusal comes from the missing right and
  // not from the missing app.
  const stranger = await here.member({ apps: ['invoices'] })
  const refusedTo = async (caller: Caller) => {
    const refused = []
    // Goes through the default list of `index.ts`, so a new report is asked for here without
    // further work and changes the number expected below. Only a 403 counts as a refusal.
    for (const report of reports)
      if ((await caller.get(report.path.replace('{customer}', lotus.id))).status === 403) refused.push(report.path)
    return refused.sort()
  }
  expect(await refusedTo(stranger)).toHaveLength(17)
  // The leader may open the other reports, but these two ask for the right to see other members'
  // records.
  expect(await refusedTo(mona)).toEqual([`${path}/days-overdue`, `${path}/item-net-profit`])

  // Sara is outside Mona's team. Asking for her by any of the three filters must give no rows,
  // rather than her rows or Mona's own.
  for (const filter of ['member_id', 'member_ids', 'other_member_id'])
    for (const report of ['clients', 'balances', 'documents', 'items', 'payments', 'collection-details'])
      expect(await rowsOf(`${report}?${filter}=${sara.id}`, mona)).toEqual([])
  expect((await mona.get(`${path}/${palm.id}/balance-transactions`)).status).toBe(404)

  // With the second right the stranger leads nobody and still sees the owner's total for the year.
  const permissions = { invoices: ['invoices_view_reports', 'invoices_view_others_reports'] }
  await asOwner(here, ({ db }) => db.update(members).set({ permissions }).where(eq(members.id, stranger.id)))
  expect((await ask('dashboard?year=2024', stranger)).totalSales).toBe(4396.5)
})

// Each row pairs a query with the totals of the documents it finds, in the order of the report.
// The first four totals that are no return make up the year's sales: 1140 + 100 + 1666.5 + 1490 =
// 4396.5. The part `lot` is enough to find Lotus.
test.each([
  ['', [1140, 100, 1666.5, 1490, 228, 1140, 300]],
  ['type=quotations', [1140]],
  ['status=paid', [100]],
  ['status=partially_paid', [1666.5, 1490, 1140, 300]],
  ['status=over_due', [1490, 1140, 300]],
  ['client=lot&year=2024&invoice_types=bounce', [228]],
  ['country_code=JO', [1666.5]],
  ['sales_payment_type=installment&sales_installment_type=collected_multi_payments', [1140]],
  ['branch_id=999999', []],
  // There is no document with this number in another branch.
  ['display_id=999999-1', []],
])('the documents under "%s"', async (query, totals) => {
  // Each row comes back as a list with one cell, so the lists are flattened before they are
  // compared.
  expect((await cellsOf(`documents?${query}`, 'total')).flat()).toEqual(totals)
})

// The two reports place the same money differently. The dollar payment of 13.33 appears here as it
// was paid, and in the details as 666.5, which is 13.33 at a rate of 50.
test('a payment is listed on its own day and in its currency, and in the details under its sale', async () => {
  expect(await rowsOf('payments?date_range=2024-09-01,2025-12-31')).toMatchObject([
    { amount: 300, payable: { to_name: 'Lotus' } },
    { amount: 100 },
    { amount: 13.33, payable: { currency: 'USD' } },
  ])
  expect(await rowsOf('payments?method=check')).toEqual([])
  // The sale's total is repeated on each of its parts, so it must not be added up over the rows.
  // For Lotus, 400 + 212 + 300 + 228 returned = 1140.
  const details = (query: string) => cellsOf(`collection-details?${query}`, 'sales_amount', 'paid_amount', 'status')
  // 228 of it were returned, so the last installment asks for 228 less.
  expect(await details('year=2024&client_name=Lotus')).toEqual([
    [1140, 400, 'completed'],
    [1140, 212, 'pending'],
    [1140, 300, 'completed'],
  ])
  // This filter goes by the day of payment, unlike `year`, which goes by the day of the sale.
  expect(await details('complete_date_range=2024-09-01,2024-09-30')).toEqual([[1666.5, 666.5, 'completed']])
  expect(await details('installment_status=closed')).toEqual([[100, 100, 'completed']])
})

// The first row holds sales and the second returns. The price is an average after discounts: 1550
// / 16 = 96.875, though returned chairs still count 100 each.
test("lines bear their part of the document's discount, by item and by rate of tax", async () => {
  expect(await cellsOf('items?year=2024&item=Chair', 'quantity', 'price', 'amount')).toEqual([
    [16, 96.875, 1550],
    [2, 100, 200],
  ])
  // The detailed form has one row for each line. The area's name arrives as JSON text with all
  // languages, so it is parsed here.
  const [sold] = await rowsOf(`items?detailed=true&year=2024&area_id=${year.dokki.id}`)
  expect([sold.client_name, sold.quantity, JSON.parse(sold.area_name).ar]).toEqual(['Lotus', 10, 'الدقي'])
  // Reads the last row of the sheet, without its first four cells: 450 + 900 = 1350 before tax, 0
  // + 140 = 140 of tax, and 1350 + 140 = 1490 in all.
  expect(
    (await download(owner, `${path}/item-tax-details?exportable=excel-ssr&month=2024-06`)).at(-1)!.slice(4),
  ).toEqual([450, 900, 1350, 0, 140, 140, 1490])
  // The first row is negative because it takes back cost and profit of returned goods. Cost and
  // profit of all rows add up to the net sales above: -200 + 100 + 1000 + 1350 + 1666.5 = 3916.5.
  expect(
    await cellsOf('item-net-profit?year=2024&sort_by=total_profit&sort_desc=asc', 'total_cost', 'total_profit'),
  ).toEqual([
    [-120, -80],
    [60, 40],
    [600, 400],
    [900, 450],
    [900, 766.5],
  ])
  // Customers without a category are kept as a group of their own, with null for its name.
  expect(await cellsOf('client-category-sales?year=2024', 'category_name', 'total_discount')).toEqual([
    [null, 150],
    [year.wholesale.name, 0],
  ])
})

// Cedar's 20 are dollars worth 1000 at a rate of 50, so the total in the company's currency is
// 1000 + 500 + 462 = 1962, the same as the amount due in the first test.
test("balances are the journal's, each in its customer's currency, and a statement begins with what lay before", async () => {
  const { records, totals } = await ask('balances')
  // Palm has also paid 500 for an order without an invoice.
  expect(records.data.map((row: any) => [row.targetable.id, row.total_amount])).toEqual([
    [cedar.id, 20],
    [palm.id, 500],
    [lotus.id, 462],
  ])
  expect(totals.total_amount).toBe(1962)

  // Lotus begins 2024 with 250. The year adds 1140 and takes off 228 returned and 400 paid, which
  // gives 762. The 300 paid in 2025 then leaves 462.
  const statement = `${lotus.id}/balance-transactions`
  expect(await ask(`${statement}?year=2025`)).toMatchObject({
    startBalance: 762,
    transactions: { data: [{ credit: 300 }] },
  })
  // A period without movements still has to show the balance that was brought into it.
  expect(await ask(`${statement}?month=2024-02`)).toMatchObject({ startBalance: 250, transactions: { data: [] } })
  // The download has the opening balance in its second row and the closing one in its last, both
  // in the fifth column.
  const sheet = await download(owner, `${path}/${statement}?year=2024&should_export=1`)
  expect([sheet[1][4], sheet.at(-1)![4]]).toEqual([250, 762])
})

// Builds its own year because it renames a customer and adds sales. Palm gets the name of Lotus,
// so grouping by name would merge the two debts of 462 and 500.
test("debts age by installment and by customer, not by name; the dashboard's chart keeps to this month", async () => {
  const { here, owner, karim, lotus, palm, chair, line, invoice, plan } = await businessYear()
  await asOwner(here, ({ db }) => db.update(customers).set({ company_name: 'Lotus' }).where(eq(customers.id, palm.id)))
  const chairs = (quantity: number) => ({ customer_id: lotus.id, items: [line(chair, quantity, 100)] })
  const sale = await invoice(karim, daysAgo(100), chairs(9))
  // The return of 400 is taken from the latest installments first: all 300 of the last one and 100
  // of the middle one. That leaves 200 at 40 days and 300 at 80 days, in the groups 45 and 90.
  await plan(sale, [300, daysAgo(80)], [300, daysAgo(40)], [300, daysAgo(10)])
  await invoice(karim, daysAgo(50), { ...chairs(4), type: 'bounce_invoice', reference_id: sale.id })
  await invoice(karim, daysAgo(0), { ...chairs(1), payment_type: 'cash' })

  const debts = await rowsOf('days-overdue', owner)
  expect(debts.map(row => [row.client_id, row.due_days_group, row.total_amount])).toEqual([
    [lotus.id, 45, 200],
    [lotus.id, 90, 300],
    [lotus.id, 120, 462],
    [palm.id, 120, 500],
  ])
  // The query asks for 2024, yet the chart shows just today's cash sale, which counts as sold and
  // as paid on the same day.
  const today = [{ creation_date: daysAgo(0), total: 100 }]
  expect(await ask('dashboard?year=2024', owner)).toMatchObject({ totalSalesDates: today, totalPaymentDates: today })
})

// Follows one customer through three states and reads five figures after each, so that the reports
// can't drift apart on credit.
test('money given back is owed again, and credit lowers what is overdue, but nobody else’s debt', async () => {
  const { owner, karim, olive, chair, line, invoice, plan } = await businessYear()
  const chairs = (quantity: number) => ({
    customer_id: olive.id,
    items: [line(chair, quantity, 100)],
    due_date: '2024-02-01',
  })
  // Other customers' debts are in the dashboard's totals too. Taking off what stood there before
  // leaves what Olive changes.
  const before = await ask('dashboard', owner)
  const returned = await invoice(karim, '2024-01-10', chairs(3))
  await plan(returned, [300, '2024-01-10', 'paid'])
  await invoice(karim, '2024-01-20', { ...chairs(3), type: 'bounce_invoice', reference_id: returned.id })
  const figures = async () => {
    const { totalDue, totalOverDue, totalCredit } = await ask('dashboard', owner)
    const { debit } = (await ask('clients', owner)).data.find(({ id }: { id: number }) => id === olive.id)
    const { base_amount } = (await ask('balances', owner)).records.data.find(
      ({ targetable }: any) => targetable.id === olive.id,
    )
    return [debit, base_amount, totalDue - before.totalDue, totalOverDue - before.totalOverDue, totalCredit]
  }
  // Olive has 300 in her favour. It shows as credit, while the totals of due and overdue stay as
  // they were, because it can't pay for others.
  expect(await figures()).toEqual([-300, -300, 0, 0, 300])
  await invoice(karim, '2024-01-25', chairs(4))
  // The new sale of 400 uses up the credit of 300, so 100 is owed and no credit is left.
  expect(await figures()).toEqual([100, 100, 100, 100, 0])

  const { data } = (await owner.get('modules/ga/accounts/search?search=Olive&is_branch=true')).body
  const back = { ga_account_code: data[0].code, amount: 300, paid_at: '2024-01-26' }
  expect((await owner.post('modules/general-finances/expenses', back)).status).toBe(200)
  // Once the 300 are paid out in cash, nothing covers the sale any more and all 400 are owed.
  expect(await figures()).toEqual([400, 400, 400, 400, 0])
})

/** Books on a customer's account what is no invoice, and reads how old his debts are. */
const accountOf = ({ here, owner }: Pick<typeof year, 'here' | 'owner'>, id: number) => {
  const account = { type: modelClass.customer, id }
  const moved = (amount: number, days: number) => ({ amount, paid_at: new Date(daysAgo(days)) })
  return {
    // Names no document unless `more` gives a `payable`, so the money is booked on the account as
    // a whole.
    receive: (amount: number, days: number, more = {}) =>
      asOwner(here, context => saveRevenue(context, { account, ...moved(amount, days), ...more })),
    // Pays money out. `to` replaces the customer's own account, as for guests, who share `walkIn`.
    giveBack: (amount: number, days: number, to: AccountRef = account) =>
      asOwner(here, context => saveExpense(context, { account: to, ...moved(amount, days) })),
    // Posts an opening balance to the journal, so the debt has no invoice. The entry's id is the
    // number of days, so one customer's debts need different days here. As `more` is spread last,
    // it can set a currency and rate.
    owe: (amount: number, days: number, more = {}) =>
      asOwner(here, context => {
        const lines = [debit(account, amount), credit('opening', amount)]
        return postJournal(context, { type: `Test ${id}`, id: days }, 'opening_balance', {
          date: new Date(daysAgo(days)),
          lines,
          ...more,
        })
      }),
    // Each result is a group of days, an amount and whether invoices are part of it. Passing null
    // asks for guests, whose rows have no customer; leaving the argument out asks for this
    // customer.
    debts: async (of: number | null = id) =>
      (await rowsOf('days-overdue', owner))
        .filter(row => row.client_id === of)
        .map(row => [row.due_days_group, row.total_amount, row.has_invoices]),
  }
}

// Goes through debts with and without invoices, then advances, then guests. Each part leaves
// nothing overdue behind for the next, so the expected rows only hold in this order.
test('a customer owes the balance of his account, and the documents tell since when', async () => {
  const { here, owner, karim, olive, chair, line, invoice, order, plan } = await businessYear()
  const chairs = (quantity: number, more = {}) => ({ items: [line(chair, quantity, 100)], ...more })
  const { receive, giveBack, owe, debts } = accountOf({ here, owner }, olive.id)

  // Money without a document settles what was owed before, and not the invoice.
  await owe(1500, 70)
  // Settles the 1500 of ten days earlier completely, so the invoice that follows is owed in full.
  await receive(1500, 60)
  await invoice(karim, daysAgo(50), { customer_id: olive.id, ...chairs(4) })
  expect(await debts()).toEqual([[60, 400, true]])
  await owe(300, 40)
  expect(await debts()).toEqual([
    [45, 300, false],
    [60, 400, true],
  ])
  // The 500 first cover the 300 that have no document, though they are newer, and only the other
  // 200 go to the invoice: 400 - 200 = 200.
  await receive(500, 0)
  expect(await debts()).toEqual([[60, 200, true]])
  await receive(200, 0)

  // An advance that is handed back is nobody's debt.
  const advance = await order(karim, daysAgo(30), { customer_id: olive.id, ...chairs(5) })
  // The advance is paid in full and then handed back, so the account is level again and no debt
  // may appear with the date of the refund.
  await plan(advance, [500, daysAgo(30), 'paid'])
  await giveBack(500, 20)
  expect(await debts()).toEqual([])

  // What one guest gets back hides nothing of another.
  const guest = { client_type: 'anonymous', ...chairs(3) }
  // Both guests share rows without a customer. The second paid 300, returned the goods and got the
  // money back, so only the first one's unpaid 300 remain.
  await invoice(karim, daysAgo(40), guest)
  const returned = await invoice(karim, daysAgo(35), guest)
  await plan(returned, [300, daysAgo(35), 'paid'])
  await invoice(karim, daysAgo(34), { ...guest, type: 'bounce_invoice', reference_id: returned.id })
  await giveBack(300, 0, 'walkIn')
  expect(await debts(null)).toEqual([[45, 300, true]])
})

// Each case uses a new customer, so the cases don't affect each other's debts, though they share
// one company and its exchange rates.
test('a debt keeps its age, whatever was promised, bounced, given back or charged since', async () => {
  const { here, owner, mona, chair, line, invoice, plan } = await businessYear()
  const newAccount = async (currency?: string) => {
    const values = { company_name: 'New', currency, member_id: mona.id, country_code: 'EG', referral: 'Google' }
    const [{ id }] = await asOwner(here, ({ db }) => db.insert(customers).values(values).returning())
    const sell = (days: number, more = {}) =>
      invoice(owner, daysAgo(days), { customer_id: id, items: [line(chair, 10, 100)], ...more })
    return { ...accountOf({ here, owner }, id), sell }
  }

  const buyer = await newAccount()
  const sale = await buyer.sell(100)
  const payable = { type: modelClass.invoice, id: sale.id }
  // The check is received and then cancelled. The sale must go back to its age of 100 days, in the
  // group 120, and not begin anew on the day of the cancellation.
  const check = await buyer.receive(50, 3, { payable, method: 'check' })
  await asOwner(here, context => cancelRevenue(context, check.id))
  expect(await buyer.debts()).toEqual([[120, 1000, true]])
  // It can be taken back until the second after this one, however busy the machine is.
  const paid = { amount: 70, completed_at: new Date(Date.now() + 60_000) }
  const [{ id, pay_at }] = await asOwner(here, context => collect(context, [payable], paid))
  const undone = await owner.put(`modules/common/sales/scheduled-payments/${id}`, { status: 'pending', pay_at })
  expect(undone.status).toBe(200)
  expect(await buyer.debts()).toEqual([[120, 1000, true]])
  // Of the 1000, 300 are now promised for next week and 100 were due 40 days ago. The other 600
  // are in no installment and keep the age of the sale, so 700 are overdue while 1000 are due.
  await plan(sale, [300, daysAgo(-7)], [100, daysAgo(40)])
  expect(await buyer.debts()).toEqual([
    [45, 100, true],
    [120, 600, true],
  ])
  const { body } = await owner.get(`modules/invoices/invoices/${sale.id}`)
  expect(body.data.balance).toMatchObject({ due: 1000, overdue: 700 })
  expect((await rowsOf('documents?status=over_due', owner)).map(({ id }) => id)).toContain(sale.id)

  // An advance that was handed back, then something new.
  const saver = await newAccount()
  // The advance and its refund cancel out. The 100 owed since today are not overdue yet, so they
  // are missing here and in the lists that follow.
  await saver.receive(500, 60)
  await saver.giveBack(500, 5)
  await saver.owe(100, 0)
  expect(await saver.debts()).toEqual([])
  await saver.owe(40, 50)
  expect(await saver.debts()).toEqual([[60, 40, false]])
  // More than he had paid.
  await saver.giveBack(70, 2)
  expect(await saver.debts()).toEqual([
    [30, 70, false],
    [60, 40, false],
  ])
  // Paying half and getting it back restores the debt of 1000 with its first date, not with that
  // of the refund.
  const older = await newAccount()
  await older.owe(1000, 300)
  await older.receive(500, 60)
  await older.giveBack(500, 5)
  expect(await older.debts()).toEqual([[120, 1000, false]])

  // In another branch he brings something back that is not due yet.
  const away = await newAccount()
  const { id: branch_id } = await owner.create('modules/common/resources/branches', { name: 'Second' })
  // A negative number of days makes this sale due in 20 days. The credit note of 300 in the other
  // branch must not turn part of it into an overdue debt there.
  const { id: reference_id } = await away.sell(0, { due_date: daysAgo(-20) })
  await away.sell(0, { type: 'credit_note_invoice', reference_id, branch_id, items: [line(chair, 3, 100)] })
  expect(await away.debts()).toEqual([])

  // What a new exchange rate changes is no debt of today.
  const abroad = await newAccount('USD')
  // Owes 100 dollars at 30 and pays 50 of them at 50. The open 50 dollars keep their own rate, 50
  // * 30 = 1500; subtracting in pounds would leave 3000 - 2500 = 500.
  await abroad.owe(100, 60, { currency: 'USD', rate: 30 })
  await abroad.receive(50, 0, { currency: 'USD', currency_rate: 50 })
  expect(await abroad.debts()).toEqual([[60, 1500, false]])

  // Dollars settle the oldest dollars, whatever each of them was worth.
  for (const currency of [undefined, 'USD']) {
    // Runs once for an account without a set currency and once for one in dollars. After 400 of
    // the oldest 1000 dollars are paid, 600 * 50 = 30,000 remain, whatever the payment's own rate
    // of 40.
    const buyer = await newAccount(currency)
    await buyer.sell(50, { currency: 'USD', currency_rate: 50 })
    await buyer.sell(0, { currency: 'USD', currency_rate: 30, due_date: daysAgo(-20) })
    expect(await buyer.debts()).toEqual([[60, 50_000, true]])
    await buyer.receive(400, 0, { currency: 'USD', currency_rate: 40 })
    expect(await buyer.debts()).toEqual([[60, 30_000, true]])
    await buyer.receive(600, 0, { currency: 'USD', currency_rate: 40 })
    expect(await buyer.debts()).toEqual([])
  }
  // The sale in pounds is older, but dollars go to the debt in dollars first, so the 1000 pounds
  // stay open.
  const mixed = await newAccount()
  await mixed.sell(50, { currency: 'USD', currency_rate: 50 })
  await mixed.sell(80)
  await mixed.receive(1000, 0, { currency: 'USD', currency_rate: 40 })
  expect(await mixed.debts()).toEqual([[90, 1000, true]])

  // Pounds settle the oldest pounds, also where the account is kept in a currency that has risen since.
  for (const [rate, days] of [
    [30, 90],
    [60, 10],
  ]) {
    const given = { from_currency: 'EUR', to_currency: 'EGP', rate, starts_at: daysAgo(days) }
    await owner.create('modules/common/resources/currency-exchange-rates', given)
  }
  // At the two rates, 1000 pounds were 33.33 euros on the day of the sale and are 16.67 today.
  // Counted in euros, half would stay open. It must be settled with or without naming the invoice.
  for (const isNamed of [true, false]) {
    const buyer = await newAccount('EUR')
    const { id } = await buyer.sell(50)
    await buyer.sell(0, { due_date: daysAgo(-20) })
    await buyer.receive(1000, 0, isNamed ? { payable: { type: modelClass.invoice, id } } : {})
    expect(await buyer.debts()).toEqual([])
  }
  // Small sums are rounded to cents of a euro, but what he owes is in pounds.
  const small = await newAccount('EUR')
  await small.sell(50)
  await small.owe(1000, 40)
  // At a rate of 30, each 0.44 is about 0.0147 euros and would round to 0.01, or 0.30 pounds. Ten
  // payments must take off 4.40 pounds, not 3.00, which gives 995.6.
  for (let count = 0; count < 10; count++) await small.receive(0.44, 35)
  expect(await small.debts()).toEqual([
    [45, 995.6, false],
    [60, 1000, true],
  ])
  await agreeingAges(here)
})
