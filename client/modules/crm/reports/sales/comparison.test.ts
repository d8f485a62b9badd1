/*
 * Checks the figures of two compared years and the months that a period covers.
 */
import { expect, test } from 'vitest'
import { monthsOf } from '../sales-figures'
import { compareYears, figureNames, type Figures } from './comparison'

/**
 * The keys have no leading zero in the month, as `compareYears` builds them. In 2026 there is only
 * an expense, in February.
 */
const totals = {
  targets: { '2025-1': { total: 1000 } },
  sales: { '2025-1': { total: 1150, total_tax: 150 } },
  collection: { '2025-1': { total: 900 } },
  expenses: { '2025-1': { total: 300 }, '2025-2': { total: 100 }, '2026-2': { total: 50 } },
}
/**
 * A dash stands both for a rate of null and for a figure that has none.
 */
const read = (figures: Figures) =>
  figureNames.map(name => `${figures[name].value} ${figures[name].rate?.toFixed(2) ?? '-'}`).join(', ')

// With four periods, columns 0 to 3 are periods and column 4 is the whole year. In the last case
// the profit goes from 500 to -50, which is a change of -550 or -110 percent.
test.each([
  [true, 'start_year', 0, '1000 -, 1150 115.00, 900 90.00, 300 -, 600 66.67'],
  [false, 'start_year', 0, '1000 -, 1000 100.00, 750 75.00, 300 -, 450 60.00'],
  [true, 'start_year', 4, '1000 -, 1150 115.00, 900 90.00, 400 -, 500 55.56'],
  [true, 'compare', 0, '-1000 -, -1150 -, -900 -, -300 -, -600 -'],
  [true, 'compare', 1, '0 -, 0 -, 0 -, -50 -, 50 -50.00'],
  [true, 'compare', 4, '-1000 -100.00, -1150 -100.00, -900 -100.00, -350 -, -550 -110.00'],
] as const)('with tax %s, %s in column %i is %s', (withTax, block, column, figures) => {
  expect(read(compareYears(totals, [2025, 2026], 4, withTax)[block][column])).toBe(figures)
})

// Both end months count, whatever the day. The last period touches 18 months and is cut after the
// first twelve.
test.each([
  ['2025-03-15', '2025-05-10', 3, '2025-05'],
  ['2025-11-25', '2025-12-20', 2, '2025-12'],
  ['2025-01-01', '2025-12-31T23:59', 12, '2025-12'],
  ['2025-02-01', '2026-07-31', 12, '2026-01'],
])('the curves from %s to %s have %i months', (from, to, length, last) => {
  const months = monthsOf([from, to])
  expect([months.length, months.at(-1)]).toEqual([length, last])
})
