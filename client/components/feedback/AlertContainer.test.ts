/*
 * Runs the container for alerts, dialogs and messages against the real stores and looks at what
 * reaches the document. A test adds an item to a store, moves the fake clock on and then reads the
 * cards, the dialog or the text of the page. The timers move only through `pass`, so waiting a
 * minute costs nothing, but a look at the page without a `pass` before it can come too early.
 */
import { NDialogProvider, NMessageProvider, NNotificationProvider } from 'naive-ui'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { h } from 'vue'
import { useAlertStore } from '@/core/stores/alert'
import { useDialogsStore } from '@/core/stores/dialogs'
import { useMessageStore } from '@/core/stores/message'
import { mount } from '@/core/testing/mount'
import AlertContainer from './AlertContainer.vue'

vi.mock('@/core/logger', () => ({ useClientLogger: () => ({ init: () => {} }) }))

/**
 * The async form also lets promises run between the timers, which Vue needs to redraw.
 */
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
const cards = () => [...document.querySelectorAll('.n-notification')].map(card => card.textContent)
const button = (text: string) =>
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.trim() === text)

let unmount: () => void

beforeEach(async () => {
  vi.useFakeTimers()
  // From the outside in: the container must be a descendant of the three providers to reach their
  // services. `render(4)` finds no component and ends the nesting.
  const nest = [NNotificationProvider, NMessageProvider, NDialogProvider, AlertContainer]
  const render = (level = 0): any => nest[level] && h(nest[level] as any, null, { default: () => render(level + 1) })
  ;({ unmount } = mount({ render: () => render() }))
  await pass(0)
})

afterEach(() => {
  unmount()
  // Cards and dialogs are drawn into the body, outside the mounted root, so one left over would be
  // found by the next test.
  document.body.innerHTML = ''
  vi.useRealTimers()
})

it('shows an alert for three seconds and forgets it', async () => {
  const alerts = useAlertStore()
  const closed = vi.fn()
  // Zero seconds counts as no choice and gives the usual three: the card is still there after 2900
  // ms, and `closed` has run after 3001 ms.
  alerts.add({ title: 'Saved', type: 'success', displaySeconds: 0, closed })
  await pass(2900)
  expect(cards()).toEqual(['Saved'])
  await pass(101)
  expect(closed).toHaveBeenCalledOnce()
  await pass(1000)
  expect([cards(), alerts.count]).toEqual([[], 0])
})

it('keeps a lasting alert until it is removed by its id', async () => {
  const alerts = useAlertStore()
  const id = alerts.add({ title: 'Uploading', type: 'loading', displayForever: true, closeable: false })
  // Shows that time really passes: this alert goes after its second while the lasting one stays.
  alerts.add({ title: 'Other', displaySeconds: 1 })
  await pass(60_000)
  expect(cards()).toEqual(['Uploading'])
  alerts.remove(id)
  await pass(1000)
  expect(cards()).toEqual([])
})

it('runs the action of an alert and closes its card', async () => {
  const act = vi.fn()
  useAlertStore().add({ title: 'New call', clickLabel: 'Open', clickCallback: act, displayForever: true })
  await pass(100)
  button('Open')!.click()
  await pass(1000)
  expect(act).toHaveBeenCalledOnce()
  expect(cards()).toEqual([])
})

it('never shows an alert of an unknown type', async () => {
  useAlertStore().add({ title: 'Odd', type: 'odd' as any })
  await pass(100)
  expect(cards()).toEqual([])
})

it('asks with the usual words and only the buttons that do something', async () => {
  const accept = vi.fn()
  // `accept` alone gives one button, and `closable: false` takes the cross away. Without a title
  // or a text, the usual message keys appear.
  useDialogsStore().add({ accept, closable: false })
  await pass(100)
  const dialog = document.querySelector('.n-dialog')!
  expect(dialog.textContent).toContain('shared.confirm')
  expect(dialog.textContent).toContain('shared.are_you_sure_about_that' + 'shared.question_mark')
  expect(dialog.querySelectorAll('button')).toHaveLength(1)
  expect(dialog.querySelector('.n-dialog__close')).toBeNull()
  button('shared.ok')!.click()
  expect(accept).toHaveBeenCalledOnce()
})

it('keeps a message alive until its poster lets it go', async () => {
  const messages = useMessageStore()
  const message = messages.addMessage({ message: 'Working', keepAlive: true, type: 'loading' })
  await pass(60_000)
  expect(document.body.textContent).toContain('Working')
  // The store hands out the live object, so changing `shown` is enough to close the message.
  message.shown = false
  await pass(2000)
  expect(document.body.textContent).not.toContain('Working')
  expect(messages.count).toBe(0)
})
