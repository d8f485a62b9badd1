/*
 * Runs the phone and the browser side of push messages against mocked libraries. Both sides pass
 * messages to one module-wide listener list, so the single mock `heard` shows what arrives from
 * either.
 */
import { PushNotifications } from '@capacitor/push-notifications'
import { getToken, onMessage } from '@firebase/messaging'
import { beforeEach, expect, test, vi } from 'vitest'
import { usePushEventListeners } from './listeners'
import { registerPushNotifications } from './phone'
import { useFcm } from './web'

// This must run before the imports: `web` decides while it loads whether to connect, and without a
// project it would stay disconnected. The project is itself a JSON string, because `connect`
// parses it again.
vi.hoisted(() => {
  document.body.innerHTML = '<script id="client-settings" type="application/json">{"pushProject":"{}"}</script>'
})
vi.mock('@firebase/app', () => ({ initializeApp: () => ({}) }))
vi.mock('@firebase/messaging', () => ({
  isSupported: async () => true,
  getMessaging: () => ({}),
  getToken: vi.fn(async () => 'browser-token'),
  onMessage: vi.fn(),
}))
vi.mock('@capacitor/push-notifications', () => ({
  PushNotifications: { addListener: vi.fn(), requestPermissions: vi.fn(), register: vi.fn() },
}))

const written = vi.spyOn(console, 'info').mockImplementation(() => {})
const heard = vi.fn()
beforeEach(() => {
  // Clears the recorded calls. The list of listeners outlives a test, but adding `heard` again has
  // no effect, so each message still reaches it once.
  vi.clearAllMocks()
  usePushEventListeners().setEventListener(heard)
})

test('a phone keeps its newest token, out of the console, and hands messages on', async () => {
  const events: Record<string, (data: any) => void> = {}
  // Keeps each listener by its event name, so the test can play the events itself. A second
  // registration replaces the first one's entries.
  vi.mocked(PushNotifications.addListener).mockImplementation(async (name: string, listener: any) => {
    events[name] = listener
    return { remove: async () => {} }
  })
  vi.mocked(PushNotifications.requestPermissions).mockResolvedValueOnce({ receive: 'denied' })
  await registerPushNotifications()
  // The four listeners are added before permission is asked, so they exist even after a refusal;
  // only `register` is left out.
  expect(PushNotifications.register).not.toHaveBeenCalled()
  expect(Object.keys(events)).toHaveLength(4)

  vi.mocked(PushNotifications.requestPermissions).mockResolvedValueOnce({ receive: 'granted' })
  await registerPushNotifications()
  expect(PushNotifications.register).toHaveBeenCalledOnce()
  for (const value of ['old-token', 'new-token']) events.registration({ value })
  expect(localStorage.getItem('FCM_DEVICE_TOKEN')).toBe('new-token')
  // The listener logs that the registration succeeded, but not the value, so neither "old-token"
  // nor "new-token" may appear here.
  expect(JSON.stringify(written.mock.calls)).not.toContain('token')

  events.pushNotificationReceived({ data: { id: '7' } })
  expect(heard.mock.calls).toEqual([[{ data: { id: '7' } }]])
})

test('a browser hands each message on once, and gives its token only with permission', async () => {
  // The registration is active from the start, so `registerWorker` does not wait for a state
  // change.
  const register = vi.fn(async () => ({ active: true }))
  vi.stubGlobal('navigator', { ...navigator, serviceWorker: { register } })
  // The second call finds `subscribed` already set. With two subscriptions, the loop below would
  // deliver the message twice.
  const [fcm] = [useFcm()!, useFcm()!]
  await vi.waitFor(() => expect(onMessage).toHaveBeenCalled())
  for (const [, listener] of vi.mocked(onMessage).mock.calls) (listener as (message: object) => void)({ data: {} })
  expect(heard).toHaveBeenCalledOnce()

  vi.stubGlobal('Notification', { requestPermission: async () => 'denied' })
  expect(await fcm.getFcmToken()).toBeUndefined()
  vi.stubGlobal('Notification', { requestPermission: async () => 'granted' })
  expect(await fcm.getFcmToken()).toBe('browser-token')
  // The refused attempt returns before it registers the service worker, so the one call comes from
  // the granted attempt.
  expect(register.mock.calls).toEqual([[expect.stringMatching(/^\/ist\//)]])
  expect(vi.mocked(getToken).mock.lastCall?.[1]).toMatchObject({ serviceWorkerRegistration: { active: true } })
})
