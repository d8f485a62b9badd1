import { meaningsOf, typedNumber } from '@contract/values'
import { required } from '@vuelidate/validators'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick, reactive, ref, type Component } from 'vue'
import NumberInput from '@/components/form/NumberInput.vue'
import RecordForm from '@/components/form/RecordForm.vue'
import { useRecordForm, type RecordFormState } from '@/components/form/use-record-form'
import { useDialogsStore } from '@/core/stores/dialogs'
import { mount } from '@/core/testing/mount'
import type { RowsColumns } from './columns'
import { isUntouched } from './context'
import RowsEditor from './RowsEditor.vue'
import SavedList from './SavedList.vue'

type Line = { name: string; price: number | null }

const openEditor = (items: Line[], create = vi.fn(), waits?: typeof isUntouched) => {
  const drawn = vi.fn((_: Line) => '')
  const columns: RowsColumns<Line> = [
    { key: 'name', title: 'Name', rules: { required }, note: drawn },
    { key: 'price', title: 'Price', type: 'money', total: true },
  ]
  document.body.replaceChildren()
  let form!: RecordFormState
  mount(
    defineComponent(() => {
      form = useRecordForm({ actions: { get: vi.fn(), update: vi.fn(), create }, blank: () => ({ items }), emit() {} })
      const editor = () =>
        h(RowsEditor as Component, {
          modelValue: form.values.items,
          'onUpdate:modelValue': (rows: Line[]) => (form.values.items = rows),
          columns,
          blank: () => ({ name: '', price: null }),
          waits,
        })
      return () => h(RecordForm, { form }, editor)
    }),
  )
  return { form, drawn }
}
const inputs = () => [...document.querySelectorAll<HTMLInputElement>('.rows-editor input')]
const wrong = () => inputs().flatMap((input, index) => (input.closest('.is-invalid') ? [index] : []))
const type = (index: number, value: string) => {
  Object.assign(inputs()[index], { value }).dispatchEvent(new Event('input'))
  return nextTick()
}
const lines = (count: number) => Array.from({ length: count }, (_, index) => ({ name: `Line ${index}`, price: 0.1 }))

test.each([
  ['12.5', 12.5],
  ['1,250.75', 1250.75],
  ['12,5', 12.5],
  ['0,125', 0.125],
  ['١٢٫٥', 12.5],
  ['-.5', -0.5],
  ['', null],
  ['1e3', null],
])('"%s" is typed for %s', (text, number) => expect(typedNumber(text)).toBe(number))

test.each([
  ['32.011,2', 32011.2],
  ['1.234.567', 1234567],
  ['1.25', 1.25],
  ['1,250', 1.25],
  ['1.250', 1250, 1.25],
])('where a comma separates decimals, "%s" is typed for %s', (text, number, other?: number) => {
  const signs = { group: '.', decimal: ',' }
  expect(typedNumber(text, signs)).toBe(number)
  expect(meaningsOf(text, signs)).toEqual(other === undefined ? undefined : [number, other])
})

test('typing rounds to the currency, follows in the total and redraws only its own row', async () => {
  const { form, drawn } = openEditor(lines(3))
  await nextTick()
  drawn.mockClear()
  await type(3, '10.005')
  expect(form.values.items[1].price).toBe(10.01)
  expect(document.querySelector('tfoot')!.textContent).toContain('10.21')
  expect(new Set(drawn.mock.calls.map(([line]) => line.name))).toEqual(new Set(['Line 1']))
})

test('a number that is cut or no number at all is shown before Enter saves it', async () => {
  const value = ref<number | null>(null)
  document.body.replaceChildren()
  mount(() =>
    h(NumberInput, { modelValue: value.value, 'onUpdate:modelValue': (given: any) => (value.value = given), max: 150 }),
  )
  const input = document.querySelector('input')!
  const enter = async () => {
    const event = new KeyboardEvent('keydown', { key: 'Enter', cancelable: true })
    input.dispatchEvent(event)
    await nextTick()
    return [input.value, value.value, event.defaultPrevented]
  }
  const entered = async (text: string) => {
    Object.assign(input, { value: text }).dispatchEvent(new Event('input'))
    await nextTick()
    return enter()
  }
  expect(await entered('1500')).toEqual(['150', 150, true])
  expect(await enter()).toEqual(['150', 150, false])
  expect(await entered('12.')).toEqual(['12', 12, false])
  expect(await entered('many')).toEqual(['', null, true])

  const save = document.body.appendChild(document.createElement('button'))
  const saved = vi.fn()
  save.addEventListener('click', saved)
  Object.assign(input, { value: '1500' }).dispatchEvent(new Event('input'))
  input.dispatchEvent(new Event('change'))
  save.click()
  await nextTick()
  expect([input.value, saved.mock.calls.length]).toEqual(['150', 0])
  save.click()
  expect(saved).toHaveBeenCalledOnce()
})

test('a broken rule of a cell holds the save back', async () => {
  const create = vi.fn()
  const { form } = openEditor([...lines(1), { name: '', price: 1 }], create)
  expect(wrong()).toEqual([])
  await form.save()
  await nextTick()
  expect(create).not.toHaveBeenCalled()
  expect(wrong()).toEqual([2])
})

test('a new last row holds the save back only once somebody has typed in it', async () => {
  const create = vi.fn().mockRejectedValue({ data: { errors: {} } })
  const { form } = openEditor([...lines(1), { name: '', price: null }], create, isUntouched)
  await form.save()
  await type(3, '5')
  await form.save()
  await nextTick()
  expect(create).toHaveBeenCalledOnce()
  expect(wrong()).toEqual([2])
})

test("the server's refusal stays with its cell until that is changed", async () => {
  const { form } = openEditor(lines(3), vi.fn().mockRejectedValue({ data: { errors: { 'items.2.price': ['Low'] } } }))
  await form.save()
  await nextTick()
  expect(wrong()).toEqual([5])
  document.querySelector<HTMLElement>('.remove')!.click()
  await nextTick()
  expect(wrong()).toEqual([3])
  await type(3, '5')
  expect(wrong()).toEqual([])
})

test('what is typed while its row is saved stays, and another page of rows is not loaded over it unasked', async () => {
  document.body.replaceChildren()
  const answers: ((stored: object) => void)[] = []
  const update = vi.fn((_: object) => new Promise(resolve => answers.push(resolve)))
  const list = reactive({
    rows: [{ id: 1, name: 'Paper', price: 5 }],
    loading: true,
    pagination: { current_page: 1, last_page: 2, per_page: 1, total: 2 },
    actions: { update },
    load: vi.fn(),
  })
  const columns = [
    { key: 'name', title: 'Name' },
    { key: 'price', title: 'Price', type: 'money' },
  ]
  mount(SavedList as Component, { list, columns, blank: () => ({}) })
  list.loading = false
  await nextTick()
  const save = () => document.querySelector<HTMLElement>('.rows-editor .buttons button')!.click()
  const turn = () => document.querySelector<HTMLElement>('.pagination .page-item:nth-last-child(1) button')!.click()

  await type(0, 'Card')
  save()
  await type(1, '7')
  const typedIn = inputs()[1]
  answers[0]({ id: 1, name: 'Card (A4)', price: 5 })
  await vi.waitFor(() => expect(inputs()[0].value).toBe('Card (A4)'))
  expect(inputs()[1]).toBe(typedIn)
  expect(typedIn.value).toBe('7')

  turn()
  await vi.waitFor(() => expect(useDialogsStore().items).toHaveLength(1))
  useDialogsStore().items[0].decline!()
  await nextTick()
  expect(list.load).not.toHaveBeenCalled()
  save()
  await vi.waitFor(() => expect(update).toHaveBeenLastCalledWith({ id: 1, name: 'Card (A4)', price: 7 }))
  answers[1]({ id: 1, name: 'Card (A4)', price: 7 })
  await new Promise(resolve => setTimeout(resolve))
  turn()
  await vi.waitFor(() => expect(list.load).toHaveBeenCalledWith(2))
})
