/*
 * Checks member reports end to end: it seeds one business year, adds a second sale of Karim's and
 * some details of calls and payments, then asks for reports over HTTP as the owner. JSON answers
 * must match the keys listed and may hold more, while spreadsheet rows must match cell for cell. A
 * separate test walks through the exported lists of reports to see what a team leader and an
 * outsider receive. The data is made once and shared, so a test that writes would change the
 * figures of those after it.
 */
import { eq } from 'drizzle-orm'
import { beforeAll, expect, test } from 'vitest'
import { asOwner } from '../../../core/callers'
import { download } from '../../../testing/spreadsheets'
import { businessYear } from '../../../testing/year'
import { users } from '../../auth/tables'
import { callSaleItems } from '../../calls/tables'
import { scheduledPayments } from '../../payments/tables'
import { members } from '../../team/tables'
import collection from '../collection'
import memberReports from './index'

/**
 * Filled by beforeAll. The tables of cases are built before that hook runs, so they cannot read
 * ids from here and write KARIM in the query instead.
 */
let year: Awaited<ReturnType<typeof businessYear>>

beforeAll(async () => {
  year = await businessYear()
  const { karim, mona, sara, lotus, chair, desk, calls } = year
  // Karim makes a second sale to Lotus, without a call.
  const renewal = await year.order(karim, '2024-03-20', { customer_id: lotus.id, items: [year.line(desk, 2, 450)] })
  // Both parts are paid, 100 + 200 = 300 of 2 × 450 = 900. So the renewal collection is 300, and
  // Karim's whole collection is 390 + 300 = 690. Only the 100 falls on the day that the daily
  // overview asks for.
  await year.plan(renewal, [100, '2024-03-20', 'paid'], [200, '2024-03-25', 'paid'])
  // Payments are picked by amount in here, so every payment of 400 or of 300 is changed. The
  // renewal's 100 and 200 stay unconfirmed, and the unconfirmed report for Karim expects exactly
  // these two.
  await asOwner(year.here, async ({ db }) => {
    // The name is stored with the user and not with the member, so the member's user_id is looked
    // up first. The fixed last name makes the expected names predictable.
    for (const [first_name, { id }] of Object.entries({ Karim: karim, Mona: mona, Sara: sara })) {
      const [{ user_id }] = await db.select().from(members).where(eq(members.id, id))
      await db.update(users).set({ first_name, last_name: 'Q' }).where(eq(users.id, user_id))
    }
    const offered = (call_id: number, quantity: number) => ({ call_id, quantity, item_id: chair.id, position: 0 })
    // Two calls offer the same chair, and the item statistics must join them in one row: 10 + 2.5
    // = 12.5. The fraction must survive the sum.
    await db.insert(callSaleItems).values([offered(calls.booked.id, 10), offered(calls.revisited.id, 2.5)])
    await db
      .update(scheduledPayments)
      .set({ confirmed_at: new Date('2024-04-01') })
      .where(eq(scheduledPayments.amount, 400))
    // The last part of Karim's order is collected through Sara's call.
    await db.update(scheduledPayments).set({ call_id: calls.requested.id }).where(eq(scheduledPayments.amount, 300))
  })
})

/**
 * Only the first KARIM is replaced, so a query can name him once. This must run inside a test,
 * when the year is already filled.
 */
const pathOf = (query: string) => `modules/crm/reports/${query.replace('KARIM', `${year.karim.id}`)}`
/**
 * The status is checked first, so that a refused request fails as such and not as a missing key in
 * the body.
 */
const ask = async (query: string) => {
  const { status, body } = await year.owner.get(pathOf(query))
  expect(status).toBe(200)
  return body
}
const named = (name: string) => ({ user: { name } })
/**
 * Display names for the expected rows, not the member records that have the same variable names
 * inside beforeAll.
 */
const [karim, mona, sara] = ['Karim Q', 'Mona Q', 'Sara Q']

// prettier-ignore
test.each<[string, object]>([
  ['member-avg-visit-time?year=2024', { data: [{ member_name: mona, avg_duration: 40 }, { member_name: karim, avg_duration: 25 }] }],
  ['member-call-duration?year=2024', { [karim]: 3300, [mona]: 2520, [sara]: 660 }],
  ['member-call-item-stats', { data: [{ member_name: karim, item_name: 'Chair', total_items: 12.5 }] }],
  ['member-call-forecasted-sales', { total: 1500, reports: { data: [{ member_name: karim, forecasted_sales: 1000 }, { member_name: sara }] } }],
  ['member-call-forecasted-sales?group_by=call_id', { reports: { data: [
    { customer_name: 'Lotus', forecast_contracted: false }, { customer_name: 'Palm', forecast_contracted: true },
  ] } }],
  ['member-call-result?representative_id=KARIM&result[]=interested&result[]=scheduled_follow_up', {
    reports: [{ representative_name: karim, result: 'interested', total: 1, total_clients: 1 }, { total: 1, total_clients: 1 }],
  }],
  ['member-scheduled-actions', { [mona]: 1 }],
  ['member-monthly-calls?date_month=Fri Mar 15 2024 00:00:00 GMT%2B0200', {
    [karim]: [{ creation_date: '2024-03-01', total: 1 }, { creation_date: '2024-03-20', total: 1 }],
    [mona]: [{ creation_date: '2024-03-15', total: 1 }],
  }],
  ['member-visit-overview?month=2024-03', { visitStatistics: [{ total_visits: 2, total_duration: 3000, avg_duration: 1500 }] }],
  ['member-statistics?year=2024&sort_by=first_sales&sort_method=desc&member_ids=KARIM', { reports: { data: [{
    ...named(karim), crm_calls_count: 1, crm_visits_count: 2, total_customers: 2, customers_count: 1,
    first_sales: 1140, first_collection: 390, sales_orders_sum_sales: 900, completed_scheduled_payments_sum_amount: 300,
  }] }, salesStatistics: { sales_amount: 2040, tax_total: 140 }, totals: { total_collection: 690 } }],
  ['member-statistics?sort_by=crm_visits_count&sort_method=asc', { reports: { data: [sara, mona, karim].map(named) } }],
  // 1,040 are due. The page subtracts the discount of 10 again.
  ['member-detailed-statistics?year=2024&per_page=1', {
    members: { data: [named(karim)], total: 3 }, clients: [{ company_name: 'Lotus' }], salesStatistics: { sales_amount: 3040 },
    payments: [{ total_collection: 690, total_discount: 10 }], sales: [{ total_sales: 2040, tax_total: 140, total_due: 822 }],
  }],
  ['member-item-sales?member_id=KARIM', { data: [
    { item_name: 'Chair', quantity: 10, total_amount: 1140 }, { item_name: 'Desk', quantity: 2, total_amount: 900 },
  ] }],
  ['member-country-sales?country_code=JO', { sales: [{ representative_name: mona, total_amount: 500 }], collection: [] }],
  ['member-client-status-stats?year=2024&member_id=KARIM', { members: [{ name: karim }], reports: [{ total_clients: 1 }] }],
  ['member-daily-overview?date=2024-03-20&member_id=KARIM', {
    reportMember: { name: karim }, target: { call_sales_goal: 200 }, callsDurations: [{ creation_minute: 0, duration: 1200 }],
    sales: expect.arrayContaining([{ is_today: true, total_sales: 900 }, { is_today: false, total_sales: 1140 }]),
    payments: expect.arrayContaining([{ is_today: true, total_collection: 100 }, { is_today: false, total_collection: 590 }]),
  }],
  ['member-detailed-settles?collect_date_range[]=2024-03-01&collect_date_range[]=2024-03-31', {
    members: { data: [named(karim)] }, unsettledCollections: [{ total_amount: 300, unconfirmed_amount: 300 }],
    completedPayments: [{ total_amount: 390, unconfirmed_amount: 0 }, { total_amount: 300 }],
  }],
  ['member-unconfirmed-sop?member_id=KARIM', { payments: [{ unconfirmed_amount: 100 }, { unconfirmed_amount: 200 }] }],
  ['member-unconfirmed-sop?member_id=KARIM&group_by=order', {
    payments: [{ unconfirmed_amount: 300, total_payments: 2 }], totals: { unconfirmed_amount: 300, total_collection: 690 },
  }],
  ['member-unconfirmed-collections?year=2025', { data: [
    { member: named(sara), collection: 300, collectable: { payable: { customer: { company_name: 'Lotus' } } } },
  ] }],
  // Two calls name this order, and Sara has collected money for it.
  ['call-collection-details?member_id=KARIM', { data: [
    { is_visit: true, synced_sales_order: { sales: 1140 }, completed_scheduled_payments: [{ amount: 400 }, { amount: 300 }] },
  ] }],
  ['call-collection-details?pay_date_range[]=2024-05-01&pay_date_range[]=2024-05-31', { data: [{ customer: { company_name: 'Palm' } }] }],
  ['call-collection-details?installment_status=closed', { data: [{ customer: { company_name: 'Palm' } }] }],
  ['collection-details?date=2024-03-01', { data: [
    { member_name: karim, sales_amount: 1140, paid_amount: 400, status: 'completed', saleable_id: expect.any(Number) },
    { member_name: karim, paid_amount: 212, status: 'pending' }, { member_name: sara, paid_amount: 300 },
  ] }],
])('%s', async (query, expected) => expect(await ask(query)).toMatchObject(expected))

// The seeded sales lie in 2024, so the present month must be empty. toEqual is needed here,
// because toMatchObject would accept any object.
test('without a month the days are those of the present one', async () =>
  expect(await ask('member-monthly-sales')).toEqual({}))

test("a team leader gets nothing of another team's member, however she asks", async () => {
  // Sara's id is given under both parameter names, along with an access type, a month and a day,
  // so that a report meets the request whichever of these it reads.
  const asked = `member_id=${year.sara.id}&representative_id=${year.sara.id}&records_access_type=specific_member&month=2024-05&date=2024-05-10`
  const outsider = await year.member({ apps: ['crm'] })
  // The paths come from the exported lists, so a report that is added to them is covered without a
  // change here.
  for (const { path } of [...memberReports, ...collection]) {
    // The whole answer is searched as text for Sara, Palm and the numbers 500 and 600. The pattern
    // lets such a number pass when it follows a key ending in id, or when it is itself a key.
    const { body } = await year.mona.get(`${path}?${asked}`)
    // An id may look like an amount, so ids are excluded.
    expect(JSON.stringify(body), path).not.toMatch(/Sara|Palm|(?<!id":)\b[56]00\b(?!":)/)
    // Having the CRM app is not enough: this member must be refused by each report, even when
    // asking without a filter.
    expect((await outsider.get(path)).status, path).toBe(403)
  }
})

// prettier-ignore
test.each<[string, number, unknown[]]>([
  ['member-statistics?should_export=1&year=2024&member_id=KARIM', 1, [karim, 1, 2, 1140, 390, 900, 300, 2040, 690, 2, 1, 0]],
  // Two members have talked to Lotus, but the total counts it once.
  ['member-call-result?export=true&year=2024', -1, ['Total', 3, 1, 2, 2, 3, 1, 8, 3]],
  ['member-item-sales?exportable=excel-ssr', 2, [karim, 'Desk', 2, 900]],
  ['collection-details?should_export=1&client_name=palm', 1, [sara, 'Palm', expect.any(Number), 500, expect.any(Date), 500, 'Installment', 'Completed', expect.any(Date)]],
  ['call-collection-details?should_export=1&client_name=lotus', 1, [expect.any(Number), karim, 'Lotus', 1140, expect.any(Date), 'Installment', 700, expect.any(Date)]],
])('the spreadsheet %s', async (query, row, cells) => {
  // Row 0 holds the headings, so 1 is the first row of data. A row of -1 counts from the end,
  // which reaches the total without knowing how many members there are.
  const sheet = await download(year.owner, pathOf(query))
  // The whole row is compared, so an added, missing or moved column fails too. Ids and dates are
  // matched by their type alone.
  expect(sheet.at(row)).toEqual(cells)
})
