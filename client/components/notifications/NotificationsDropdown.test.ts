/*
 * Mounts the notifications dropdown for a logged-in user and checks it through the page, the
 * requests and the router. `show` and `showAnswers` start the fake server, mount the dropdown and
 * open its panel; after that, tests click rows or call the captured realtime listeners as the
 * server would. Time is faked, so nothing asynchronous is sure to have happened until `pass` has
 * been awaited.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { h } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { globalMixin } from '@/core/mixin'
import { useAlertStore } from '@/core/stores/alert'
import { useAuthStore } from '@/core/stores/auth'
import { useDialogsStore } from '@/core/stores/dialogs'
import { useTenantStore } from '@/core/stores/tenant'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import { mayLeavePage, moveOn, useUnsaved } from '@/core/unsaved'
import { notificationComponents } from './notification'
import NotificationsDropdown from './NotificationsDropdown.vue'

/**
 * Holds one listener for each event name, so a test can raise an event by calling it. It is
 * hoisted because the mock below is moved above the imports.
 */
const realtime = vi.hoisted(() => new Map<string, (data?: unknown) => unknown>())
vi.mock('@/core/realtime/realtime-client', () => ({
  useRealtimeClient: () => ({
    initClient: () => {},
    addEventListeners: (event: string, listener: () => void) => realtime.set(event, listener),
    removeEventListeners: (event: string) => realtime.delete(event),
  }),
}))

/** The end of the list counts as always visible. */
vi.stubGlobal(
  'IntersectionObserver',
  class {
    constructor(private see: (entries: object[]) => void) {}
    /**
     * Reports at once, within the call, so further pages load without any scrolling.
     */
    observe = () => this.see([{ isIntersecting: true }])
    disconnect = () => {}
  },
)

const path = 'modules/common/resources/notifications'
const note = (id: number, more = {}) => ({ id, body: `Note ${id}`, created_at: '2026-01-01T10:00:00Z', ...more })
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

let server: ReturnType<typeof fakeServer>
let unmount: () => void
/**
 * The names come from the first part of the path: 'home' for `/`, and 'order' for `/order/:id`,
 * which is what the actions give as `route`. All tests share this router, so its address carries
 * over from one to the next.
 */
const router = createRouter({
  history: createMemoryHistory(),
  routes: ['/', '/order/:id'].map(path => ({ path, name: path.split('/')[1] || 'home', component: {} })),
})
router.beforeEach(() => mayLeavePage())

const pageOf = (data: object[], unseen_count: number, current_page = 1, last_page = 1) => ({
  data,
  current_page,
  last_page,
  extra: { unseen_count },
})
const show = (data: object[], unseen_count: number) => showAnswers(() => pageOf(data, unseen_count))
const showAnswers = async (answer: (request: any) => unknown) => {
  server = fakeServer({ [`GET ${path}`]: answer })
  // The session and tenant are set in a parent's setup because the notification centre reads them
  // once, in its own. If they came later, it would neither fetch the list nor listen for events.
  const loggedIn = {
    setup() {
      useAuthStore().setSession({ user: { id: 17 } })
      useTenantStore().tenant = { public_key: 'k3x', subdomain: 'nile', state: 'installed' }
      return () => h(NotificationsDropdown)
    },
  }
  ;({ unmount } = mount(loggedIn, {}, {}, router, { install: app => void app.mixin(globalMixin) }))
  await pass(0)
  bell().click()
  await pass(0)
}
const bell = () => document.querySelector<HTMLElement>('.bell')!
const count = () => bell().querySelector('.count')?.textContent
const rows = () => [...document.querySelectorAll<HTMLElement>('li button')]
const click = async (index: number) => {
  // Without visible rows the panel is opened first, so a test can click several times in a row.
  if (!rows().length) bell().click()
  await pass(0)
  rows()[index].click()
  await pass(1000)
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  // Unmounting comes first, while the page and the fake clock still exist. It also takes the
  // listeners out of `realtime`.
  unmount()
  document.body.innerHTML = ''
  vi.useRealTimers()
})

test('a notification is counted as seen once, however often it is clicked', async () => {
  await show([note(1), note(2, { seen: true })], 10)
  expect(count()).toBe('9+')
  await click(0)
  await click(0)
  await click(1)
  expect(count()).toBe('9')
  // The first request is the one for the list. Only one other may follow, because `open` marks the
  // record as seen before it sends anything, and note 2 was seen from the start.
  expect(server.requests.slice(1)).toEqual([`PUT ${path}/1/read`])
})

test('a list that could not be fetched is not called empty, and older notifications can be reached', async () => {
  let down = true
  // Each page holds a single note whose id is the page number, so the texts show which pages
  // arrived and in what order.
  await showAnswers(({ params: { page } }) =>
    down ? Promise.reject(new Error('offline')) : pageOf([note(page)], 2, page, 2),
  )
  const panel = document.querySelector('.panel')!
  // Until an answer has brought the unseen count, `listed` is false and nothing may be said about
  // the list being empty.
  expect(panel.textContent).not.toContain('shared.you_are_up_to_date')
  down = false
  // One click is enough for both pages: `loadMore` continues from page 0 to 1, and as the end of
  // the list still counts as visible, on to 2, the last.
  panel.querySelector<HTMLElement>('[role=alert] .btn')!.click()
  await pass(0)
  expect([count(), ...rows().map(row => row.querySelector('bdi')!.textContent)]).toEqual(['2', 'Note 1', 'Note 2'])
})

test('an arriving notification is listed, counted and announced, and opens what it is about', async () => {
  await show([note(1)], 1)
  realtime.get('notification')!(note(2, { action: '{"type":"click","route":"order","params":{"id":5}}' }))
  // Note 1 is already in the list, so it is announced but neither added nor counted: 1 unseen and
  // the new note 2 make 2.
  realtime.get('notification')!(note(1))
  await pass(0)
  expect(count()).toBe('2')
  expect(rows().map(row => row.querySelector('bdi')!.textContent)).toEqual(['Note 2', 'Note 1'])

  // The latest card comes first. Note 1 has no action, so its card cannot be clicked.
  const [plain, withAction] = useAlertStore().items
  expect([plain.message, plain.clickCallback]).toEqual(['Note 1', undefined])
  // Clicking the card does the same as clicking the row: the note becomes seen, which lowers the
  // count from 2 to 1, and its action runs.
  withAction.clickCallback!({ destroy: () => {} })
  await pass(0)
  expect(router.currentRoute.value.fullPath).toBe('/order/5')
  expect(count()).toBe('1')
})

test('the components of apps open in the dialog or in the panel, and only those that are known', async () => {
  const Details = { props: ['context'], render: (given: any) => h('mark', `Order ${given.context.id}`) }
  // The map belongs to the module and is not cleared between tests, so each test sets the names it
  // needs.
  notificationComponents.set('Details', async () => Details)
  const action = (more: object) => ({ action: { type: 'click', context: { id: 5 }, ...more } })
  await show(
    [
      note(1, action({ modal: 'Details' })),
      note(2, action({ component: 'Details' })),
      note(3, action({ modal: '../Secret' })),
    ],
    0,
  )
  const within = (part: string) => document.querySelector(`${part} mark`)?.textContent
  await click(0)
  expect([within('.form-dialog'), within('.panel')]).toEqual(['Order 5', undefined])
  await click(1)
  expect(within('.panel')).toBe('Order 5')
  // The name is only looked up in the map and never used as a path. This one is not there, so the
  // dialog shows the text of the notification instead.
  await click(2)
  expect(document.querySelector('.form-dialog')!.textContent).toBe('Note 3')
})

/**
 * A component that always reports unsaved input, so leaving it has to raise a question.
 */
const Form = {
  setup() {
    useUnsaved(() => true)
    return () => h('mark', 'typed')
  },
}
/**
 * Answers the first open question and then removes it, so that the next call does not find it
 * again.
 */
const answer = async (answer: 'accept' | 'decline') => {
  const { items, remove } = useDialogsStore()
  const [question] = items
  question[answer]!()
  remove(question)
  await pass(1000)
}

test.each([
  ['modal', '.form-dialog'],
  ['component', '.panel'],
])('a notification that leads to a page opens its %s there', async (kind, place) => {
  notificationComponents.set('Details', async () => () => h('mark', 'details'))
  // The length of the kind serves as the id, 5 for 'modal' and 9 for 'component', so the two cases
  // lead to different pages.
  const order = { type: 'click', route: 'order', params: { id: kind.length } }
  await show([note(1, { action: { ...order, [kind]: 'Details' } })], 0)
  await click(0)
  expect(router.currentRoute.value.path).toBe(`/order/${kind.length}`)
  expect(document.querySelector(`${place} mark`)?.textContent).toBe('details')
})

test('what is typed in a dialog is not lost without a question, neither when it closes nor to the next notification', async () => {
  notificationComponents.set('Form', async () => Form)
  notificationComponents.set('Details', async () => () => h('mark', 'next'))
  const opening = (modal: string) => ({ action: { type: 'click', modal } })
  await show([note(1, opening('Form')), note(2, opening('Details'))], 0)
  const shown = () => document.querySelector('.form-dialog mark')?.textContent
  await click(0)
  document.querySelector<HTMLElement>('.form-dialog .n-base-close')!.click()
  await pass(0)
  await answer('decline')
  expect(shown()).toBe('typed')
  await click(1)
  await answer('decline')
  expect(shown()).toBe('typed')
  // Note 2 has been marked as seen by the declined attempt, but `open` runs the action on every
  // click, so it can be tried again.
  await click(1)
  await answer('accept')
  expect(shown()).toBe('next')
})

test('what is typed in the panel goes with the page, but not without a question', async () => {
  notificationComponents.set('Form', async () => Form)
  const order = { type: 'click', route: 'order', params: { id: 8 } }
  await show([note(1, { action: { type: 'click', component: 'Form' } }), note(2, { action: order })], 0)
  const shown = () => [document.querySelector('.panel mark')?.textContent, router.currentRoute.value.path]
  // This change of address must raise no question: nobody answers one here, and the input has to
  // be still there afterwards.
  await click(0)
  // The page below was new, and now has the address of its saved record.
  await moveOn(() => router.push('/order/7'))
  // This one really leads to another page. Declining keeps both the input and the address,
  // accepting gives up both.
  await click(1)
  await answer('decline')
  expect(shown()).toEqual(['typed', '/order/7'])
  await click(1)
  await answer('accept')
  expect(shown()).toEqual([undefined, '/order/8'])
  // Every question raised has been answered above, so an extra one would show up here.
  expect(useDialogsStore().items).toEqual([])
})

test('the list is fetched again after a lost connection, and on return to the window half a minute later', async () => {
  await show([], 0)
  const fetches = () => server.requests.length
  window.dispatchEvent(new Event('focus'))
  expect(fetches()).toBe(1)
  // Exactly the limit of 30,000 milliseconds, which already counts as old enough.
  await pass(30_000)
  window.dispatchEvent(new Event('focus'))
  await pass(0)
  // The fetch has just renewed `fetchedAt`, so a further return to the window asks for nothing.
  window.dispatchEvent(new Event('focus'))
  expect(fetches()).toBe(2)
  // After a lost connection the age of the list does not matter, since events may have been
  // missed.
  realtime.get('resumed')!()
  await pass(0)
  expect(fetches()).toBe(3)
})
