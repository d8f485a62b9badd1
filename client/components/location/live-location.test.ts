/*
 * Checks position tracking on a simulated Android phone, with a fake channel, server and clock.
 * `moveTo` feeds the running watches, `told` collects what goes to the channel, and `server.sent`
 * what is stored. The tested module keeps its channel, subscribers and tracking state between
 * tests, and `beforeEach` does not reset them, so each test has to end with everything stopped and
 * unsubscribed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { platform, type Coordinates } from '@/core/platform'
import { useAuthStore } from '@/core/stores/auth'
import { useTenantStore } from '@/core/stores/tenant'
import { fakeServer } from '@/core/testing/fake-server'
import { useLiveLocation } from './live-location'

const told: any[] = []
const channels = { open: 0 }
// Vitest moves this call above the imports, so the factory itself must not touch `told` or
// `channels`. Only the functions in it do, once they are called.
vi.mock('./live-channel', () => ({
  openLiveChannel: () => {
    channels.open++
    return { tell: (message: unknown) => told.push(message), listen: () => {}, close: () => channels.open-- }
  },
}))

/** A phone whose movements the test controls. */
const watches = new Set<(position: Coordinates) => void>()
const moveTo = (latitude: number, longitude: number) => watches.forEach(moved => moved({ latitude, longitude }))

let server: ReturnType<typeof fakeServer>
beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 3, 5, 12) })
  server = fakeServer()
  told.length = 0
  Object.assign(platform, {
    system: 'android',
    position: async () => ({ latitude: 30, longitude: 31 }),
    watchPosition: async (_: unknown, moved: (position: Coordinates) => void) => {
      watches.add(moved)
      return () => watches.delete(moved)
    },
  } satisfies Partial<typeof platform>)
  useTenantStore().tenant = { public_key: 'k3x', subdomain: 'demo', state: 'installed' }
  const auth = useAuthStore()
  auth.setLocalToken('token')
  auth.setSession({ user: { id: 7, name: 'Mona' }, member: { id: 3 } })
})
afterEach(() => vi.useRealTimers())

const points = () => server.sent.map(({ data }) => (data as any).coords)

test('a phone tells where it is in the tracking hours, and leaves points at any hour', async () => {
  const { subscribe, unsubscribe, startTracking, stopTracking } = useLiveLocation()
  subscribe()
  // Another setting has changed in the meantime. Tracking starts again, but only once.
  await Promise.all([startTracking(), startTracking()])
  // Starting again first ends the old watch and timers. A sending timer left over would turn the
  // 60 messages below into 120.
  await startTracking()
  await vi.advanceTimersByTimeAsync(0)
  expect(watches.size).toBe(1)
  moveTo(30.5, 31.5)

  const sentAt = async (hour: number, minute: number) => {
    vi.setSystemTime(new Date(2026, 3, 5, hour, minute))
    told.length = server.sent.length = 0
    // Five minutes hold 60 messages, one every 5 seconds, and one stored point, due after 300
    // seconds.
    await vi.advanceTimersByTimeAsync(300_000)
    return [told.length, points()]
  }
  const point = { lat: 30.5, lon: 31.5 }
  expect(await sentAt(22, 30)).toEqual([60, [point]])
  expect(told[0]).toEqual({ name: 'Mona', user_id: 7, member_id: 3, coords: JSON.stringify(point) })
  // At 23:00 the tracking hours are over, so no messages go out, but `storePoint` does not look at
  // the hour.
  expect(await sentAt(23, 0)).toEqual([0, [point]])

  await stopTracking()
  unsubscribe()
  // Stopping has itself stored a last point, which `sentAt` discards before it counts.
  expect(await sentAt(12, 0)).toEqual([0, []])
  expect([watches.size, channels.open]).toEqual([0, 0])
})

test('a map that closes takes neither the channel nor the watch from the tracker, and leaves none behind', async () => {
  const [tracker, map] = [useLiveLocation(), useLiveLocation()]
  tracker.subscribe()
  await tracker.startTracking()
  map.subscribe()
  await map.setupBgGeolocation()
  expect([watches.size, channels.open]).toEqual([2, 1])
  map.stopBgGeolocation()
  map.unsubscribe()
  expect([watches.size, channels.open]).toEqual([1, 1])

  // The stop comes while the start still waits for the first position. `run` has changed by then,
  // so the start returns before it requests a watch.
  const begun = map.setupBgGeolocation()
  map.stopBgGeolocation()
  await begun
  expect(watches.size).toBe(1)
  await tracker.stopTracking()
  tracker.unsubscribe()
  expect([watches.size, channels.open]).toEqual([0, 0])
})
