/*
 * Covers the till from single key presses up to mounted components. The keypad, the amounts, the
 * carts and the report are called directly, while the cart and the checkout are mounted and
 * clicked through the labels of their buttons. Scans and the card strip depend on time, so they
 * run on fake timers. The tests of the store put their data straight into its `operator` state,
 * which the components then read.
 */
import { posLineAmounts, posOrderTotals, type PosEntry } from '@contract/till'
import type { Customer } from '@server/modules/customers/record'
import type { Item } from '@server/modules/items/record'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import { keypadOf, keypadValue, pressKey, type KeypadKey } from './keypad'
import { installMixin } from '@/core/mixin'
import { fakeServer } from '@/core/testing/fake-server'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'
import { mount } from '@/core/testing/mount'
import { useCardStrip, type StripCard } from '@/components/strip/use-card-strip'
import { dailyPoints, salesBetween } from './report'
import { keptFromScans, listenForScans } from './scans'
import PosOrderCheckout from './components/PosOrderCheckout.vue'
import PosSheetCart from './components/PosSheetCart.vue'
import { addItem, addSheet, changeLine, closeSheet, emptySheet, mostSheets, openSheets } from './sheets'
import { usePosStore } from './store'

const item = (id: number, price = 10) => ({ id, name: `Item ${id}`, code: `C${id}`, price }) as Item

/**
 * Types a string key by key with three decimals allowed. ± stands for the sign key and < for the
 * back key.
 */
const typed = (keys: string, from = 0) =>
  keypadValue(
    [...keys].reduce(
      (pad, key) => pressKey(pad, ({ '±': 'sign', '<': 'back' }[key] ?? key) as KeypadKey, 3),
      keypadOf(from),
    ),
  )

// With 1.0005 the third zero would fill the last place and is dropped, so the 5 lands there and
// gives 1.005. A fourth decimal other than zero rounds instead: 12.5056 gives 12.506. A second
// point clears the pad and leaves decimal mode, so 12..34 gives 34.
test.each([
  ['12.5', 12.5],
  ['.5', 0.5],
  ['1.05', 1.05],
  ['1.0005', 1.005],
  ['12.505', 12.505],
  ['12.5056', 12.506],
  ['12.5<', 12],
  ['12..', 0],
  ['12..34', 34],
  ['7±', -7],
  ['7±±', 7],
  ['7±<', 0],
  ['0±5', 5],
  ['9999999999999998', 0],
])('the keys %s give %d', (keys, value) => expect(typed(keys)).toBe(value))

test('a picked item is counted up, and its discount never exceeds its amount', () => {
  const sheet = emptySheet()
  addItem(sheet, item(1))
  addItem(sheet, item(2))
  // The id comes as text here. It must still match the line with the number 1, which is counted up
  // in its place below the newer item.
  addItem(sheet, { ...item(1), id: '1' as never })
  expect(sheet.products.map(({ item_id, quantity, amount }) => [item_id, quantity, amount])).toEqual([
    [2, 1, 10],
    [1, 2, 20],
  ])
  const [, line] = sheet.products
  const discounts: [PosEntry['discount_type'], number, number][] = [
    ['percentage', 10, 2],
    ['percentage', 150, 20],
    ['flat', 5, 5],
    ['flat', 50, 20],
  ]
  // The line amounts to 20, so 10 % is 2, while 150 % and a flat 50 are both cut to 20.
  for (const [discount_type, discount_value, discount_amount] of discounts) {
    changeLine(line, { discount_type, discount_value })
    expect(line.discount_amount).toBe(discount_amount)
  }
  addItem(sheet, item(1))
  // The flat 50 is still on the line. A third piece raises the amount to 30, and the cut discount
  // grows with it.
  expect(line.discount_amount).toBe(30)
})

test('an item that is scanned while a line is being edited leaves the change to that line', async () => {
  const { root } = mount(PosSheetCart, { sheet: 1 }, {}, { install: installMixin })
  const store = usePosStore()
  const press = async (label: string) => {
    // Searches the body as well, since a button may be rendered outside the mounted root. Buttons
    // inside the root come first.
    const buttons = [...root.querySelectorAll('button'), ...document.body.querySelectorAll('button')]
    buttons.find(({ textContent }) => textContent!.trim() === label)!.click()
    await nextTick()
  }
  store.addItemToActiveSheet(item(1))
  await nextTick()
  await press('shared.quantity')
  await press('7')
  // The new item goes to the top and moves the edited line from the first place to the second. The
  // 7 must follow the line, not the place.
  store.addItemToActiveSheet(item(2))
  await press('shared.confirm')
  expect(store.activeOperatorSheet.products.map(({ item_id, quantity }) => [item_id, quantity])).toEqual([
    [2, 1],
    [1, 7],
  ])
})

test('a cart that is paid again after its answer was lost keeps its key, and the next cart has another', async () => {
  const { sent } = fakeServer({
    'POST modules/pos/orders': () => {
      // The request fails without any response, as it does when the answer is lost.
      throw undefined
    },
  })
  const pay = async () => {
    const { root, unmount } = mount(PosOrderCheckout)
    const { operator } = usePosStore()
    // `open` keeps the carts between the mounts. `closeSheet` gives it a new `sheets` object, so
    // it has to be copied into the store again before each payment.
    Object.assign(operator, open)
    await nextTick()
    const buttons = [...root.querySelectorAll<HTMLElement>('button')]
    buttons.find(({ textContent }) => textContent!.trim() === 'shared.confirm')!.click()
    // The request has to end before the component is unmounted and the next payment starts.
    await vi.waitFor(() => expect(root.querySelector('.n-button--loading')).toBeNull())
    unmount()
  }
  const open = openSheets()
  await pay()
  await pay()
  // The only cart is replaced by an empty one with a new random key.
  closeSheet(open)
  await pay()
  const [first, again, next] = sent.map(({ data }) => (data as { key: string }).key)
  expect([again === first, next === first]).toEqual([true, false])
})

test('a customer who is corrected on another page is so in every cart, and in the list from which carts take him', async () => {
  fakeServer({ 'PUT modules/common/resources/customers/7': { data: { id: 7, address: 'New Road 2' } } })
  const { operator } = usePosStore()
  const customer = (id: number) => ({ id, address: 'Old Road 1' }) as Customer
  addSheet(operator)
  operator.sheets[1].customer = customer(7)
  operator.sheets[2].customer = customer(8)
  // A separate object with the same id as the customer in the first cart. The store has to find
  // both by id, and changing one does not change the other.
  operator.clients.data = [customer(7)]
  await useSharedResourcesStore().updateCustomer({ id: 7, address: 'New Road 2' })
  const known = [operator.sheets[1].customer, operator.sheets[2].customer, ...operator.clients.data]
  expect(known.map(one => one?.address)).toEqual(['New Road 2', 'Old Road 1', 'New Road 2'])
})

test('a cart that closes lets the later ones move down with what they hold', () => {
  const open = openSheets()
  const inCarts = () => open.sheetTabs.map(tab => open.sheets[tab].products.map(({ item_id }) => item_id))
  for (const id of [1, 2, 3]) {
    if (id > 1) addSheet(open)
    addItem(open.sheets[id], item(id))
  }
  // `addSheet` selects the cart it adds, so the middle one has to be selected again before it is
  // closed.
  open.selectedSheet = 2
  closeSheet(open)
  // The third cart becomes number 2 with its item, and the selection stays on 2.
  expect([inCarts(), open.selectedSheet]).toEqual([[[1], [3]], 2])
  closeSheet(open)
  closeSheet(open)
  expect([inCarts(), open.selectedSheet]).toEqual([[[]], 1])
  // One cart is open, so nine of the twelve calls add one and the last three do nothing.
  for (let more = 0; more < 12; more++) addSheet(open)
  expect(open.sheetTabs).toHaveLength(mostSheets)
})

test.each([
  ['in_house', 0, 37.2, 12.8],
  ['takeaway', 0, 34.2, 15.8],
  ['delivery', 5, 39.2, 10.8],
] as const)('an order %s comes to its total', (delivery_type, delivery_cost, total, change_amount) => {
  // In house, 35 less 5 leaves 30. Service adds 3 and tax adds 4.2, which makes 37.2, and 12.8 of
  // the 50 goes back. Takeaway has no service, and delivery adds its cost of 5 instead.
  const products = [{ amount: 20, discount_amount: 5 }, { amount: 15 }]
  const rates = { services_rate: '10', vat_rate: 14 }
  const totals = posOrderTotals({ products, delivery_type, delivery_cost, paid_amount: 50 }, rates, 'EGP')
  expect(totals).toMatchObject({ subtotal: 35, discount_amount: 5, tax_amount: 4.2, total, change_amount })
})

test('an order is rounded once: 1.51 less 5 %, with 14 % of tax, is 1.63533', () => {
  // 1.51 less 5 % is 1.4345, and with tax 1.63533, which rounds to 1.64. Rounding the line to 1.43
  // first would end at 1.63.
  const line = posLineAmounts({ price: 1.51, quantity: 1, discount_type: 'percentage', discount_value: 5 })
  const sale = { products: [line], delivery_type: 'takeaway' as const, delivery_cost: 0, paid_amount: 0 }
  expect(posOrderTotals(sale, { vat_rate: 14 }, 'EGP').total).toBe(1.64)
})

// Runs after a failed test too, so fake timers cannot leak into the next one.
afterEach(() => vi.useRealTimers())

test('a scan is told from typing, gives back what it has typed, and its Enter presses nothing', () => {
  vi.useFakeTimers()
  const [codes, restored, entered]: [string[], string[], string[]] = [[], [], []]
  const stops = [listenForScans(code => codes.push(code)), keptFromScans(() => () => restored.push('keypad'))]
  const enter = ({ key }: KeyboardEvent) => entered.push(key)
  window.addEventListener('keydown', enter)
  const field = document.body.appendChild(document.createElement('input'))
  field.value = '0100'
  field.focus()
  let now = 1000
  const type = (text: string, msEach: number, ends = true) => {
    for (const key of [...text, ...(ends ? ['Enter'] : [])]) {
      now += msEach
      const event = new KeyboardEvent('keydown', { key, cancelable: true, bubbles: true })
      // The listener measures speed by `timeStamp`, which an event's constructor does not accept,
      // so it is defined on the event itself.
      Object.defineProperty(event, 'timeStamp', { value: now })
      // A dispatched event types nothing by itself. The character is added here unless a listener
      // has cancelled the key.
      if (field.dispatchEvent(event) && key.length === 1) field.value += key
    }
    vi.advanceTimersByTime(100)
    now += 1000
  }
  // Six characters within 25 ms are a scan, as up to 180 ms are allowed for them. The next call
  // has only five characters, and the third takes 300 ms, so both count as typing and their Enter
  // gets through.
  type('622100', 5)
  type('62210', 5)
  type('622100', 60)
  expect([codes, restored, entered.filter(key => key === 'Enter')]).toEqual([
    ['622100'],
    ['keypad'],
    ['Enter', 'Enter'],
  ])
  // The scanned code was taken out again, and the two typed ones follow the 0100 that was there
  // before.
  expect(field.value).toBe('010062210622100')
  stops.forEach(stop => stop())
  type('622100', 5)
  expect(codes).toHaveLength(1)
})

// A sale exactly at the start of the range still counts, and one at 00:10 belongs to the new day.
// A single day is split into hours, so 16:40 stands under 4 PM. More than two years are split into
// years.
test.each([
  ['2026-11-01', '2026-11-30', '2026-11-15T23:30', '2026/11/15'],
  ['2026-12-01', '2026-12-31', '2026-12-01T00:00', '2026/12/01'],
  ['2026-12-01', '2026-12-31', '2026-12-27T00:10', '2026/12/27'],
  ['2026-12-27', '2026-12-27', '2026-12-27T16:40', '4 PM'],
  ['2023-01-01', '2026-12-31', '2026-12-31T23:00', '2026'],
])('from %s to %s, what was sold at %s stands under %s', (from, to, sold, label) => {
  // The borders are local times written as ISO, so the expected labels do not depend on the time
  // zone of the machine.
  const range = [new Date(`${from}T00:00`), new Date(`${to}T23:59:59.999`)].map(border => border.toISOString())
  const { points, labels } = dailyPoints(range)
  expect(labels.length).toBeLessThanOrEqual(31)
  const sales = salesBetween(points, [{ created_at: new Date(sold).toISOString(), total_sales: 5 }])
  expect(labels.filter((_, place) => sales[place])).toEqual([label])
})

test('a card that was done here comes back only when it waits again, and old news changes nothing', async () => {
  vi.useFakeTimers()
  interface Card extends StripCard {
    status: string
  }
  // `second` sets the time of the update, which decides whether a piece of news is older than the
  // card on the board.
  const card = (id: number, second: number, status: string): Card => ({ id, updated_at: `10:00:0${second}`, status })
  let changed: Card[] = []
  const arrived = vi.fn<(cards: Card[]) => void>()
  const source = { tab: 'all', page: async () => undefined, changes: async () => changed, arrived } as const
  let strip!: ReturnType<typeof useCardStrip<Card, 'all'>>
  const board = defineComponent(() => {
    strip = useCardStrip<Card, 'all'>({ ...source, waits: ({ status }) => status === 'pending' })
    return () => h('div')
  })
  onTestFinished(mount(board).unmount)
  const afterNews = async (...news: Card[]) => {
    changed = news
    await vi.advanceTimersByTimeAsync(30_000)
    return strip.cards.map(({ id, status }) => `${id} ${status}`)
  }
  expect(await afterNews(card(1, 1, 'pending'), card(2, 1, 'pending'))).toHaveLength(2)
  // Both cards are now newer here than in the first news, and the first one is then taken off the
  // board.
  strip.put([card(1, 3, 'finished'), card(2, 3, 'preparing')])
  void strip.remove(1)
  // The news about card 1 is no newer than what was done here, and that about card 2 is older, so
  // neither changes the board.
  expect(await afterNews(card(1, 3, 'finished'), card(2, 2, 'pending'))).toEqual(['2 preparing'])
  // This news is newer, but a card with this status does not wait, so it stays away.
  expect(await afterNews(card(1, 4, 'handed'))).toEqual(['2 preparing'])
  expect(arrived).toHaveBeenCalledTimes(1)
  expect(await afterNews(card(1, 5, 'pending'))).toEqual(['2 preparing', '1 pending'])
})
