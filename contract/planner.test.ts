/*
 * Runs the stock calculation over two years to check how one month's planned entries reach the
 * following January.
 */
import { expect, test } from 'vitest'
import { plannedMonths } from './planner'

const opening = { start_year: 2025, opening_planned_amount: 10, opening_actual_amount: 0 }

test.each([
  ['passes on to the next January', 8, 7],
  ['never falls below 0', 20, 0],
])('an inventory %s', (_, sold, left) => {
  // January starts from the opening 10, so 10 + 5 - 8 leaves 7, while 10 + 5 - 20 would be -5 and
  // is cut to 0.
  const months = plannedMonths(opening, { '2025-1': { purchases_planned_amount: 5, sales_planned_amount: sold } }, 2026)
  expect(Object.keys(months)).toHaveLength(24)
  expect(['2025-1', '2026-1'].map(month => months[month].inventory_planned_amount)).toEqual([left, left])
  expect(months['2026-1'].inventory_actual_amount).toBe(0)
})
