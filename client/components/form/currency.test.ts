import { expect, it, vi } from 'vitest'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import { currencyRules } from './currency-rules'
import CurrencyCell from './CurrencyCell.vue'

it('lets no document be saved at the rate of the currency before', async () => {
  let answer: ((rate: object) => void) | undefined
  fakeServer({
    'GET resources/currencies': { data: { USD: { code: 'USD' } } },
    'GET modules/common/resources/currency-exchange-rates/USD': () => new Promise(resolve => (answer = resolve)),
  })
  const values = { currency: 'EGP', currency_rate: 1 }
  const mayBeSaved = () => currencyRules.rate(values.currency, values)
  const { root } = mount(CurrencyCell, { form: { values, validation: {} } })
  expect(mayBeSaved()).toBe(true)

  const picker = root.querySelector<HTMLElement>('.n-base-selection')!
  const press = (key: string) => picker.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  picker.click()
  await vi.waitFor(() => {
    press('ArrowDown')
    press('Enter')
    expect(values.currency).toBe('USD')
  })
  await vi.waitFor(() => expect(answer).toBeDefined())
  expect(mayBeSaved()).toBe(false)
  answer!({ data: { rate: 50 } })
  await vi.waitFor(() => expect(values.currency_rate).toBe(50))
})
