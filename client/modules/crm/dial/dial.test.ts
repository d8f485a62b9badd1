/*
 * Tests the dial store against a faked phone: `report` plays the phone's messages and `placed`
 * collects the numbers that were called. Fake timers give each call an exact length.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { platform, type CallState } from '@/core/platform'
import { useDialogsStore } from '@/core/stores/dialogs'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'
import { useCrmStore } from '../store'
import { useDialStore } from './dial'

let report: (state: CallState) => void
let placed: string[]

beforeEach(() => {
  setActivePinia(createPinia())
  vi.useFakeTimers()
  placed = []
  platform.placeCall = async number => void placed.push(number)
  platform.watchCalls = async given => void (report = given)
  useSharedResourcesStore().getCustomerByPhoneNumber = async number =>
    number === '+20100' ? { id: 1, member_id: 9 } : null
  // The store's module listens only once, so from the second test on this does nothing and
  // `report` stays the first handler. It still reaches the fresh store, because it asks for
  // `useDialStore()` at each report.
  useDialStore().listen()
})
afterEach(() => vi.useRealTimers())

const dial = (number: string) => Object.assign(useDialStore(), { number }).dial()
const talk = async (milliseconds: number) => {
  report('started')
  await vi.advanceTimersByTimeAsync(milliseconds)
  report('ended')
  // The listener doesn't wait for `end()`, so this lets the promises of saving settle.
  await vi.advanceTimersByTimeAsync(0)
}

test('a number gets its dial code, and that of a colleague’s customer is called only after a warning', async () => {
  // The empty number places no call, a local one loses its zero, and those with `+` or `00` stay
  // as typed.
  for (const number of ['', '122', '010 0555 0199', '+44122', '0044122']) await dial(number)
  for (const answer of ['decline', 'accept'] as const) {
    const dialling = dial('100')
    // Lets the customer lookup finish, so that the warning is open.
    await vi.advanceTimersByTimeAsync(0)
    useDialogsStore().items[0][answer]!()
    await dialling
  }
  expect(placed).toEqual(['+20122', '+201005550199', '+44122', '0044122', '+20100'])
})

test('a call whose log could not be saved is kept, and holds no later one back', async () => {
  const store = vi.fn().mockRejectedValueOnce(new Error('offline')).mockResolvedValue({ id: 1 })
  useCrmStore().storeCallLog = store
  await dial('122')
  await talk(61_900)
  expect(useDialStore()).toMatchObject({ saving: false, number: '122' })

  await dial('133')
  await talk(5000)
  // The pad was emptied after the second log was saved, so this call has no number and is not
  // logged.
  await talk(1000)
  // Leaves out the first attempt, which failed. The 61.9 seconds are cut to 61.
  expect(store.mock.calls.slice(1).flat()).toMatchObject([
    { phone_number: '+20122', country_code: '20', duration: 61 },
    { phone_number: '+20133', country_code: '20', duration: 5 },
  ])
  expect(useDialStore()).toMatchObject({ number: '', unsaved: [] })
})
