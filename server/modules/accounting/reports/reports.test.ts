/*
 * Runs the accounting reports against a freshly created company and compares them with figures
 * that can be worked out by hand. `withBooks` supplies that company with `add`, which creates
 * records over the API, and `book`, which posts journals directly as the owner. The tests then
 * read the reports over HTTP with different filters. The figures of the overview are the
 * exception: `addedFigures` is called directly, without a database.
 */
import { onClock } from '@contract/time-zones'
import { expect, test } from 'vitest'
import { asOwner } from '../../../core/callers'
import { agreeingStatements } from '../../../testing/statements'
import { company } from '../../../testing/suite'
import { credit, debit, postJournal, type Line, type Posting } from '../../books'
import { addedFigures } from './trade'

const reports = 'modules/ga/reports'
/**
 * The journals below are dated relative to this year, so the period, the year before and the year
 * after keep their roles whenever the tests run.
 */
const year = Number(onClock(new Date(), 'Africa/Cairo').day.slice(0, 4))
const thisYear = `date_range[]=${year}-01-01&date_range[]=${year}-12-31`

const withBooks = async () => {
  const here = await company()
  const add = async (path: string, body: object) =>
    (await here.owner.post(`modules/${path}`, body)).body.data.id as number
  // Counts up before each posting, so that every journal has a source id of its own: 1, 2, 3 and
  // so on.
  let last = 0
  const book = (date: string, lines: Line[], more?: Partial<Posting>) =>
    asOwner(here, context =>
      postJournal(context, { type: 'Test', id: ++last }, 'invoice', { date: new Date(date), lines, ...more }),
    )
  return { ...here, add, book }
}

test('statements follow branch, cost center and period, and agree whatever they follow', async () => {
  const here = await withBooks()
  const { add, book } = here
  const giza = await add('common/resources/branches', { name: 'Giza' })
  const shops = await add('ga/cost-centers', { name: 'Shops', code: '1', is_primary: true })
  const north = await add('ga/cost-centers', { name: 'North', code: '11', parent_id: shops })
  const south = await add('ga/cost-centers', { name: 'South', code: '12', parent_id: shops })
  const loans = await add('ga/accounts', { name: 'Loans', is_branch: 0, is_debtor: false })
  const loan = await add('ga/accounts', { name: 'Loan', is_branch: 1, parent_id: loans, branch_id: giza })
  // They add up to 75 percent. Of the 400 booked below, North bears 100 and South 200, Shops has
  // 300 through the two, and the last 100 belong to no center.
  const centers = [
    { center_id: north, percentage: 25 },
    { center_id: south, percentage: 50 },
  ]
  await book(`${year - 1}-06-01`, [debit('walkIn', 1000.1), credit('sales', 1000.1)])
  await book(`${year}-02-01`, [debit('general', 400, { centers }), credit('walkIn', 400)])
  await book(`${year}-03-01`, [debit('walkIn', 70.2), credit(loan, 70.2)], { branch_id: giza })
  // The first moment of the next year: outside `thisYear`, but counted where no period is given.
  await book(`${year + 1}-01-01T00:00:00Z`, [debit('returns', 5), credit('walkIn', 5)])

  const stated = (filters: string) => agreeingStatements(here, filters)
  // Assets are 1000.1 - 400 + 70.2 = 670.3. The sale of last year is no profit of this period any
  // more but capital, as retained earnings.
  expect(await stated(thisYear)).toEqual({ assets: 670.3, liabilities: 70.2, capital: 1000.1, profit: -400 })
  // Without a period nothing lies before it, so capital is 0 and profit is 1000.1 - 400 - 5 =
  // 595.1.
  expect(await stated('')).toEqual({ assets: 665.3, liabilities: 70.2, capital: 0, profit: 595.1 })
  expect(await stated(`branch_id=${giza}`)).toEqual({ assets: 70.2, liabilities: 70.2, capital: 0, profit: 0 })
  for (const [center, profit] of [
    [north, -100],
    [shops, -300],
    ['all', -400],
  ])
    expect(await stated(`${thisYear}&cost_center_id=${center}`)).toMatchObject({ profit })
})

test('the ledger is narrowed to an account, a currency and a member', async () => {
  const { owner, member, book } = await withBooks()
  await book(`${year - 1}-06-01`, [debit('walkIn', 2), credit('sales', 2)], { currency: 'USD', rate: 50 })
  await book(`${year}-02-01`, [debit('walkIn', 3), credit('sales', 3)], { currency: 'USD', rate: 51 })
  await book(`${year}-01-15`, [debit('walkIn', 7), credit('shipping', 7)])
  const read = async (filters: string) => (await owner.get(`${reports}/ledger?${thisYear}&${filters}`)).body.data
  const [assets] = (await owner.get(`${reports}/accounts-trial-balance?account_id=-1`)).body.data.accounts

  // The balance before the period is 2 × 50 = 100, and 3 × 51 = 153 follows within it. Rows come
  // by date: the 7 of January, though booked last, stands first.
  expect(await read(`account_id=${assets.id}`)).toMatchObject({
    accounts: [{ code: '1230', before_balance: { currency_total_debit: 100 } }],
    transactions: {
      data: [{ currency_debit: 7 }, { currency_debit: 153, journal: { member: { name: 'Mona Adel' } } }],
    },
  })
  // With a currency the amounts are in that currency, 2 and 3 dollars, and the 7 without a
  // currency drops out.
  expect(await read('currency=USD')).toMatchObject({
    accounts: [{ before_balance: { total_debit: 2 } }, { before_balance: { total_credit: 2 } }],
    transactions: { data: [{ debit: 3 }, { credit: 3 }] },
  })
  expect(await read(`member_id=${(await member()).id}`)).toMatchObject({ accounts: [], transactions: { total: 0 } })
})

test('the cash flow carries each month into the next, by the clock of the caller', async () => {
  const { owner, add, book } = await withBooks()
  const opened = { name: 'Box', currency: 'EGP', opening_balance: 500, opening_balance_date: `${year - 1}-05-01` }
  const type = 'App\\Models\\Tenancy\\Common\\Treasury'
  const box = { type, id: await add('common/resources/treasuries', opened) }
  // A new cash box brings 200, and gets 50 of the old one. That is no collection.
  const second = { ...opened, name: 'Till', opening_balance: 200, opening_balance_date: `${year}-05-02` }
  const till = { type, id: await add('common/resources/treasuries', second) }
  await book(`${year}-05-10`, [debit(till, 50), credit(box, 50)])
  // With the offset sent below, the caller's clock is two hours ahead and shows one o'clock on 1
  // February, so the 80.1 is revenue of month 2.
  await book(`${year}-01-31T23:00:00Z`, [debit(box, 80.1), credit('sales', 80.1)])
  await book(`${year}-03-10`, [debit('general', 30), credit(box, 30)])
  await book(`${year + 1}-03-10`, [debit('general', 1), credit(box, 1)])
  // The chain is 500 + 80.1 = 580.1, less 30 is 550.1, plus the 200 of the new box is 750.1. Those
  // 200 are in May's opening balance already. The transfer of 50 cancels out, and the expense of
  // next year leaves month 12 alone.
  expect((await owner.get(`${reports}/cash-flow`, { 'client-timezone-offest': '-120' })).body.data).toMatchObject({
    treasuryOpeningBalance: { 1: 500, 2: 500, 3: 580.1, 4: 550.1, 5: 750.1, 12: 750.1 },
    revenues: { 1: { treasury: 0 }, 2: { treasury: 80.1, bank: 0 }, 5: { treasury: 0 } },
    expenses: { 3: { treasury: 30 }, 5: { treasury: 0 } },
    closingBalances: { 2: { treasury: 580.1 }, 5: { treasury: 750.1 }, 12: { treasury: 750.1 } },
  })
})

test('the overview adds up what several apps have sold and bought', () => {
  const told = [
    { sales: 100.1, salesDue: 40 },
    { sales: 20.2, purchasesQty: 3, purchasesWorth: 30, purchasesCurrencies: [{ currency: 'EGP', total: 30 }] },
    { purchasesQty: 1, purchasesWorth: 50, purchasesCurrencies: [{ currency: 'EGP', total: 50 }] },
  ]
  // The average cost is (30 + 50) / (3 + 1) = 20, weighted by quantity. A figure that no app tells
  // is 0.
  expect(addedFigures(told)).toMatchObject({
    sales: 120.3,
    salesDue: 40,
    bouncesTotal: 0,
    purchasesAvgCost: 20,
    purchasesCurrencies: [{ currency: 'EGP', total: 80 }],
  })
})

test("the statements open with the finances' right, the overview with its own", async () => {
  const { member } = await company()
  const statements = [
    'accounts-trial-balance',
    'income-statement',
    'balance-sheet',
    'ledger',
    'tax-details',
    'cash-flow',
  ]
  for (const [key, open] of [
    ['gf_view_reports', statements],
    ['ga_view_reports', ['overview']],
  ] as const) {
    const reader = await member({ apps: ['ga'], keys: [key] })
    // Both directions are checked: a key opens its own reports and gets 403 for the others.
    for (const name of [...statements, 'overview'])
      expect((await reader.get(`${reports}/${name}`)).status, name).toBe(open.some(own => own === name) ? 200 : 403)
  }
})
