/*
 * Follows the client's connections through a fake `SharedWorker` that records what each tab tells
 * it. The session and the listeners are module-wide and survive from one test to the next, so the
 * tests use different users and the last one removes what it added.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useAuthStore } from '../stores/auth'
import { fakeServer } from '../testing/fake-server'
import { useRealtimeClient } from './realtime-client'

/** For each worker, the messages from its tab and the port for answers. */
let workers: { name: string; told: any[]; port: MessagePort }[]

beforeEach(() => {
  fakeServer()
  workers = []
  vi.stubGlobal(
    'SharedWorker',
    class {
      port = { postMessage: (message: any) => this.told.push(message), close: () => {} } as unknown as MessagePort
      told: any[] = []
      constructor(_: URL, { name }: { name: string }) {
        workers.push({ name, told: this.told, port: this.port })
      }
    },
  )
})
afterEach(() => vi.unstubAllGlobals())

const logIn = (id: number, token: string) => {
  localStorage.setItem('qv_tenant_key', 'k3x')
  const auth = useAuthStore()
  auth.setLocalToken(token)
  auth.setSession({ user: { id } })
}

test('each session has one connection, and a new login of the same user gets a new one', () => {
  const { initClient } = useRealtimeClient()
  logIn(17, 'first')
  initClient()
  // The session is still "17 first", so this call returns without creating a worker.
  initClient()
  expect(workers).toMatchObject([
    {
      name: 'Quorvantis ERP (k3x)',
      told: [{ action: 'init', tenantKey: 'k3x', userId: 17, accessToken: 'first', clientApiKey: 'quorvantis' }],
    },
  ])
  logIn(17, 'second')
  initClient()
  // Forcing closes the current connection first. So the second worker is told "second" and then
  // "closing", and a third starts with the same token.
  initClient({ forceConnect: true })
  expect(workers.map(({ told }) => told.map(({ action, accessToken }) => accessToken ?? action))).toEqual([
    ['first', 'closing'],
    ['second', 'closing'],
    ['second'],
  ])
})

test('a listener added twice hears twice, until it is removed once', () => {
  const { initClient, addEventListeners, removeEventListeners } = useRealtimeClient()
  // A session not used before is needed here, otherwise `initClient` would return early and
  // `workers` would stay empty.
  logIn(18, 'token')
  initClient()
  const arrive = () => workers[0].port.onmessage!({ data: { name: 'notification', data: { id: 1 } } } as MessageEvent)
  const listener = vi.fn()
  addEventListeners('notification', listener)
  addEventListeners('notification', listener)
  arrive()
  expect(listener.mock.calls).toEqual([[{ id: 1 }], [{ id: 1 }]])
  // Removes only the first match. One of two entries remains, so the next message brings the count
  // from 2 to 3.
  removeEventListeners('notification', listener)
  arrive()
  expect(listener).toHaveBeenCalledTimes(3)
  removeEventListeners('notification', listener)
})
