/*
 * Checks the row builders of the reports with small hand-made answers. Each test passes only the
 * fields its builder reads and compares the resulting amounts. Translated names appear as their
 * message keys.
 */
import { expect, test } from 'vitest'
import { monthNumbers } from '@/core/helpers/values'
import { cashFlowRows } from './cash-flow'
import { ledgerRows, withNextPage } from './ledger'
import { balanceSheetLines, exportedStatement } from './statement-lines'
import { trialRows, trialTotal } from './trial-balance'

/**
 * Typed as any so that a test can leave out the parts of the server's answer it does not need.
 */
const answer = (data: object): any => ({ data })

test('the balance sheet ends with liabilities, capital and profit together, on the screen and in the export', () => {
  // Both descendants carry the full balance, one at depth 1 and one at depth 2. A sum over all
  // depths would double the section.
  const section = (final_balance: number) => ({
    final_balance,
    descendants: [1, 2].map(depth => ({ code: '1', name: 'Account', depth, final_balance })),
  })
  const [assets, opponents, cnpr, income, expenses] = [13_231.7, 966.7, 11_000, 3280, 2015].map(section)
  const lines = balanceSheetLines(answer({ assets, opponents, cnpr, income, expenses }))
  expect(lines.find(({ name }) => name === 'ga.assets_total')!.amount).toBe(13_231.7)
  // Liabilities 966.7, capital 11,000 and a profit of 3280 - 2015 = 1265 make 13,231.7, the same
  // as the assets.
  expect(exportedStatement(lines).rows.at(-1)).toEqual(['ga.total_income_statement', 13_231.7])
})

test('a final balance stands on the side of its account, also below zero', () => {
  const sides = (total_debit: number, total_credit: number) => ({ total_debit, total_credit })
  const rows = trialRows(
    answer({
      accounts: [
        { id: 1, is_debtor: true },
        { id: 2, is_debtor: false },
        { id: 3, is_debtor: true },
      ],
      balances: {
        1: { startBalance: sides(0.1, 0), finalBalance: sides(0.2, 5) },
        2: { startBalance: sides(0, 0.1), finalBalance: sides(5, 0.2) },
      },
    }),
  )
  // Account 1 has debits of 0.1 + 0.2 and credits of 5, so -4.7 stays on the debit side. Account 2
  // mirrors it. Account 3 has no balances at all and still gets 0. The last pair is the total row.
  expect([...rows, trialTotal(rows)].map(row => [row.final_balance_debit, row.final_balance_credit])).toEqual([
    [-4.7, undefined],
    [undefined, -4.7],
    [0, undefined],
    [-4.7, -4.7],
  ])
})

test('the ledger goes on with the balance of its account, and its subtotals count what is not loaded yet', () => {
  // Without a filter currency the builder reads the currency_ fields, so only those are given
  // here.
  const account = (id: number, is_debtor: boolean, debit: number, credit: number) => ({
    id,
    is_debtor,
    turnover: { debit, credit },
    before_balance: { currency_total_debit: 100, currency_total_credit: 30 },
  })
  const line = (account_id: number, currency_debit: number, currency_credit: number) => ({
    account_id,
    currency_debit,
    currency_credit,
  })
  // The server's total balance is unrelated to the rows on purpose, which shows that it is passed
  // on and not recomputed.
  const totals = { debit: 5, credit: 100, balance: 65 }
  const first = answer({ accounts: [account(1, true, 5, 20)], totals, transactions: { data: [line(1, 5, 0)] } })
  const next = answer({
    accounts: [account(1, true, 5, 20), account(2, false, 0, 80)],
    totals,
    transactions: { data: [line(1, 0, 20), line(2, 0, 80)] },
  })
  // Keeps only rows with a final balance, so headings and gaps fall out.
  const balances = (ledger: typeof first) => ledgerRows(ledger).flatMap(row => row.final_balance ?? [])
  // Opening 100 - 30 = 70, then 75 after the debit of 5. The subtotal is already 70 + 5 - 20 = 55,
  // although the credit is on the next page.
  expect(balances(first)).toEqual([70, 75, 55, 65])
  // Account 1 goes on from 75 to 55 under its one heading. Account 2 grows by credits: it opens at
  // 30 - 100 = -70 and reaches 10.
  expect(balances(withNextPage(first, next))).toEqual([70, 75, 55, 55, -70, 10, 10, 65])
})

test("the year's cash begins with its first opening balance only", () => {
  const monthly = (figure: (month: number) => unknown) =>
    Object.fromEntries(monthNumbers.map(month => [month, figure(month)]))
  // Cash starts at 150 and grows by 7 a month, and each month opens with exactly what the previous
  // one left.
  const rows = cashFlowRows(
    answer({
      treasuryOpeningBalance: monthly(month => 100 + 7 * (month - 1)),
      bankOpeningBalance: monthly(() => 50),
      revenues: monthly(() => ({ treasury: 10, bank: 0 })),
      expenses: monthly(() => ({ treasury: 3, bank: 0 })),
      closingBalances: monthly(month => ({ treasury: 100 + 7 * month, bank: 50 })),
    }),
  )
  // Row 5 is the available cash: 150 + 12 × 10 = 270. Row 9 takes off the expenses of 12 × 3 and
  // gives 234.
  expect([rows[5].total, rows[9].total]).toEqual([270, 234])
  // The closing computed from opening, income and expenses must match the closing balances sent by
  // the server.
  expect(rows[9].months).toEqual(rows[12].months)
})
