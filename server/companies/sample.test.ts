import { sql, type SQL } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { asOwner } from '../core/callers'
import { endpoints } from '../modules'
import { expectSoundBooks, rowsOf } from '../testing/books'
import { monthAgo, since, today } from '../testing/proof'
import { proofs } from '../testing/proofs'
import { sampleCompany } from '../testing/sample'
import { actor } from './actor'

const company = await sampleCompany()
const rows = (query: SQL) => asOwner(company, context => rowsOf(context, query))
const owner = actor(company, () => asOwner(company, async ({ user }) => user!.id))
const ask = (path: string) => owner.get(`modules/${path}`)

test('its books are sound', () => expectSoundBooks(company))

test('it makes a modest profit, and one in most months', async () => {
  const months = await rows(sql`
    select sum(currency_credit - currency_debit) as profit
    from journal_lines join accounts on accounts.id = account_id
    where code ~ '^[45]' and date < date_trunc('month', now()) group by date_trunc('month', date)`)
  expect(months.filter(({ profit }) => profit > 0).length).toBeGreaterThanOrEqual(9)

  const { sales, profitNetAmount } = await ask('ga/reports/overview')
  expect(profitNetAmount / sales).toBeGreaterThan(0.03)
  expect(profitNetAmount / sales).toBeLessThan(0.15)
})

test('nearly all orders are invoiced, and a few debts are overdue', async () => {
  const { totalSales, totalOverDue } = await ask('invoices/reports/dashboard')
  const [{ ordered }] = await rows(sql`select sum(sales) as ordered from sales_orders`)
  expect(ordered / totalSales).toBeCloseTo(1, 1)
  expect(totalOverDue / totalSales).toBeGreaterThan(0.01)
  expect(totalOverDue / totalSales).toBeLessThan(0.1)
})

test('no treasury or bank account is ever overdrawn, and nothing has happened in the future', async () => {
  const overdrawn = sql`select * from (
    select name, date, sum(debit - credit) over (partition by account_id order by date) as balance
    from journal_lines join accounts on accounts.id = account_id where code ~ '^12[12]'
  ) days where balance < 0`
  expect(await rows(overdrawn)).toEqual([])
  expect(await rows(sql`select auditable_type, created_at from audits where created_at > now()`)).toEqual([])
})

const year = today.slice(0, 4)

/**
 * What the reports' pages ask for when they open, with a choice made where a page waits for one. All other reports are
 * read for all time.
 */
const openings: [RegExp, string][] = [
  ...proofs.flatMap(({ openings = [] }) => openings),
  [/daily-overview|daily-timeline/, `date=${today}`],
  [/dated-actions|clients-daily-tag/, since(today)],
  [/visit-overview|planned-visit-|expense-monthly/, `month=${today}`],
  [/yearly-sales-statistics|member-monthly-/, since(monthAgo)],
  [/detailed-settles/, since(`${today.slice(0, 8)}01`, 'collect_date_range')],
  [/monthly-sales-compare/, `start_year=${+year - 1}&end_year=${year}`],
  [/-yearly|expectation-statistics|members-monthly/, `year=${year}&date_year=${year}`],
  [
    /s-monthly-sales|\/marketing-agency-sales|crm\/reports\/dashboard|trial-balance|balance-sheet/,
    since(`${year}-01-01`),
  ],
  [/clients-daily-referral/, 'marketing_provider=Bright Ads&marketing_providers[]=Bright Ads'],
  [/item-history|warehouse-items-history/, 'warehouse_id=1&item_id=1'],
  [/serial-history/, 'serial_number=LAP14-1001'],
  [/treasury-statement|wallet-/, 'treasury_id=1&wallet_type=treasury&wallet_id=1&transaction_type=revenue'],
]

const noFigure = /(^|_)(id|page|month|year|day|from|to)$/
const hasFigure = (value: unknown): boolean =>
  value && typeof value === 'object'
    ? Object.entries(value).some(([key, inner]) => !noFigure.test(key) && hasFigure(inner))
    : typeof value === 'number' && value !== 0
const isEmpty = (answer: any) =>
  [answer, ...Object.values(answer)].some(part => part?.current_page && !part.total) ||
  !(hasFigure(answer) || answer.length)

test('no dashboard or report opens empty', async () => {
  const reports = endpoints.filter(({ method, path }) => method === 'GET' && /\/reports\/[^{]+$/.test(path))
  expect(reports.length).toBeGreaterThan(100)
  const empty = []
  for (const { path } of reports) {
    const [, query = ''] = openings.find(([pattern]) => pattern.test(path)) ?? []
    if (isEmpty(await owner.get(`${path}?${query}`))) empty.push(path)
  }
  expect(empty).toEqual([])
})
