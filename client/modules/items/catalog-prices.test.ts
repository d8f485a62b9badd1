/*
 * Checks how filled-in prices react to a change of currency or rate. The lines are reactive, as in
 * a form, yet `proposePrice` and `renewPrices` must recognise the same line through its proxy.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { reactive } from 'vue'
import { adoptPrices, proposePrice, renewPrices } from './catalog-prices'

test('a price of the catalog follows the currency of its document, and one that was typed does not', () => {
  const [pounds, unknown, dollars] = [1, 0, 48].map(currency_rate => ({ currency: 'USD', currency_rate }))
  const lines = reactive([{ price: 0 }, { price: 0 }, { price: 7 }, { price: 0 }])
  const prices = () => lines.map(({ price }) => price)
  for (const [index, price] of [480, 500, undefined, 0.2].entries())
    if (price) proposePrice(lines[index], 'price', price, pounds)
  // Typing breaks the match with the proposed 500, so this line keeps 9 from here on.
  lines[1].price = 9
  renewPrices(lines, 'price', unknown)
  expect(prices()).toEqual([0, 9, 7, 0])
  renewPrices(lines, 'price', dollars)
  // The catalog price outlives the unknown rate: 480 / 48 gives 10, and 0.2 / 48 gives 0.0042.
  expect(prices()).toEqual([10, 9, 7, 0.0042])
})

test('a price that another document asks follows another currency, but in its own one no other rate', () => {
  setActivePinia(createPinia())
  const [euros, pounds] = [55, 1].map(currency_rate => ({ currency: currency_rate > 1 ? 'EUR' : 'EGP', currency_rate }))
  const lines = reactive([{ price: 10.013 }, { price: 20 }])
  const priceIn = (terms: typeof euros) => {
    renewPrices(lines, 'price', terms)
    return lines[0].price
  }
  adoptPrices(lines, 'price', euros, euros)
  lines[1].price = 21
  // In euros the agreed 10.013 holds even at rate 60. Pounds take 10.013 × 55 = 550.72, and
  // dollars 550.72 / 50 = 11.01.
  expect([{ ...euros, currency_rate: 60 }, pounds, { currency: 'USD', currency_rate: 50 }, euros].map(priceIn)).toEqual(
    [10.013, 550.72, 11.01, 10.013],
  )
  expect(lines[1].price).toBe(21)
})
