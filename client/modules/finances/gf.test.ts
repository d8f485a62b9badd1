/*
 * Checks how money forms choose a wallet, a payer and an amount, and how the store cancels a
 * record. Each server test starts a fake server with fixed answers, drives a mounted component or
 * the store, and then reads either the values passed up or the requests recorded. Components are
 * mounted through a small render function that feeds their updates back in, as a parent would.
 * Waits are needed wherever an answer or a new rendering has to arrive first.
 */
import { expect, test, vi } from 'vitest'
import { h, nextTick, shallowRef } from 'vue'
import { useDialogsStore } from '@/core/stores/dialogs'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import GfPaymentForm from './components/GfPaymentForm.vue'
import PayerInput from './components/PayerInput.vue'
import WalletFields from './components/WalletFields.vue'
import { useGfStore } from './store'
import { walletChoice, walletIds, type WalletChoice } from './wallet'

/**
 * The common start of the request paths in the tests below.
 */
const at = 'modules/general-finances'

test('only the wallet of the chosen kind is sent', () => {
  // The bank account makes `walletChoice` set `isBank` to true. The treasury is added afterwards,
  // so both wallets are filled and `isBank` alone decides which id is sent.
  const choice = { ...walletChoice({ bank_account: { id: 2 } }), treasury: { id: 1, name: 'Box', currency: 'EGP' } }
  expect([walletIds(choice), walletIds({ ...choice, isBank: false })]).toEqual([
    { bank_account_id: 2 },
    { treasury_id: 1 },
  ])
})

test('a transfer takes the only bank account if it accepts the currency, and cash that was first meant as one lies in a cash box', async () => {
  fakeServer({
    'GET modules/common/resources/bank-accounts': { data: [{ id: 4, name: 'Nile Bank', currency: 'USD' }] },
  })
  const pay = (currency: string) => {
    // The method starts as cash with an empty choice, so `isBank` is false until the change to a
    // transfer below.
    const [method, choice] = [shallowRef('cash'), shallowRef(walletChoice())]
    const changed = { 'onUpdate:modelValue': (given: WalletChoice) => (choice.value = given) }
    mount({ render: () => h(WalletFields, { method: method.value, currency, modelValue: choice.value, ...changed }) })
    // Changed after mounting, because the test is about the reaction to a change of method and not
    // about the first rendering.
    method.value = 'money_transfer'
    return { method, choice }
  }
  const pounds = pay('EGP')
  const { method, choice } = pay('USD')
  await vi.waitFor(() => expect(walletIds(choice.value)).toEqual({ bank_account_id: 4 }))
  // Read only after the other form has got its account, so the list has been answered. Its one
  // account is in USD, which leaves the EGP form without an id.
  expect(walletIds(pounds.choice.value)).toEqual({ bank_account_id: undefined })
  // Going back to cash must drop the id 4 from what is sent, and no treasury has been chosen in
  // its place.
  method.value = 'cash'
  await vi.waitFor(() => expect(walletIds(choice.value)).toEqual({ treasury_id: undefined }))
})

test('only the whole name of a customer means him', async () => {
  fakeServer({ 'GET modules/common/resources/customers': { data: [{ company_name: 'Marina Samir' }] } })
  const name = shallowRef<string | null>()
  const onCustomer = vi.fn()
  const changed = { 'onUpdate:modelValue': (given?: string | null) => (name.value = given), onCustomer }
  const { root, unmount } = mount({ render: () => h(PayerInput, { modelValue: name.value, ...changed }) })
  const input = root.querySelector('input')!
  // Setting `value` from code fires no event, so the input event is sent by hand.
  const type = (text: string) => Object.assign(input, { value: text }).dispatchEvent(new Event('input'))
  // The stored name has capitals, so this also shows that the comparison ignores case.
  type('marina samir')
  await vi.waitFor(() => expect(onCustomer).toHaveBeenLastCalledWith({ company_name: 'Marina Samir' }))
  type('Samir')
  // A part of the name matches no customer, and the earlier match must be withdrawn with
  // `undefined`.
  await vi.waitFor(() => expect(onCustomer).toHaveBeenLastCalledWith(undefined))
  // Leaving the field keeps the typed text, even though it belongs to no known customer.
  input.dispatchEvent(new Event('blur'))
  expect(name.value).toBe('Samir')
  // Else it searches on, among the requests of the next tests.
  unmount()
})

test('a canceled revenue stays in its list, and a declined question sends nothing', async () => {
  const server = fakeServer({ [`GET ${at}/revenues`]: { data: [{ id: 9, canceled_at: null }] } })
  const store = useGfStore()
  await store.fetchRevenues()
  const ask = vi.spyOn(useDialogsStore(), 'add')

  // Answers the question at once by calling the handler for "no". The mock counts for one call, so
  // the second question below gets its own answer.
  ask.mockImplementationOnce(({ decline }: any) => decline())
  await expect(store.cancelRevenue(9)).rejects.toBeUndefined()
  // The single request is the list fetched above. The rejection also ends the action before it can
  // mark the row.
  expect([server.requests.length, store.revenues.data[0].canceled_at]).toEqual([1, null])

  ask.mockImplementationOnce(({ accept }: any) => accept())
  await store.cancelRevenue(9)
  // The `forcePost` option in the store makes this a POST to the cancel path.
  expect(server.requests.at(-1)).toBe(`POST ${at}/revenues/cancel/9`)
  expect(store.revenues.data[0].canceled_at).toBeTruthy()
})

test('the payment form pays a document up to its due, several in full, and only shows a stored payment', async () => {
  const server = fakeServer({
    [`POST ${at}/payments`]: { data: { id: 1 } },
    [`GET ${at}/payments/15`]: { data: { id: 15, amount: 7, method: 'check', details: [] } },
  })
  const form = shallowRef<InstanceType<typeof GfPaymentForm>>()
  const { root } = mount({ render: () => h(GfPaymentForm, { ref: form }) })
  const pay = async () => {
    // The count is taken before the submit, so that the data returned belongs to this payment and
    // not to an earlier one.
    const before = server.sent.length
    root.querySelector('form')!.dispatchEvent(new Event('submit'))
    await vi.waitFor(() => expect(server.sent).toHaveLength(before + 1))
    return server.sent.at(-1)!.data
  }

  form.value!.setPaymentOptions('pms_invoices', 4, {}, 250)
  await nextTick()
  Object.assign(root.querySelector('[name=amount]')!, { value: '900' }).dispatchEvent(new Event('input'))
  // The due was set to 250, so the typed 900 is lowered to 250 before sending.
  expect(await pay()).toMatchObject({ type: 'pms_invoices', payable_id: 4, amount: 250, multi_payment: false })

  // A list of ids switches to paying several documents. No amount is given for them, and 0 is sent
  // along with `multi_payment`.
  form.value!.setPaymentOptions('lms_sessions', [1, 2, 3])
  expect(await pay()).toMatchObject({ payable_id: [1, 2, 3], amount: 0, multi_payment: true })

  await form.value!.setPayment('15')
  // The loaded payment has to be rendered before the field can show its amount of 7.
  await nextTick()
  expect(root.querySelector<HTMLInputElement>('[name=amount]')!.value).toBe('7')
  // Without a submit button, a stored payment can be read but not sent again.
  expect(root.querySelector('[type=submit]')).toBeNull()
})
