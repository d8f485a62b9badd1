/*
 * Checks how sales rows are summed up and how the days of a period are counted.
 */
import { expect, test } from 'vitest'
import { dayCount, salesFigures } from './figures'

test('sales are parted by how they are paid', () => {
  // The sales are 100.1, 1001, 10010 and 100100. Without the first, the cash row, 111111 remains.
  const rows = (['cash', 'installment', 'supply_order', 'bank_fund'] as const).map((payment_type, index) => ({
    payment_type,
    country_code: 'EG',
    sales_amount: 100.1 * 10 ** index,
    returned_amount: 1,
    total_cost: 60,
    profit: 30,
    due_amount: index,
  }))
  const figures = salesFigures(rows)
  expect(figures).toMatchObject({ total: 111_211.1, nonCash: 111_111, grossProfit: 120, due: 6 })
  const { total, returned, cashCost, installmentCost, tax, grossProfit } = figures
  expect(total - returned - cashCost - installmentCost - tax).toBeCloseTo(grossProfit)
})

// Only whole days count: the year gives 364 and a rest. A single day gives 0, which is raised to
// 1.
test.each([
  [['2025-01-01T00:00:00', '2025-12-31T23:59:59'], 364],
  [['2025-03-01T00:00:00', '2025-03-01T23:59:59'], 1],
  [null, 30],
])('the period %j counts %i days', (range, days) => expect(dayCount(range)).toBe(days))
