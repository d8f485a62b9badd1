/*
 * Checks the three outcomes of `resolveCurrencyRate`: the rate found, 0 when the server has none,
 * and 1 for the own currency without a request.
 */
import { expect, test } from 'vitest'
import { fakeServer } from '../testing/fake-server'
import { resolveCurrencyRate } from './currency-rate'

test('a currency without a rate is not taken for the own one', async () => {
  const rates = 'GET modules/common/resources/currency-exchange-rates'
  fakeServer({ [`${rates}/USD`]: { data: { rate: 50 } }, [`${rates}/CHF`]: { data: null } })
  expect([
    await resolveCurrencyRate('USD'),
    await resolveCurrencyRate('CHF'),
    await resolveCurrencyRate('EGP'),
  ]).toEqual([50, 0, 1])
})
