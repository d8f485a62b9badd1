/*
 * Requests the CRM reports on sales and customers and compares the answers with fixed figures. The
 * data is built once while the module loads: the business year of the fixtures, its expenses and
 * three chair orders from 2023. Two tables of cases then only read it, the first comparing chosen
 * columns of the rows, the second parts of whole answers. The last two tests add buyers, orders,
 * an item and a setting to the same company, so they have to stay after the tables.
 */
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import type { Caller } from '../../testing/company'
import { download } from '../../testing/spreadsheets'
import { businessYear } from '../../testing/year'
import { yearExpenses } from '../../testing/year-expenses'
import { customers } from '../customers/tables'

/**
 * Top-level await is needed because the case tables put ids such as lotus.id into report paths
 * while the tests are collected, earlier than a beforeAll hook would run.
 */
const year = await businessYear()
const { owner, mona, sara, lotus, palm, cedar, dokki, wholesale, chair, desk, calls, orders } = year
await yearExpenses(year)

/** Only the customer's own member can sell to him. */
const lotusIsOf = ({ id }: { id: number }) =>
  asOwner(year.here, ({ db }) => db.update(customers).set({ member_id: id }).where(eq(customers.id, lotus.id)))

// In 2023 Lotus buys chairs at two prices. The second time it buys from Sara, who looks after it for a while.
const chairs = (quantity: number, price: number) => ({
  customer_id: lotus.id,
  items: [year.line(chair, quantity, price)],
})
/**
 * The elements are awaited one after another, so the customer changes hands only after the first
 * two orders are stored. They add up to 2 × 100 + 1 × 100 + 1 × 90 = 390, the total expected for
 * the quarter 2023-4. By price they give the rows of 3 chairs for 300 and 1 chair for 90.
 */
const early = [
  await year.order(year.karim, '2023-10-05', chairs(2, 100)),
  await year.order(year.karim, '2023-11-05', chairs(1, 100)),
  await lotusIsOf(sara).then(() => year.order(sara, '2023-12-05', chairs(1, 90))),
]
// Ownership goes back before the first report is requested, otherwise Lotus would stay with the
// second seller in the cases below.
await lotusIsOf(year.karim)
// The whole amount of each early order is planned for 2090, because the overdue case expects a
// single row, that of another order.
for (const order of early) await year.plan(order, [order.currency_sales, '2090-01-01'])

const path = 'modules/crm/reports'
const ask = async (report: string, caller: Caller = owner) => {
  const { status, body } = await caller.get(`${path}/${report}`)
  expect(status).toBe(200)
  return body
}
const cellsOf = async (report: string, fields: string, caller?: Caller) => {
  // Reports put their page under `reports`, under `records` or at the top level, hence the chain.
  // `fields` is split at spaces, so 'client_name sales_remaining' turns a row into ['Cedar', 500].
  const answer = await ask(report, caller)
  return (answer.reports ?? answer.records ?? answer).data.map((row: any) => fields.split(' ').map(field => row[field]))
}

// prettier-ignore
test.each<[report: string, fields: string, rows: unknown[][]]>([
  // All payments of the order count, including the one in the next year.
  [`client-call-sales?year=2024&customer_id=${lotus.id}`, 'call_id sale_items_amount sales_amount total_discount sales_remaining',
    [[calls.booked.id, 1140, 690, 10, 212]]],
  ['client-call-sales?year=2024&sort_by=sales_remaining&sort_desc=desc', 'client_name sales_remaining',
    [['Cedar', 500], ['Lotus', 212], ['Palm', 0]]],
  // Here only payments within the period count.
  ['client-category-sales?year=2024', 'category_id total_sales total_collection total_discount',
    [[wholesale.id, 1140, 390, 10], [null, 1000, 500, 0]]],
  ['client-overdue?year=2020', 'sales_orders_id total_collection total_due_amount total_overdue',
    [[orders.invoicedOrder.id, 690, 212, 212]]],
  ['client-sales?year=2024&marketing_provider=none', 'client_name total_sales_item_amount', [['Cedar', 500]]],
  [`client-item-sales?item_id=${chair.id}`, 'price quantity total_amount', [[90, 1, 90], [100, 3, 300], [114, 10, 1140]]],
  [`client-item-sales?item_id=${chair.id}&group_price=1`, 'quantity total_amount', [[14, 1530]]],
  ['client-item-sales?year=2023&group_price=1&group_date=1', 'quantity total_amount', [[2, 200], [1, 100], [1, 90]]],
  ['clients-net-profit?year=2024&sort_by=total_cost&sort_desc=asc', 'client_id total_sales total_cost net_profit',
    [[palm.id, 500, 300, 200], [cedar.id, 500, 300, 200], [lotus.id, 800, 480, 320]]],
  ['client-no-sales', 'company_name', [['Olive']]],
  // Cedar is not a customer yet at that time.
  ['client-no-sales?month=2024-05', 'company_name', [['Olive'], ['Lotus']]],
  // Whoever had such an action has bought something, though not by it.
  ['client-no-sales?master_call_only=1', 'company_name', []],
  ['client-visits?year=2024', 'company_name crm_visits_count area',
    [['Lotus', 2, { id: dokki.id, locale_name: 'Dokki' }], ['Cedar', 1, null]]],
  ['client-visits?year=2024&no_visit_result=1', 'company_name crm_visits_count', [['Olive', 0], ['Palm', 0]]],
  ['area-sales-statistics?year=2024', 'area_id calls visits total_cost', [[dokki.id, 2, 2, 0], [null, 3, 1, 450]]],
  ['country-sales-statistics?year=2024&sort_by=country&sort_desc=desc', 'country subtotal_due', [['Jordan', 500], ['Egypt', 212]]],
  ['country-item-sales?year=2024&master_call_only=1', 'country_code item_name quantity total_amount', [['EG', 'Desk', 1, 500]]],
  ['items-sales?year=2024&sort_by=&sort_desc=desc', 'item_name', [['Chair'], ['Desk']]],
  ['items-sales?year=2024&sort_desc=desc', 'item_name', [['Desk'], ['Chair']]],
  // All months of an item are on the same page.
  ['items-monthly-sales?year=2024&per_page=1&page=2', 'item_id create_month total_price',
    [[desk.id, '2024-05', 500], [desk.id, '2024-08', 500]]],
])('%s', async (report, fields, rows) => {
  // The number and order of the rows must match too, so these cases also check sorting and paging.
  expect(await cellsOf(report, fields)).toEqual(rows)
})

// prettier-ignore
test.each<[report: string, answer: object]>([
  ['monthly-sales-compare?start_year=2025&end_year=2024', {
    targets: { '2024-3': { total: 250 } },
    sales: { '2024-3': { total: 1140, total_tax: 140 } },
    collection: { '2024-3': { total: 390 }, '2025-1': { total: 300 } },
    expenses: { '2024-3': { total: 420.5 } },
  }],
  ['monthly-sales-compare?start_year=2023&end_year=2024&is_quarter=1', {
    targets: { '2024-1': { total: 750 } },
    sales: { '2023-4': { total: 390 }, '2024-1': { total: 1140 }, '2024-2': { total: 500 }, '2024-3': { total: 500 } },
  }],
  ['yearly-sales-statistics?year=2024&country_code=EG', {
    costs: [{ month: 2, amount: 20 }, { month: 5, amount: 80 }],
    collection: [{ month: 3, total_collection: 390 }, { month: 5, total_collection: 500 }],
  }],
  // The default is the present year, in which nothing was sold.
  ['yearly-sales-statistics', { sales: [], collection: [] }],
  // Totals beside a page include all pages.
  ['country-sales-statistics?year=2024&per_page=1&page=2', {
    records: { data: [{ country_code: 'JO' }], total: 2, last_page: 2 },
    callsCollection: { EG: { total_collection: 890 } },
    totals: { EG: { total_due_amount: 212 } },
  }],
  ['country-sales-yearly-statistics?date_year=2025', {
    records: { data: [{ country_code: 'EG' }] },
    collections: { EG: [{ create_month: '2025-01', total_collection: 300 }] },
  }],
  ['area-customer-share-percentage?per_page=1', { reports: { data: [{ area_name: null, total_customers: 3 }] }, totalCustomers: 4 }],
  ['sales-order-source-analytics?year=2024', { totalSales: { total_sales: 2140, total_due: 712 }, reportsCollections: { Unknown: { total_sales_collection: 890 } } }],
  ['client-sales?year=2024&per_page=1', { totalSales: { total_sales: 2140, total_due: 712 }, totalCollection: { total_collection: 890 } }],
  ['clients-evaluation?year=2024', {
    Email: [{ crm_progress: 'request_invoice', clients_count: 1, leads_cost: 80, sales: 500, purchased_count: 1 }],
  }],
  ['client-progress-statistics', { phase1: 3, phase2: 3, phase3: 2, phase4: 1 }],
  ['clients-monthly-sales?year=2024', { collection: { Lotus: [{ create_month: '2024-03', amount: 390 }] } }],
])('%s', async (report, answer) => {
  // Only the keys named in a case are compared, but arrays must have the same length, so `sales:
  // []` demands no sales at all. The cases for 2024 agree with each other: 1140 + 500 + 500 = 2140
  // sold, 390 + 500 = 890 collected and 212 + 500 + 0 = 712 due.
  expect(await ask(report)).toMatchObject(answer)
})

test('a customer who has bought from another team is not without sales', async () => {
  // In December 2023 the chair for 90 was sold to Lotus by `sara`. The report is asked by `mona`,
  // who did not make that sale, and must still leave Lotus out.
  expect(await cellsOf('client-no-sales?month=2023-12', 'company_name', mona)).toEqual([])
})

test('the spreadsheet of item sales follows the two switches', async () => {
  const sheet = await download(
    owner,
    `${path}/client-item-sales?year=2024&client=Palm&group_price=1&group_date=1&should_export=1`,
  )
  // With both switches on there is a Date column and no price column. The date is checked only for
  // its type.
  expect(sheet).toEqual([
    ['Customer', 'Phone Number', 'Item', 'Quantity', 'Total', 'Date', 'Commission'],
    ['Palm', null, 'Desk', 1, 500, expect.any(Date), 0],
  ])
})

// The buyers order 1 to 14 chairs at 100, so they spend 100 to 1400. The twelve best keep a key
// each, and the two smallest, 100 + 200 = 300, are added up under 'Other Customers', which makes
// 13 keys. These chairs would also enter the chair rows above that name no year, so the test
// cannot move before them.
test('beyond the twelve best, customers share one curve', async () => {
  const names = Array.from({ length: 14 }, (_, index) => `Buyer ${index}`)
  const values = names.map(company_name => ({ company_name, country_code: 'EG', referral: 'Google' }))
  const buyers = await asOwner(year.here, ({ db }) => db.insert(customers).values(values).returning())
  for (const [index, { id }] of buyers.entries())
    await year.order(owner, '2022-05-05', { ...chairs(index + 1, 100), customer_id: id })
  const { sales } = await ask('clients-monthly-sales?year=2022')
  expect([Object.keys(sales).length, sales['Other Customers']]).toEqual([
    13,
    [{ create_month: '2022-05', amount: 300 }],
  ])
})

test('goods that only came back are listed where their commission is shown', async () => {
  const lamp = (await owner.post('modules/common/resources/items', { name: 'Lamp', price: 500, commission_rate: 2 }))
    .body
  const sold = { customer_id: lotus.id, items: [year.line(lamp.data, 1, 500)] }
  const { id } = await year.order(owner, '2021-06-05', sold)
  const sale = await year.invoice(owner, '2021-06-05', { ...sold, sales_order_id: id })
  // The return is dated a month after the sale, so July contains nothing of the lamp but what came
  // back.
  await year.invoice(owner, '2021-07-05', { ...sold, type: 'bounce_invoice', reference_id: sale.id })
  const listed = async (month: string) =>
    (await ask(`items-sales?month=${month}`)).data.map((row: any) => [row.total_price, row.total_commission])
  // The commission is 2 percent of 500, which is 10. Until commissions go by item, a July row
  // without quantity and price is left out.
  expect([await listed('2021-06'), await listed('2021-07')]).toEqual([[[500, 10]], []])
  // Now the July row stays, with the 10 taken back. The setting is not reset, so a test placed
  // after this one would run with it.
  await owner.post('modules/settings', { group: 'crm', key: 'commission_method', value: 'item' })
  expect(await listed('2021-07')).toEqual([[0, -10]])
})
