/*
 * Checks the money arithmetic of order lines with figures worked out by hand. Most cases change
 * one shared line and one shared set of terms, so a change to either moves the expected numbers of
 * several tests.
 */
import { expect, test } from 'vitest'
import {
  isBelowPriceFloor,
  lineFigures,
  lineShares,
  orderTotals,
  recalculateSalesOrderLines,
  withFreeUnits,
  type LineEntry,
  type OrderTerms,
} from './sales-orders'

const terms: OrderTerms = { discount_type: 'percentage', tax_type: 'percentage', currency_rate: 2 }
/**
 * Gross is 100 × 2 = 200, less 10% is 180, and 14% of that is 25.2.
 */
const line = { currency_price: 100, quantity: 2, discount_value: 10, tax_value: 14 }

// Amounts stay unrounded (180 / 1.14 = 157.8947…), hence `closeTo`, while the tax is rounded first
// and then doubled by the rate of 2.
test.each<[string, LineEntry, Partial<OrderTerms>, [discount: number, amount: number, tax: number]]>([
  ['tax on top', {}, {}, [20, 180, 25.2]],
  ['tax in the price', { tax_included: true }, {}, [20, 180 / 1.14, 22.11]],
  ['a flat discount', {}, { discount_type: 'flat_rate' }, [10, 190, 26.6]],
  ['nothing to pay', { discount_value: 100 }, {}, [200, 0, 0]],
  [
    'values that the order has switched off',
    { tax_included: true },
    { discount_type: 'no', tax_type: 'no' },
    [0, 200, 0],
  ],
])('a line with %s', (_, entry, other, [discount, amount, tax]) =>
  expect(lineFigures({ ...line, ...entry }, { ...terms, ...other })).toMatchObject({
    currency_discount_total: discount,
    currency_total_amount: expect.closeTo(amount, 8),
    currency_tax_total: tax,
    tax_total: tax * 2,
  }),
)

test('prices that hold their tax are paid as they stand, and shares leave nothing over', () => {
  const lines = Array(3).fill({ ...line, tax_included: true })
  // 3 × 180 = 540 is paid, of which 540 / 1.14 = 473.68 is the subtotal.
  expect(orderTotals(lines, terms)).toEqual({ discount: 60, subtotal: 473.68, tax: 66.32, withheld: 0, total: 540 })
  // Shares are differences of rounded running sums, so the middle one takes the leftover:
  // 0.666666666667 − 0.333333333333.
  expect(lineShares(lines, terms)).toEqual([0.333333333333, 0.333333333334, 0.333333333333])
})

test('the tax is rounded once for the whole order, as on its invoice', () => {
  // Each line has 1.4252 of tax. Three times the rounded 1.43 would be a cent more than on the invoice.
  const lines = Array(3).fill({ currency_price: 10.18, quantity: 1, tax_value: 14 })
  // 14% of 30.54 is 4.2756.
  expect(orderTotals(lines, terms)).toMatchObject({ subtotal: 30.54, tax: 4.28, total: 34.82 })
  // The three must add up to 4.28, so one line gets a cent less.
  expect(recalculateSalesOrderLines(lines, terms).map(line => line.currency_tax_total)).toEqual([1.43, 1.42, 1.43])
})

test('what goods have cost is the same in every currency, also while the rate is being looked up', () => {
  const picked = { quantity: 1, currency_price: 2, currency_cost: 60, currency_rate: 1 }
  const costs = [0, 50, 40].reduce<LineEntry[]>(
    (lines, currency_rate) => recalculateSalesOrderLines(lines, { ...terms, currency_rate }),
    [picked],
  )
  // At rate 0 the line keeps its own rate of 1, so the cost of 60 survives, and 60 / 40 = 1.5.
  expect(costs).toMatchObject([{ currency_cost: 1.5, cost: 60 }])
})

test('free units cost nothing', () =>
  expect(withFreeUnits({ quantity: 2, currency_price: 90 }, 1)).toEqual({ quantity: 3, currency_price: 60 }))

test('nothing falls below the lowest price because it was rounded in foreign money', () => {
  const dollars = { ...terms, currency: 'USD', currency_rate: 48.6 }
  const isBelow = (currency_price: number) => isBelowPriceFloor({ currency_price, quantity: 1 }, dollars, 510, 100)
  // 510 / 48.6 is 10.4938…, so 10.49 passes although it converts back to only 509.81.
  expect([10.49, 10.48].map(isBelow)).toEqual([false, true])
})
