import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { useActivityTracker } from './activity-tracker'
import { loadMessages } from './i18n'
import { useAlertStore, type AlertItem } from './stores/alert'
import { useAuthStore } from './stores/auth'
import { useTenantStore } from './stores/tenant'
import { fakeServer } from './testing/fake-server'

const minute = 60_000
const tracker = useActivityTracker()
let server: ReturnType<typeof fakeServer>

/** Opens the page at this minute of an hour. The random number is either the smallest or the largest. */
const openAt = (start: number, random = 0) => {
  vi.useFakeTimers({ now: new Date(2026, 0, 5, 9, start) })
  vi.spyOn(Math, 'random').mockReturnValue(random)
  tracker.init()
}

beforeAll(() => loadMessages('en'))
beforeEach(() => {
  server = fakeServer()
  useTenantStore().tenant = { public_key: 'k', subdomain: 'demo', state: 'installed' }
  useAuthStore().member = { id: 1 }
})
afterEach(() => {
  tracker.reset()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test.each([
  [0, 0, 1],
  [0, 0.999, 59],
  [45, 0, 45],
  [45, 0.999, 59],
  [59, 0.5, 59],
])('opened at minute %i with chance %d, asks at minute %i', (start, random, expected) => {
  openAt(start, random)
  while (!useAlertStore().count) vi.advanceTimersByTime(5000)
  expect(new Date().getMinutes()).toBe(expected)
})

test('asks once an hour, however often it is started, and only a member who is logged in', () => {
  const { member } = useAuthStore()
  useAuthStore().member = null
  openAt(10)
  tracker.init()
  vi.advanceTimersByTime(5 * minute)
  expect(server.sent).toEqual([])
  useAuthStore().member = member
  vi.advanceTimersByTime(40 * minute)
  expect(server.sent).toHaveLength(1)
  vi.advanceTimersByTime(60 * minute)
  expect(server.sent).toHaveLength(2)
})

test('asks once an hour also when the page is loaded anew', async () => {
  openAt(57)
  vi.advanceTimersByTime(minute)
  expect(server.sent).toHaveLength(1)
  vi.resetModules()
  const reloaded = (await import('./activity-tracker')).useActivityTracker()
  reloaded.init()
  vi.advanceTimersByTime(minute)
  expect(server.sent).toHaveLength(1)
  reloaded.reset()
})

test.each<[string, string, (alert: AlertItem) => void]>([
  ['confirmed', 'a click', alert => alert.clickCallback!({ destroy() {} })],
  ['missed', 'a closed alert', alert => alert.closed!()],
  ['missed', 'an alert that a hidden tab never closes', () => {}],
])('records %s once for %s', (status, _, happens) => {
  openAt(10)
  vi.advanceTimersByTime(5000)
  const [alert] = useAlertStore().items
  expect(alert).toMatchObject({ closeable: false, displaySeconds: 10, message: expect.stringContaining('10') })
  vi.advanceTimersByTime(9900)
  happens(alert)
  vi.advanceTimersByTime(100)
  expect(useAlertStore().count).toBe(0)
  expect(server.sent.map(({ url, data }) => [url, data])).toEqual([['/modules/common/activities/tracks', { status }]])
})
