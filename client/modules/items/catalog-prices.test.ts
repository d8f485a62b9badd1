import { expect, test } from 'vitest'
import { reactive } from 'vue'
import { proposePrice, renewPrices } from './catalog-prices'

test('a price of the catalog follows the currency of its document, and one that was typed does not', () => {
  const [pounds, unknown, dollars] = [1, 0, 48].map(currency_rate => ({ currency: 'USD', currency_rate }))
  const lines = reactive([{ price: 0 }, { price: 0 }, { price: 7 }, { price: 0 }])
  const prices = () => lines.map(({ price }) => price)
  for (const [index, price] of [480, 500, undefined, 0.2].entries())
    if (price) proposePrice(lines[index], 'price', price, pounds)
  lines[1].price = 9
  renewPrices(lines, 'price', unknown)
  expect(prices()).toEqual([0, 9, 7, 0])
  renewPrices(lines, 'price', dollars)
  expect(prices()).toEqual([10, 9, 7, 0.0042])
})
