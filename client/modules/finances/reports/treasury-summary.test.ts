/*
 * Checks the treasury totals with and without a balance before the period.
 */
import { expect, test } from 'vitest'
import { treasurySummary } from './treasury-summary'

// With null, the opening balance of 1000 is taken out of the debit: 1500 - 1000 = 500, and 1000 +
// 500 - 200 = 1300. The text '0.00' is a real balance, so the debit stays 1500.
test.each([
  [null, { opening: 1000, debit: 500, credit: 200, final: 1300 }],
  ['700.00', { opening: 700, debit: 1500, credit: 200, final: 2000 }],
  ['0.00', { opening: 0, debit: 1500, credit: 200, final: 1300 }],
])('with a balance before of %s', (finalStartBalance, summary) => {
  const figures = {
    finalBalanceStatement: { total_debit: 1500, total_credit: 200 },
    treasury: { opening_balance: 1000 },
  }
  expect(treasurySummary({ ...figures, finalStartBalance } as any)).toEqual(summary)
})
