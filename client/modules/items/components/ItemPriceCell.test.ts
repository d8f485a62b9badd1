/*
 * Mounts price cells against a fake server and checks what they send and when. Typing is imitated
 * with focus, input and blur events, since a cell saves after it is left. The first two tests
 * share `row` and its fake clock, and the last one uses real time and a cell without a category.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { h, reactive } from 'vue'
import { failure, fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import { useAuthStore } from '@/core/stores/auth'
import type { Item } from '@/core/stores/shared-resources'
import ItemPriceCell from './ItemPriceCell.vue'

const prices = 'modules/common/resources/items/4/prices'

afterEach(() => vi.useRealTimers())

/**
 * Builds two cells of one item, for the categories 1 and 2. The server answers with the id 70 plus
 * the category, so their prices become 71 and 72. Setting `state.down` makes saving fail.
 */
const row = () => {
  vi.useFakeTimers()
  const state = { down: false }
  const { requests } = fakeServer({
    [`POST ${prices}`]: ({ data }: any) => {
      if (state.down) throw failure(500)
      return { data: { id: 70 + data.category_id, ...data } }
    },
  })
  const item = reactive({ id: 4, name: 'Desk', price: 100, category_prices: [] as object[] }) as Item
  const { root } = mount(() => [1, 2].map(id => h(ItemPriceCell, { item, category: { id, name: `List ${id}` } })))
  useAuthStore().member = { id: 1, is_owner: true }
  // Enters and leaves one cell. Without `text` no input event is sent, which stands for a visit
  // that types nothing; an empty text is a real input.
  const visit = (place: number, text?: string) => {
    const input = root.querySelectorAll('input')[place]
    input.dispatchEvent(new Event('focus'))
    if (text !== undefined) Object.assign(input, { value: text }).dispatchEvent(new Event('input'))
    input.dispatchEvent(new Event('blur'))
  }
  const marks = () => root.querySelectorAll('[role="img"]').length
  return { root, item, state, requests, visit, marks, wait: () => vi.advanceTimersByTimeAsync(500) }
}

test('cells that are left in quick succession are all saved; untouched and emptied ones send nothing', async () => {
  const { root, item, requests, visit, wait } = row()
  visit(0, '12.5')
  visit(1, '80')
  await wait()
  expect(item.category_prices).toMatchObject([
    { id: 71, price: 12.5 },
    { id: 72, price: 80 },
  ])
  visit(0)
  visit(1, '')
  await wait()
  expect(root.querySelectorAll('input')[1].value).toBe('80')
  root.querySelector('button')!.click()
  await wait()
  // The first two requests are the saves from above. That the deletion alone follows them proves
  // that the untouched and the emptied cell sent nothing.
  expect(requests.slice(2)).toEqual([`DELETE ${prices}/71`])
  expect(item.category_prices).toMatchObject([{ id: 72 }])
})

test('a price stays marked until the server has it', async () => {
  const { item, state, visit, marks, wait } = row()
  state.down = true
  visit(0, '12.5')
  await wait()
  expect(marks()).toBe(1)
  state.down = false
  // Nothing is typed this time. Leaving the cell again is enough to send the price that failed
  // before.
  visit(0)
  await wait()
  expect([marks(), item.category_prices[0].price]).toEqual([0, 12.5])
})

test('a base price goes out only if it was typed: the one shown may be older than that of a colleague', async () => {
  const { sent } = fakeServer({ 'PUT modules/common/resources/items/4/price': {} })
  const item = reactive({ id: 4, name: 'Desk', price: 100, category_prices: [] as object[] }) as Item
  const input = mount(() => h(ItemPriceCell, { item })).root.querySelector('input')!
  for (const text of [undefined, '', '120']) {
    input.dispatchEvent(new Event('focus'))
    if (text !== undefined) Object.assign(input, { value: text }).dispatchEvent(new Event('input'))
    input.dispatchEvent(new Event('blur'))
    // Real timers run here, so this short pause lets a request go out before the next visit.
    await new Promise(done => setTimeout(done))
  }
  expect(sent.map(({ data }) => data)).toEqual([{ value: 120 }])
})
