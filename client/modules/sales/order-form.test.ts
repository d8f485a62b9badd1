/*
 * Mounts the real order form against a fake server and checks the totals it shows and the body it
 * posts. The reading of imported sheets is tested directly, without the form. The test of a
 * repeated order does both: it compares the copied values first, then opens the form with them to
 * see that the total follows from them.
 */
import { modelClass } from '@contract/models'
import { expect, test, vi } from 'vitest'
import { h, nextTick, shallowRef } from 'vue'
import { installMixin } from '@/core/mixin'
import { useAuthStore } from '@/core/stores/auth'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import SalesOrderForm from './components/SalesOrderForm.vue'
import { againOf } from './hand-offs'
import { importedRows } from './order-lines'

// A discount of 50 in money must not turn into 50 percent when the kind changes, so the order's
// value and those of both lines have to go back to 0.
test('another kind of discount begins at nothing, also in lines with one of their own', async () => {
  const server = fakeServer({ 'POST modules/common/resources/sales-orders': { data: {} } })
  const form = shallowRef<InstanceType<typeof SalesOrderForm>>()
  const { root } = mount({ render: () => h(SalesOrderForm, { ref: form }) }, {}, {}, { install: installMixin })
  useAuthStore().member = { id: 1, is_owner: true } as any
  const line = { id: 'a', name: 'Lamp', itemizable_type: null, quantity: 1, currency_price: 100 }
  const items = [50, 5].map(discount_value => ({ ...line, id: String(discount_value), discount_value }))
  // Enter in the last cell has added a line in which nobody has typed.
  const blank = { id: 'c', itemizable_type: modelClass.item }
  // The lines come to 100 - 50 and 100 - 5, together 145. The blank line adds nothing.
  form.value!.setupOrder({ discount_type: 'flat_rate', discount_value: 50, items: [...items, blank] }, { id: 7 })
  await nextTick()
  expect(root.querySelector('.rows-editor')!.textContent).toContain('145 EGP')

  // The select is found by the label it shows. Here labels are the message keys themselves, and
  // `flat_rate` has the key `shared.flat`.
  const picker = [...root.querySelectorAll<HTMLElement>('.n-base-selection')].find(
    one => one.textContent === 'shared.flat',
  )!
  const press = (key: string) => picker.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  picker.click()
  // The menu is looked up in the whole document, because it is not rendered inside the select. The
  // keys may be pressed only once it is there.
  await vi.waitUntil(() => document.querySelector('.n-base-select-menu'))
  // The arrow moves to the option after the present one and Enter takes it. The wait after each
  // key lets the component handle it before the next.
  for (const key of ['ArrowDown', 'Enter']) {
    press(key)
    await nextTick()
  }
  expect(picker.textContent).toBe('shared.percentage')
  root.querySelector('form')!.dispatchEvent(new Event('submit'))
  // A function, because the request goes out some time after the submit event and has to be looked
  // up again on each try.
  const sent = () => server.sent.find(({ method }) => method === 'POST')?.data
  await vi.waitFor(() => expect(sent()).toBeTruthy())
  const none = { discount_value: 0 }
  // `toMatchObject` also compares the length of arrays, so two items prove that the blank line was
  // not sent.
  expect(sent()).toMatchObject({ discount_type: 'percentage', ...none, items: [none, none] })
})

// The third row has no code, so it is dropped and its price "x" is not reported. "Remark" has no
// values and therefore does not count as unread, while "Discount" has a 3.
test('a sheet of lines is read as people write numbers, and tells what is none', () => {
  const heads = ['Code', 'Price', 'Quantity', 'Discount', 'Remark']
  expect(importedRows([heads, ['A', '1,250.00', '٥', 3], ['B', null, '1,000'], [null, 'x', 1]])).toEqual({
    rows: [
      { code: 'A', price: 1250, quantity: 5 },
      { code: 'B', price: undefined, quantity: 1000 },
    ],
    faults: [],
    unread: ['Discount'],
  })
  // The headings are row 1 of the sheet, so the first line below them is row 2.
  expect(importedRows([heads, ['A', 7, 'two']]).faults).toEqual([{ row: 2, column: 'quantity', value: 'two' }])
})

test('a copy of an order is worth the same and paid in the same way, as many days later', async () => {
  const terms = {
    discount_type: 'flat_rate',
    discount_value: 0,
    tax_type: 'percentage',
    tax_value: 14,
    extra_tax: null,
  }
  const agreed = { ...terms, payment_type: 'installment', pay_starts_at: '2026-01-01T10:00:00Z', pay_ends_at: null }
  const line = { id: 7, name: 'Lamp', quantity: 1, currency_price: 10, discount_value: 2, tax_value: 14 }
  // The order is ten days old, which moves the start from 1 to 11 January. The end date is null
  // and stays so.
  const created_at = new Date(Date.now() - 10 * 86_400_000).toISOString()
  const order = { ...agreed, id: 1, code: 'SO-1', created_at, items: [line] } as any
  const pay_starts_at = '2026-01-11T10:00:00.000Z'
  const again = againOf(order)
  // The stored id 7 must give way to a new string, since a string marks a line as not stored yet.
  expect(again).toEqual({ ...agreed, pay_starts_at, items: [{ ...line, id: expect.any(String) }] })

  fakeServer({})
  const form = shallowRef<InstanceType<typeof SalesOrderForm>>()
  const { root } = mount({ render: () => h(SalesOrderForm, { ref: form }) }, {}, {}, { install: installMixin })
  // The line is worth 8 dollars after its discount, 9.12 with 14 percent tax, and 456 at the rate
  // of 50.
  form.value!.setupOrder(again, { id: 7 }, { currency: 'USD', currency_rate: 50 })
  await nextTick()
  // 10 dollars less 2, and tax.
  expect(root.querySelector('.rows-editor')!.textContent).toContain('456 EGP')
})
