/*
 * Tests the invoice module from its pure helpers up to the editor with its panels. The helpers are
 * called directly, while the editor and the forms run in mounted components against a fake server
 * whose answers are keyed by method and path. An editor test first sets up the server, then
 * mounts, opens a document, changes the form values and checks either those values or the requests
 * that were sent. Stores are filled before the step that reads them.
 */
import { invoiceTotals } from '@contract/invoices'
import { signingFrame } from '@contract/signing'
import { expect, test, vi } from 'vitest'
import { h, nextTick, shallowRef } from 'vue'
import { installMixin } from '@/core/mixin'
import { useSettingsStore } from '@/core/stores/settings'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'
import { useTenantStore } from '@/core/stores/tenant'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import InvoicePaymentForm from './components/InvoicePaymentForm.vue'
import { monthsOf } from './documents'
import InvoicePayment from './editor/InvoicePayment.vue'
import InvoiceRepairs from './editor/InvoiceRepairs.vue'
import { useInvoiceEditor, type InvoiceEditor } from './editor/use-invoice-editor'
import { prefillFromInvoice } from './prefill'
import { buildInvoiceQrCode } from './print/qr-code'
import { useInvoicesStore, type Invoice } from './store'

/**
 * Two digits for each byte, so that tags, lengths and values can be read off the expected strings
 * below.
 */
const hex = (base64: string) => [...atob(base64)].map(byte => byte.charCodeAt(0).toString(16).padStart(2, '0')).join('')
/**
 * The Arabic letter is one character but two bytes in UTF-8, d9 86, which tells a byte count from
 * a character count.
 */
const invoice = { from_name: 'ن', invoice_date: 'D', total: 11.5, taxes: 0 }

test('the QR text is five records whose lengths count bytes', () => {
  // Each record is tag, length, value: 01 02 d986 is the seller, 02 02 3737 the tax number 77, and
  // 04 04 31312e35 the total 11.5 as text.
  expect(hex(buildInvoiceQrCode(invoice, 'App', '77'))).toBe(
    '0102d986' + '02023737' + '030144' + '040431312e35' + '050130',
  )
  // Without a seller name the app name A takes its place, and a tax number that is not given
  // becomes 0000, four bytes of 30.
  expect(hex(buildInvoiceQrCode({ ...invoice, from_name: null }, 'A'))).toMatch(/^010141020430303030/)
  // 100 letters of two bytes are 200 bytes, c8, which still fits into one length byte.
  expect(hex(buildInvoiceQrCode({ ...invoice, from_name: 'ن'.repeat(100) }))).toMatch(/^01c8d986/)
  // 300 bytes need two length bytes with the high one first: 300 is 1 * 256 + 44, so 01 2c.
  expect(hex(buildInvoiceQrCode({ ...invoice, from_name: 'x'.repeat(300) }))).toMatch(/^01012c78/)
})

// String.raw keeps the backslashes of both texts as they are written. The double quotes of the
// input come out unchanged, while the single quote and the backslash each gain a backslash.
test('the signing frame escapes backslashes and single quotes, and nothing else', () =>
  expect(signingFrame(String.raw`"O'Hara\"`)).toBe(String.raw`{Document:'"O\'Hara\\"',Type:'SIGN_DOCUMENT'}`))

// Calendar months that the period touches are counted, not the time that has passed: 15 January to
// 10 March touches three, and so does 30 November to 1 January, across the turn of the year.
test.each([
  ['2026-01-15', '2026-03-10', 3],
  ['2026-02-01', '2026-02-28', 1],
  ['2026-11-30', '2027-01-01', 3],
])('from %s to %s are %i months', (start, end, months) => expect(monthsOf(start, end)).toBe(months))

test('the plan of an invoice is loaded anew, and only what a person changes of it is sent', async () => {
  // The form is handed this outdated plan, while the server already has the collected one with
  // version b. The version in the request therefore shows which of the two was used.
  const pending = {
    id: 5,
    pay_at: '2090-01-10T10:00:00.000Z',
    amount: 80,
    discount: 0,
    status: 'pending',
    version: 'a',
  }
  const collected = { ...pending, status: 'completed', version: 'b' }
  // One path for the prepared answer to the PUT, which belongs to the scheduled payment and not to
  // the invoice.
  const at = 'modules/common/sales/scheduled-payments/5'
  const invoice = { id: 9, currency: 'EGP', total: 80 }
  const server = fakeServer({
    'GET modules/invoices/invoices/9': { data: { ...invoice, scheduled_payments: [collected] } },
    [`PUT ${at}`]: { data: { ...collected, version: 'c' } },
  })
  const form = shallowRef<InstanceType<typeof InvoicePaymentForm>>()
  const { root } = mount({ render: () => h(InvoicePaymentForm, { ref: form }) }, {}, {}, { install: installMixin })
  await form.value!.setInvoice({ ...invoice, scheduled_payments: [pending] } as unknown as Invoice)
  // Looks in the whole document, not just in the mounted root. The rejection makes waitFor try
  // again until the element is there, and names the selector if it never appears.
  const find = <E extends HTMLElement>(selector: string) =>
    vi.waitFor(() => document.querySelector<E>(selector) ?? Promise.reject(new Error(selector)))
  ;(await find('.payment-tiles .completed')).click()
  const notes = await find<HTMLTextAreaElement>('textarea')
  notes.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  // Setting a value from code fires no event, so the input event has to follow by hand for the
  // form to notice the text.
  notes.value = 'By bank'
  notes.dispatchEvent(new Event('input', { bubbles: true }))
  notes.closest('form')!.dispatchEvent(new Event('submit'))
  // The text area has to be gone before the last button of the form is pressed, since the notes
  // are submitted first and sent afterwards.
  await vi.waitFor(() => expect(document.querySelector('textarea')).toBeNull())
  ;[...root.querySelectorAll('button')].at(-1)!.click()
  await vi.waitFor(() => expect(server.sent.at(-1)).toMatchObject({ method: 'PUT' }))
  // toEqual fails on additional fields, so amount, discount and status must stay out of the
  // request although the loaded plan has them.
  expect(server.sent.at(-1)!.data).toEqual({ id: 5, version: 'b', notes: 'By bank' })
})

test('a copy is worth as much as its quotation, in the same currency, whoever is picked as its customer', async () => {
  fakeServer({ 'GET modules/invoices/form-data': { data: { default_settings: [] } } })
  let editor!: InvoiceEditor
  // The composable is called inside the setup of a mounted component, and the comma expression
  // hands the editor out to the test while setup still returns a render function. The callback
  // given to it rejects, as if the question for a warehouse had been closed.
  mount({ setup: () => ((editor = useInvoiceEditor(() => Promise.reject(new Error()))), () => h('div')) })
  const rate = vi.spyOn(useSharedResourcesStore(), 'getCurrencyCurrentExchangeRate')
  // Only the dollar has a rate other than 1, so a switch to another currency on picking the
  // customer would show up in currency_rate.
  rate.mockImplementation(async currency => ({ rate: currency === 'USD' ? 50 : 1 }) as any)
  const terms = { total_discount_type: 'flat_rate', total_discount_value: 100, currency_shipping_cost: 30 }
  const line = {
    id: 3,
    item_id: 1,
    name: 'Lamp',
    quantity: 10,
    currency_price: 100,
    currency_cost: 60,
    currency_rate: 50,
  }
  // The prefill has to be in the store before open is called, which takes the new document's
  // values from there.
  useInvoicesStore().formParams = prefillFromInvoice({ currency: 'USD', ...terms, items: [line] } as unknown as Invoice)
  await editor.open({ type: 'invoices' })
  await editor.pickCustomer({ id: 7, company_name: 'Lotus', currency: null })
  const { values } = editor.form
  expect(values).toMatchObject({ currency: 'USD', currency_rate: 50, to_name: 'Lotus', items: [{ currency_cost: 60 }] })
  // 10 * 100 makes 1000, less the flat discount of 100 and plus 30 for shipping is 930.
  expect(invoiceTotals(values.items, values).amounts.total).toBe(930)
})

test('a sale by transfer says that it needs a bank account, but no draft waits for that', async () => {
  const server = fakeServer({ 'GET modules/invoices/form-data': { data: { default_settings: [] } } })
  useTenantStore().subscription = { apps: [{ key: 'afs' }] }
  let editor!: InvoiceEditor
  const start = () => (editor = useInvoiceEditor(() => Promise.reject(new Error())))
  const setup = () => (start(), () => h(InvoicePayment, { editor }))
  const { root } = mount({ setup }, {}, {}, { install: installMixin })
  await editor.open({ type: 'invoices' })
  const transfer = { payment_type: 'cash', payment_method: 'money_transfer' }
  // The bank account is left out on purpose, while customer and issuer are filled in, so that it
  // is what the final save still lacks.
  Object.assign(editor.form.values, { ...transfer, invoiceable: { id: 7 }, from_name: 'Nile' })
  await nextTick()
  expect(root.textContent).toContain('shared.bank_account *')
  // The final save comes first and must send nothing. The expected list has one entry, and
  // toMatchObject also compares the length of arrays, so a second POST would fail the test.
  for (const isDraft of [false, true]) await editor.save(isDraft)
  expect(server.sent.flatMap(({ method, data }) => (method === 'POST' ? data : []))).toMatchObject([{ is_draft: true }])
})

test('the parts of repairs that an invoice does not bill yet are offered, and billed also by whoever types them', async () => {
  // The price of 950 is in the base currency. At a rate of 50 it becomes the 19 that the lines
  // show further down.
  const part = { service_order_id: 5, item_id: 1, item: { id: 1, name: 'Toner' }, quantity: 2, price: 950 }
  const server = fakeServer({
    'GET modules/invoices/form-data': { data: { default_settings: [] } },
    'GET modules/invoices/parts-to-bill': { data: [part, { ...part, service_order_id: 6, quantity: 3 }] },
    'POST modules/invoices/invoices': { data: { id: 9, invoiceable: { id: 7 }, items: [part], files: [] } },
  })
  let editor!: InvoiceEditor
  const start = () => (editor = useInvoiceEditor(() => Promise.reject(new Error())))
  const { root } = mount(
    { setup: () => (start(), () => h(InvoiceRepairs, { editor })) },
    {},
    {},
    { install: installMixin },
  )
  useTenantStore().subscription = { apps: [{ key: 'afs' }] }
  await editor.open({ type: 'invoices' })
  const { values } = editor.form
  values.invoiceable = { id: 7 }
  // Waits until exactly these parts are offered, then presses the first button, which bills the
  // first of them. In the text the order number and the quantity stand side by side, so #52 is
  // order 5 with 2 pieces.
  const offered = async (...parts: string[]) => {
    await vi.waitFor(() => expect(root.textContent!.match(/#\d\d × Toner/g) ?? []).toEqual(parts))
    return root.querySelector('button')?.click()
  }
  await offered('#52 × Toner', '#63 × Toner')
  await offered('#63 × Toner')
  editor.setRate(50)
  await offered()
  const lines = [
    { service_order_id: 5, quantity: 2, currency_price: 19 },
    { service_order_id: 6, quantity: 3, currency_price: 19 },
  ]
  expect(values.items).toMatchObject(lines)
  // Order 6 now bills 1 of its 3 pieces, so 2 are offered again. Removing the line of order 5
  // below frees both of its pieces.
  values.items[1].quantity = 1
  values.items.shift()
  await offered('#52 × Toner', '#62 × Toner')
  expect(values.items).toMatchObject([{ service_order_id: 6 }, { service_order_id: 5 }])
  // What somebody types is sent as it was shown.
  values.items[0].service_order_id = undefined
  values.from_name = 'Nile'
  await editor.save(true)
  const { data }: any = server.sent.find(({ method }) => method === 'POST')
  expect(JSON.parse(data.items)).toMatchObject([{ service_order_id: 6 }, { service_order_id: 5 }])

  // Another customer has other repairs.
  const { items } = editor.form.values
  // One line of 3 pieces replaces the old ones, with an order that is not among the parts the
  // server returns. After the change of customer it is matched to order 6, which has 3 pieces to
  // bill.
  items.splice(0, 2, { ...items[0], item_id: 1, quantity: 3, service_order_id: 4 })
  await editor.pickCustomer({ id: 8 })
  await vi.waitFor(() => expect(editor.billed).toMatchObject([{ service_order_id: 6 }]))
  await offered('#52 × Toner')
  // Null keeps the line apart from any repair, so the pieces of order 6 are offered again.
  // Undefined, as set before the save above, lets the editor find the order itself.
  items[0].service_order_id = null
  await offered('#63 × Toner')
})

test('a return gives shipping back with the last goods only, and asks for no bank account of its sale', async () => {
  const line = { id: 3, item_id: 1, name: 'Lamp', quantity: 6, currency_price: 100 }
  const worths = { subtotal: 600, discount: 0, total_discount_amount: 0, taxes: 0, extra_tax_amount: 0, total_cost: 0 }
  const amounts = { ...worths, shipping_cost: 90, total: 690 }
  // What can still be returned of the sale: all 6 lamps, 600 for the goods and 90 for shipping.
  const left = { returns: 0, lines: [{ ...line, paid: 100 }], amounts, worths: amounts }
  const terms = { currency: 'EGP', currency_shipping_cost: 90, payment_method: 'money_transfer' }
  const sale = { id: 9, type: 'invoices', ...terms, items: [line], files: [], left }
  fakeServer({ 'GET modules/invoices/invoices/9': { data: sale } })
  let editor!: InvoiceEditor
  mount({ setup: () => ((editor = useInvoiceEditor(() => Promise.reject(new Error()))), () => h('div')) })
  await editor.open({ type: 'bounce_invoice', reference_id: 9 })
  const { values } = editor.form
  const proposed = async (quantity: number) => {
    values.items[0].quantity = quantity
    await nextTick()
    return values.currency_shipping_cost
  }
  // The elements are evaluated in order: the return opens with all 6 lamps and 90 for shipping,
  // drops to 0 for a single lamp and is back at 90 for all of them.
  expect([values.currency_shipping_cost, await proposed(1), await proposed(6)]).toEqual([90, 0, 90])
  expect(editor.form.validation.bank_account.$invalid).toBe(false)
})

test('a credit note proposes which goods come back, until somebody says so', async () => {
  const line = { id: 3, item_id: 1, name: 'Chair', quantity: 10, currency_price: 100 }
  const worths = { subtotal: 1000, discount: 0, total_discount_amount: 100, taxes: 0, extra_tax_amount: 0 }
  const amounts = { ...worths, shipping_cost: 0, total: 900, total_cost: 0 }
  // Each chair was paid with 90, its price of 100 less the 10 percent discount of the sale.
  const left = { returns: 0, lines: [{ ...line, paid: 90 }], amounts, worths: amounts }
  const terms = { total_discount_type: 'percentage', total_discount_value: 10 }
  const sale = { id: 9, type: 'invoices', currency: 'EGP', ...terms, items: [line], files: [], left }
  fakeServer({ 'GET modules/invoices/invoices/9': { data: sale } })
  let editor!: InvoiceEditor
  mount({ setup: () => ((editor = useInvoiceEditor(() => Promise.reject(new Error()))), () => h('div')) })
  await editor.open({ type: 'credit_note_invoice', reference_id: 9 })
  const [credited] = editor.form.values.items
  // The proposal follows the price only after Vue has run its watchers, hence the wait before
  // reading it.
  const at = async (currency_price: number) => {
    credited.currency_price = currency_price
    await nextTick()
    return credited.is_price_only
  }
  expect(credited).toMatchObject({ sale_line_id: 3 })
  expect([await at(100), await at(20), await at(100)]).toEqual([false, true, false])
  // At a price of 100 the proposal was false, so this is a decision by hand, which later prices
  // must leave alone.
  credited.is_price_only = true
  expect([await at(20), await at(30)]).toEqual([true, true])
})

test('with automatic invoicing only an invoice whose goods change asks for a warehouse', async () => {
  const item = { id: 1, name: 'Chair', is_service: false }
  const line = { id: 3, item, item_id: 1, name: 'Chair', quantity: 6, currency_price: 100 }
  const terms = { invoice_date: '2026-03-01T10:00:00Z', from_name: 'Shop', currency: 'EGP', currency_rate: 1 }
  const sale = { id: 9, type: 'invoices', is_draft: false, invoiceable: { id: 7 }, ...terms, items: [line], files: [] }
  const auto = { id: 1, group: 'wsm', key: 'invoicing_method', value: 'auto' }
  const server = fakeServer({
    'GET modules/invoices/invoices/9': { data: sale },
    'POST modules/invoices/invoices/9': { data: sale },
    'POST modules/settings': { data: auto },
  })
  // Rejects like a dialog that somebody closes, so the save that asks for a warehouse does not go
  // through.
  const askForWarehouse = vi.fn(() => Promise.reject(new Error('closed')))
  let editor!: InvoiceEditor
  mount({ setup: () => ((editor = useInvoiceEditor(askForWarehouse)), () => h('div')) })
  // Goes through the store, which posts the setting, and that is why the fake server has an answer
  // for modules/settings.
  await useSettingsStore().storeOrUpdateSetting(auto)
  useTenantStore().subscription = { apps: [{ key: 'wsm' }] }
  await editor.open({ type: 'invoices', invoice_id: 9 })
  editor.form.values.po = '17'
  await editor.save(false)
  // The setting was posted too, but loading the invoice came after it, so a POST at the end is the
  // save of the new po.
  expect(server.sent.at(-1)!.method).toBe('POST')
  expect(askForWarehouse).not.toHaveBeenCalled()
  editor.form.values.items[0].quantity = 7
  // The rejection of the closed question is expected here and is swallowed, so that the test
  // reaches the count of calls.
  await editor.save(false)?.catch(() => {})
  expect(askForWarehouse).toHaveBeenCalledOnce()
})
