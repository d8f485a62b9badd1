/*
 * Derives the tax hidden in line prices from an order's own totals, and expects 0 when no line
 * includes tax.
 */
import { expect, test } from 'vitest'
import { subTotal, taxInPrices } from './sales-order'

// The second row is worked out as 114 - 11.4 + 12.6 - 0.9 - 101.7 = 12.6.
test.each([
  [{ tax_included: true }, { tax_total: 14, sales: 114 }, 14],
  [{ tax_included: true }, { tax_total: 12.6, discount_total: 11.4, extra_tax_amount: 0.9, sales: 101.7 }, 12.6],
  [{}, { tax_total: 15.96, sales: 129.96 }, 0],
])('a line %o in an order %o holds a tax of %f, without which the foot does not add up', (line, order, tax) => {
  const printed = { items: [{ price: 114, quantity: 1, ...line }], ...order }
  expect(subTotal(printed.items)).toBe(114)
  expect(taxInPrices(printed)).toBe(tax)
})
