import { expect, test } from 'vitest'
import { runningBalanceAt } from './balance'
import { amountOf, percentageOf } from './cost-split'

const on = (day: number, debit: number | string, credit = 0) => ({ date: `2026-03-0${day}T10:00:00Z`, debit, credit })

test.each([
  ['a debtor account', [on(1, 100), on(2, 0, 30)], true, [150, 120]],
  ['a creditor account', [on(1, 100), on(2, 0, 30)], false, [-50, -20]],
  ['lines of one moment', [on(1, 10), on(1, 20)], true, [80, 80]],
  ['the latest first, as texts', [on(2, '0.20'), on(1, '0.10')], true, [50.3, 50.1]],
  ['a line without a date', [{ debit: 9 }, on(1, 10)], true, [50, 60]],
])('running balances from 50: %s', (_, lines, isDebtor, balances) =>
  expect(lines.map(line => runningBalanceAt(lines, line, '50', isDebtor))).toEqual(balances),
)

test('a share is rounded to its currency, and no share of nothing is 0%', () => {
  expect(['EGP', 'OMR'].map(currency => amountOf(15, 12.34, currency))).toEqual([1.85, 1.851])
  expect([percentageOf(150, 200), percentageOf(300, 200), percentageOf(5, 0)]).toEqual([75, 100, 0])
})
