/*
 * Mounts the currency controls against a faked server and checks which rate reaches the form's
 * values or the listener for `updated:exchangeRate`. The first test holds the server's answer
 * back, to look at the moment between a chosen currency and its known rate. The other two answer
 * with no currencies and type a rate by hand, one beside the select and one in a dialog.
 */
import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import CurrencySelect from '../select/CurrencySelect.vue'
import { currencyRules } from './currency-rules'
import CurrencyCell from './CurrencyCell.vue'

it('lets no document be saved at the rate of the currency before', async () => {
  let answer: ((rate: object) => void) | undefined
  fakeServer({
    'GET resources/currencies': { data: { USD: { code: 'USD' } } },
    'GET modules/common/resources/currency-exchange-rates/USD': () => new Promise(resolve => (answer = resolve)),
  })
  const values = { currency: 'EGP', currency_rate: 1 }
  // Reads `values` anew at each call. A rate of 1 passes, since 1 > 0, and a rate that the control
  // sets later is seen too.
  const mayBeSaved = () => currencyRules.rate(values.currency, values)
  const { root } = mount(CurrencyCell, { form: { values, validation: {} } })
  expect(mayBeSaved()).toBe(true)

  const picker = root.querySelector<HTMLElement>('.n-base-selection')!
  const press = (key: string) => picker.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  picker.click()
  // The options come from a request, so the keys are pressed again until the currency is chosen.
  await vi.waitFor(() => {
    press('ArrowDown')
    press('Enter')
    expect(values.currency).toBe('USD')
  })
  // `answer` is set when the rate is requested, so calling it any earlier would fail.
  await vi.waitFor(() => expect(answer).toBeDefined())
  expect(mayBeSaved()).toBe(false)
  answer!({ data: { rate: 50 } })
  await vi.waitFor(() => expect(values.currency_rate).toBe(50))
})

it('lets the user type a rate for a currency that has none', async () => {
  fakeServer({ 'GET resources/currencies': { data: {} } })
  const rated = vi.fn()
  const { root } = mount(CurrencySelect, {
    modelValue: 'CHF',
    exchangeRate: true,
    rateUpdate: true,
    initExchangeRate: 0,
    'onUpdated:exchangeRate': rated,
  })
  const field = root.querySelector<HTMLInputElement>('.number-input input')!
  // Typed in two steps, but reported once, at the `change` event: [[55]], not 5 and then 55.
  for (const value of ['5', '55']) {
    Object.assign(field, { value }).dispatchEvent(new Event('input'))
    await nextTick()
  }
  field.dispatchEvent(new Event('change'))
  expect(rated.mock.calls).toEqual([[55]])
})

it('takes a rate as it is typed, however small, and none that is not above 0', async () => {
  fakeServer({ 'GET resources/currencies': { data: {} } })
  const rated = vi.fn()
  const given = { modelValue: 'NGN', exchangeRate: true, rateUpdate: true, 'onUpdated:exchangeRate': rated }
  const { root } = mount(CurrencySelect, given)
  root.querySelector<HTMLElement>('button')!.click()
  await vi.waitFor(() => expect(document.querySelector('.n-dialog')).toBeTruthy())
  const dialog = document.querySelector('.n-dialog')!
  const confirm = dialog.querySelector<HTMLButtonElement>('[type=submit]')!
  const type = async (value: string) => {
    Object.assign(dialog.querySelector('input')!, { value }).dispatchEvent(new Event('input'))
    await nextTick()
  }
  for (const wrong of ['0', '-1', '']) {
    await type(wrong)
    expect(confirm.disabled).toBe(true)
  }
  await type('0.0031')
  confirm.click()
  expect(rated).toHaveBeenCalledWith(0.0031)
})
