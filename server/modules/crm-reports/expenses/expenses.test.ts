/*
 * Runs the expense reports against one business year that is created once, before all tests. `ask`
 * fetches a report for 2024 and `lines` picks the fields to compare from its rows. The tests cover
 * equal sums across groupings, access, customer names, paging and daily figures. The year is
 * shared, so the test that adds an expense dates it in 2025, outside the sums of the others.
 */
import { sumOf } from '@contract/values'
import { beforeAll, expect, test } from 'vitest'
import type { Caller } from '../../../testing/company'
import { download } from '../../../testing/spreadsheets'
import { businessYear } from '../../../testing/year'
import { yearExpenses } from '../../../testing/year-expenses'

let year: Awaited<ReturnType<typeof businessYear>>
beforeAll(async () => {
  year = await businessYear()
  await yearExpenses(year)
})

/**
 * The default caller is evaluated at each call, by which time `beforeAll` has set `year`.
 */
const ask = async (slug: string, query = '', caller: Caller = year.owner) =>
  (await caller.get(`modules/crm/reports/expense-${slug}?year=2024&${query}`)).body
const lines = ({ reports }: any, ...fields: string[]) => reports.data.map((row: any) => fields.map(field => row[field]))

const lists = ['categories', 'subcategories', 'customers', 'members', 'categories-yearly', 'members-yearly']

test.each(lists)('expense-%s adds up to the same as its sisters, of those whom the reader leads', async slug => {
  const total = async (query: string, caller?: Caller) => sumOf((await ask(slug, query, caller)).reports.data, 'total')
  expect(await total('')).toBe(1000.75)
  // Mona's own 80.25 and Karim's 420.5, without the 500 of Sara.
  expect(await total('', year.mona)).toBe(500.75)
  // Asking for Sara by id does not widen what Mona may see.
  expect(await total(`member_ids[]=${year.sara.id}`, year.mona)).toBe(0)
  // Part of the name is enough, in any case: Lotus has 120.5 + 300.
  expect(await total('client=lot')).toBe(420.5)
  // The range spans 2024 and still finds nothing, so it is not compared with the dates on which
  // the money was spent.
  expect(await total('create_range[]=2024-01-01&create_range[]=2024-12-31')).toBe(0)
})

test('they open to readers of either app, and the sales of the month only to the CRM', async () => {
  const reader = await year.member({ apps: ['expenses'], keys: ['crm_view_reports'] })
  const clerk = await year.member({ apps: ['expenses', 'crm'] })
  const statuses = (caller: Caller) =>
    Promise.all(
      [...lists, 'monthly-stats'].map(async slug => (await caller.get(`modules/crm/reports/expense-${slug}`)).status),
    )
  // This member has the right to read reports but only the expenses app. `monthly-stats` comes
  // last in the list and is the one that insists on the CRM.
  expect(await statuses(reader)).toEqual([...lists.map(() => 200), 403])
  // Having both apps does not replace the right `crm_view_reports`.
  expect(new Set(await statuses(clerk))).toEqual(new Set([403]))
})

test("a customer's subcategories name him only to those who may know him", async () => {
  const answer = await ask('subcategories', `customer_id=${year.lotus.id}`)
  expect(answer.customer.company_name).toBe('Lotus')
  expect(lines(answer, 'parent_name', 'category_name', 'total')).toEqual([
    ['Travel', 'Fuel', 120.5],
    ['Travel', 'Hotels', 300],
  ])
  // An expense without a subcategory keeps its line in the sheet, with an empty second cell.
  expect(
    await download(year.owner, 'modules/crm/reports/expense-subcategories?exportable=excel-ssr&year=2024&client=Palm'),
  ).toEqual([
    ['Category', 'Subcategory', 'Total'],
    ['Hospitality', null, 500],
  ])
  const stranger = await year.member({ apps: ['expenses'], keys: ['crm_view_reports'] })
  // He sees no expenses of Lotus and may not open it, so `customer` is undefined and JSON leaves
  // it out.
  expect(await ask('subcategories', `customer_id=${year.lotus.id}`, stranger)).not.toHaveProperty('customer')
})

test('an expense counts for who has spent it, by category when that is asked for', async () => {
  const { mona, karim, sara } = year
  expect(lines(await ask('members', 'group_by=category'), 'member_id', 'category_name', 'total')).toEqual([
    [mona.id, null, 80.25],
    [karim.id, 'Travel', 420.5],
    [sara.id, 'Hospitality', 500],
  ])
})

test('a page of a year holds all months of its members', async () => {
  const expense = { amount: 7, date: '2025-02-10T12:00:00Z', expense_member_id: year.karim.id }
  await year.owner.post('modules/common/cash/expenses', expense)
  // A page of one counts members, not rows. Karim's two months therefore fit on it, and `total` is
  // 1.
  const answer = await year.owner.get('modules/crm/reports/expense-members-yearly?year=2025&per_page=1')
  expect(answer.body.reports).toMatchObject({ total: 1, last_page: 1 })
  expect(lines(answer.body, 'month', 'total')).toEqual([
    [1, 70],
    [2, 7],
  ])
})

test('the days of a month have their sales, collection and expenses, without drafts', async () => {
  // A moment within the month selects all of it, as days 1 and 15 both appear.
  const { sales, collection, expenses } = await ask('monthly-stats', 'month=2024-03-14T22:00:00.000Z')
  const totals = (days: object) => Object.entries(days).map(([day, { total }]) => `${day}: ${total}`)
  // Days without a figure are absent instead of zero, so the three lists differ in length.
  expect([sales, collection, expenses].map(totals)).toEqual([['1: 1140'], ['15: 390'], ['1: 120.5', '15: 300']])
})
