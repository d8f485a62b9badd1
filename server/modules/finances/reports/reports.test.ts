/*
 * Runs the finance reports against a test company and compares them with figures that can be
 * worked out by hand. The shared setup books one treasury whose balance goes from 1,000 to
 * 1,200.10, then to 0 and at last to 70. A test can therefore pick a period in which the treasury
 * is not yet open, full, emptied or refilled, and read it through several reports. The last test
 * adds checks on top, so its totals build on the 270.10 of income that the setup has already
 * booked.
 */
import { expect, test } from 'vitest'
import { company } from '../../../testing/suite'

const finances = 'modules/general-finances'
const between = (from: string, to: string) => `date_range[]=2025-${from}&date_range[]=2025-${to}`

/** A treasury that opens in February with 1,000, is emptied in March and receives 70 in April. */
const withTreasury = async () => {
  const here = await company()
  const add = async (path: string, body: object) => (await here.owner.post(path, body)).body.data
  const opened = { name: 'Box', currency: 'EGP', opening_balance: 1000, opening_balance_date: '2025-02-01T10:00:00Z' }
  const { id } = await add('modules/common/resources/treasuries', opened)
  // `more` is spread last, so a test can add fields such as the method and due date of a check or
  // replace the defaults.
  const move = (kind: string, day: string, amount: number, more = {}) =>
    add(`${finances}/${kind}`, { treasury_id: id, amount, paid_at: `2025-${day}T10:00:00Z`, ...more })
  await move('revenues', '03-01', 200.1, { notes: 'Scrap' })
  await move('expenses', '03-05', 1200.1)
  await move('revenues', '04-01', 70)
  const read = async (name: string, query = '') => (await here.owner.get(`${finances}/reports/${name}?${query}`)).body
  return { ...here, id, move, read }
}

test('a treasury statement tells an emptied treasury from one that has just opened', async () => {
  const { id, read } = await withTreasury()
  const statement = (range: string) => read('treasury-statement', `treasury_id=${id}&${range}`)
  expect(await statement(between('01-01', '03-02'))).toMatchObject({
    finalStartBalance: null,
    finalBalanceStatement: { total_debit: 1200.1, total_credit: 0 },
    transactions: { transactions: { data: [{ debit: 1000 }, { journal: { source: { notes: 'Scrap' } } }] } },
  })
  // The lines before April add up to nothing (1000 + 200.10 - 1200.10), but they exist, so the
  // start is '0.00' and not null.
  expect((await statement(between('04-01', '04-30'))).finalStartBalance).toBe('0.00')
  // In January the opening line is still ahead and not among the period's debits, so the start is
  // '0.00' here as well.
  expect((await statement(between('01-01', '01-31'))).finalStartBalance).toBe('0.00')
  // May has no lines to take a start balance from, so it comes from the total of everything
  // earlier.
  expect(await statement(between('05-01', '05-31'))).toMatchObject({
    finalStartBalance: '70.00',
    transactions: { startBalance: 70 },
  })
  // The second page starts where the first two lines end: 1000 + 200.10.
  expect((await statement('per_page=2&page=2')).transactions.startBalance).toBe(1200.1)
})

test('the wallets hold the same in their statement and on the dashboard, the opening balance counted once', async () => {
  const { read } = await withTreasury()
  for (const [range, held] of [
    ['', 70],
    [between('01-01', '01-31'), 0],
    [between('02-01', '03-02'), 1200.1],
    [between('03-03', '04-30'), 70],
  ] as const) {
    const { accounts, accountData } = await read('wallet-balance-statement', `wallet_type=treasury&${range}`)
    const [{ id, targetable }] = accounts.data
    const { start_balance, balance } = accountData[id]
    // From 3 March this is 1000 + 200.10 + 70 - 1200.10 = 70, and in January 1000 - 1000 = 0. The
    // sum is made in floating point, hence the comparison with a tolerance.
    expect(targetable.opening_balance + start_balance + balance.total_debit - balance.total_credit).toBeCloseTo(held)
    // Debits of 1,000 or more would mean that the opening line is counted as a movement too.
    expect(balance.total_debit).toBeLessThan(1000)
    expect((await read('overview', range)).currenciesTotals).toMatchObject([{ currency: 'EGP', total_amount: held }])
  }
})

test("a wallet's lines are grouped by the account on their other side, or by their kind", async () => {
  const { id, read } = await withTreasury()
  const groups = (type: string, range = '') =>
    read('wallet-category-statement', `wallet_type=treasury&wallet_id=${id}&transaction_type=${type}&${range}`)
  // The start balance of the group is the revenue of March, which lies before the period.
  expect(await groups('revenue', between('04-01', '04-30'))).toMatchObject([
    { name: 'Other Income', start_balance: 200.1, total_debit: 70, is_debtor: true },
  ])
  expect(await groups('expense')).toMatchObject([{ name: 'General Expenses', total_credit: 1200.1, is_debtor: false }])
  expect((await groups('all')).map((group: any) => group.name)).toEqual([
    'Opening Balances',
    'Other Income',
    'General Expenses',
  ])
  expect((await groups('types')).map((group: any) => group.name)).toEqual([
    'Treasury Opening Balance',
    'Receivable',
    'Expense',
  ])
  // Plain objects inherit a property of this name, so a bare lookup by key would find something
  // instead of refusing the type.
  expect((await groups('constructor')).errors).toHaveProperty('transaction_type')
})

test('checks are listed by state and collection date, canceled ones not at all, and only to those with the right', async () => {
  const { id, owner, member, move, read } = await withTreasury()
  const check = (amount: number, due_date: string) =>
    move('revenues', '05-01', amount, { method: 'check', check_status: 'under_collect', due_date })
  await check(30, '2025-06-01')
  await owner.post(`${finances}/revenues/${(await check(10, '2025-07-01')).id}/collect`)
  await owner.post(`${finances}/revenues/cancel/${(await check(20, '2025-08-01')).id}`)
  const amounts = async (query: string) =>
    (await read('under-collection-checks', query)).data.map((row: any) => row.amount)
  expect(await amounts('')).toEqual([10, 30])
  const incomes = await read(
    'wallet-category-statement',
    `wallet_type=treasury&wallet_id=${id}&transaction_type=revenue`,
  )
  // 200.10 + 70 + 10: of the three checks only the collected one counts as income.
  expect(incomes).toMatchObject([{ name: 'Other Income', total_debit: 280.1 }])
  expect(await amounts('sort_by=amount&sort_desc=desc')).toEqual([30, 10])
  expect(await amounts('collect_status=uncollected')).toEqual([30])
  // The three checks were entered with the same day in May, so this range can match only their due
  // dates.
  expect(await amounts(between('07-01', '08-31'))).toEqual([10])
  expect((await owner.get('modules/ga/reports/overview')).body.underCollectChecks.data).toMatchObject([
    { amount: 30, treasury: { name: 'Box' } },
  ])

  // The right to view revenues does not open any of these reports.
  const cashier = await member({ apps: ['general-finances'], keys: ['gf_view_revenues'] })
  for (const name of [
    'overview',
    'under-collection-checks',
    'treasury-statement',
    'wallet-balance-statement',
    'wallet-category-statement',
  ])
    expect((await cashier.get(`${finances}/reports/${name}`)).status, name).toBe(403)
})
