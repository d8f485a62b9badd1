/*
 * Tests purchases through the form, the store and the components against a fake server: exchange
 * rates, prefills, validation, canceling and settlements. The form tests go through `openForm`,
 * which mounts the real composable with a list of lines, fakes the rate lookup, leaves a prefill
 * in the store and opens a new document.
 */
import { modelClass } from '@contract/models'
import { transactionItemsToInvoiceLines } from '@contract/stock-transactions'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick, type SetupContext } from 'vue'
import { useDialogsStore } from '@/core/stores/dialogs'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import PmsInvoiceItemList from './components/PmsInvoiceItemList.vue'
import PmsInvoiceSettlementForm from './components/PmsInvoiceSettlementForm.vue'
import { useDocumentForm } from './components/use-document-form'
import { prefillOfRequest } from './document'
import { purchaseKinds, type PurchaseType } from './kinds'
import { usePmsStore, type PmsRequest, type PurchaseInvoicePrefill } from './store'

// Vitest moves this call above the imports, so the components get the stub: a button that picks a
// lamp with a cost of 100 at once.
vi.mock('@/modules/items/components/ItemSelectV2.vue', () => ({
  default: (_: object, { emit }: SetupContext) =>
    h('button', { class: 'pick', onClick: () => emit('update:modelValue', { id: 1, name: 'Lamp', cost: 100 }) }),
}))

const at = 'modules/pms'
const supplier = { id: 3, name: 'Eastgate', currency: 'USD' }
const ofNote = { reference_id: 7, reference_type: modelClass.wsmTransaction }
/**
 * The item's cost of 90 differs from the average cost of 100 on purpose: the price of 2 at a rate
 * of 50 shows that the average is used.
 */
const received = transactionItemsToInvoiceLines([
  { id: 1, name: 'Lamp', cost: 90, transaction: { quantity: 4, oct_avg_cost: 100 } },
])

const openForm = async (type: PurchaseType, prefill: PurchaseInvoicePrefill, rate?: number) => {
  // The composable has to run in the setup of a component, so a wrapper calls it and passes the
  // result out through this variable.
  let opened!: ReturnType<typeof useDocumentForm>
  const { root } = mount(
    defineComponent(() => {
      opened = useDocumentForm(purchaseKinds[type], () => {})
      return () => {
        const { items: modelValue, currency, currency_rate: rate } = opened.form.values
        return h(PmsInvoiceItemList, { modelValue, currency, rate })
      }
    }),
  )
  const lookUp = vi.spyOn(useSharedResourcesStore(), 'getCurrencyCurrentExchangeRate')
  // Without a rate the lookup rejects, which the form turns into a rate of 0.
  lookUp.mockImplementation(async () => (rate ? ({ rate } as any) : Promise.reject(new Error())))
  // Has to be in the store before `open`, which takes it.
  usePmsStore().invoice_form_data = prefill
  await opened.open()
  return { ...opened, root }
}

test("a note's costs become prices in its supplier's currency, once, also when the defaults do not come", async () => {
  fakeServer({ [`GET ${at}/invoices/form`]: () => Promise.reject(new Error()) })
  const { form, state, open } = await openForm('invoice', { supplier, items: received, ...ofNote }, 50)
  expect(form.values).toMatchObject({ ...ofNote, currency: 'USD', items: [{ price: 2, item: { name: 'Lamp' } }] })
  // 4 pieces at 2 make 8 in the supplier's currency, and 8 × 50 = 400 in the company's.
  expect(state.totals).toMatchObject({ total: 8, currency_total: 400 })
  // The prefill was used up by the first opening, so the second starts with one empty line.
  await open()
  expect(form.values).toMatchObject({ supplier: null, reference_id: null, items: [{ item: null }] })
})

test('a document has the rate of its date, unless somebody has typed another', async () => {
  fakeServer({ [`GET ${at}/invoices/form`]: { data: { invoice_id: 1 } } })
  const { form, takeDate, takeRate } = await openForm('invoice', { supplier, items: [] })
  const lookUp = vi.mocked(useSharedResourcesStore().getCurrencyCurrentExchangeRate)
  // The form has opened with a rate of 0. From here on the date decides: 30 for the first one
  // below, 50 for others.
  lookUp.mockImplementation(async (_, params) => ({ rate: params?.date === '2026-03-10' ? 30 : 50 }) as any)
  form.values.start_date = '2026-03-10'
  await takeDate()
  expect(form.values.currency_rate).toBe(30)
  takeRate(true)
  form.values.start_date = '2026-06-10'
  await takeDate()
  // A lookup would have given 50, so 30 proves that the typed rate stopped it.
  expect(form.values.currency_rate).toBe(30)
})

test('without a rate nothing is saved', async () => {
  const server = fakeServer({ [`GET ${at}/invoices/form`]: { data: { invoice_id: 1 } } })
  // The line has a `price` but no `currency_price`, so the form stays in the supplier's currency
  // at a rate of 0 and does not switch to the company's.
  const { form } = await openForm('invoice', { supplier, items: [{ item_id: 1, price: 5, quantity: 1 }] })
  form.values.payment_type = 'cash'
  await form.save()
  expect(form.validation.$errors.map(({ $property }) => $property)).toEqual(['currency'])
  // The one request is the one for the proposed number; no save was sent.
  expect(server.requests).toHaveLength(1)
})

test("an order takes a request's lines that have an item, and nothing of a note", async () => {
  fakeServer({ [`GET ${at}/purchase-orders/form`]: { data: { order_id: 1 } } })
  // The line without an item is dropped. The other takes the cost and not the price: 2.5 × 12 =
  // 30.
  const items = [{ item: null }, { item: { id: 1, name: 'Lamp', cost: 12, price: 20 }, quantity: 2.5 }]
  const prefill = { ...prefillOfRequest({ id: 5, items } as PmsRequest), ...ofNote, supplier, disableItems: true }
  const { form, state } = await openForm('purchase_order', prefill, 50)
  expect(form.values).toMatchObject({ request_id: 5, supplier, currency_rate: 1, items: [{ name: 'Lamp' }] })
  // Orders have no `reference_id` field and do not keep the `disableItems` setting of a prefill.
  expect([form.values.reference_id, state.given.disableItems, state.totals.total]).toEqual([undefined, undefined, 30])
})

test("an item's price is worth the same whether its supplier is named before or after it; a typed price stands", async () => {
  fakeServer()
  const { form, takeCurrency, root } = await openForm('purchase_order', { items: [{}, {}, {}] }, 50)
  await nextTick()
  const pickLamp = (row: number) => root.querySelectorAll<HTMLElement>('.pick')[row].click()
  const prices = () => form.values.items.map(({ price }) => price)

  pickLamp(0)
  pickLamp(1)
  const typed = root.querySelectorAll('tbody')[1].querySelectorAll('input')[1]
  Object.assign(typed, { value: '90' }).dispatchEvent(new Event('input'))
  expect(prices()).toEqual([100, 90, 0])
  // Not awaited on purpose: the third lamp is picked while the rate is still 0.
  const rated = takeCurrency('USD')
  await nextTick()
  pickLamp(2)
  // Filled-in prices are 0 during the lookup, while the typed 90 stands.
  expect(prices()).toEqual([0, 90, 0])
  await rated
  await nextTick()
  // 100 / 50 = 2 for the lamp picked before the change of currency and for the one picked during
  // it.
  expect(prices()).toEqual([2, 90, 2])
})

test('a canceled invoice stays in its list', async () => {
  fakeServer({ [`GET ${at}/invoices`]: { data: [{ id: 9, canceled: false }] }, [`DELETE ${at}/invoices/9`]: {} })
  const store = usePmsStore()
  await store.fetchInvoices()
  // Canceling asks for confirmation in a dialog, which is accepted here at once.
  vi.spyOn(useDialogsStore(), 'add').mockImplementationOnce(({ accept }: any) => accept())
  await store.deleteInvoice(9)
  // The answer to the DELETE is empty, so the store itself marks the row as canceled.
  expect(store.invoices.data).toMatchObject([{ id: 9, canceled: true }])
})

test("a settlement is sent in its invoice's currency", async () => {
  let form!: InstanceType<typeof PmsInvoiceSettlementForm>
  mount(defineComponent(() => () => h(PmsInvoiceSettlementForm, { ref: shown => (form = shown as typeof form) })))
  const settle = vi.spyOn(usePmsStore(), 'createInvoiceSettlement').mockResolvedValue({} as any)
  form.setInvoice(9, 'USD')
  await nextTick()
  form.$el.parentElement.querySelector('form').dispatchEvent(new Event('submit'))
  // Dispatching the event does not wait for the submit handler, so the check is repeated until the
  // action has been called.
  await vi.waitFor(() => expect(settle).toHaveBeenCalledWith(9, { shipping_cost: 0, other_cost: 0, currency: 'USD' }))
})
