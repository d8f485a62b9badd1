import { realtimeKey } from '@contract/realtime'
import { build, settings } from '../build'
import { ownStorage } from '../own-storage'
import { useAuthStore } from '../stores/auth'
import type { RealtimeServer } from './channels'
import { openConnection, type RealtimeMessage, type Subscriber } from './connection'
import type { RealtimeWorkerMessage } from './worker'

type Callback = (data: any) => void
type Release = () => void

const listeners = new Map<string, Callback[]>()

/** The user and session for which the connection was opened. */
let startedFor: string | undefined
let release: Release = () => {}

export const realtimeServer = (): RealtimeServer => ({
  clientApiKey: realtimeKey,
  apiHost: settings.apiHost || location.origin,
})

const announce = ({ name, data }: RealtimeMessage) => {
  for (const callback of [...(listeners.get(name) ?? [])]) callback(data)
}

/** All tabs of a tenant share one worker and so one connection. */
const connectThroughWorker = (subscriber: Subscriber, server: RealtimeServer): Release => {
  const { port } = new SharedWorker(new URL('./worker.ts', import.meta.url), {
    type: 'module',
    name: `Quorvantis ERP (${subscriber.tenantKey})`,
  })
  const tell = (message: RealtimeWorkerMessage) => port.postMessage(message)
  port.onmessage = ({ data }) => announce(data)
  tell({ action: 'init', ...subscriber, ...server })
  return () => {
    tell({ action: 'closing' })
    port.close()
  }
}

const connectFromPage = (subscriber: Subscriber, server: RealtimeServer): Release => {
  const opening = import('pusher-js').then(({ default: Pusher }) => {
    const connection = openConnection(Pusher, server, (_, message) => announce(message))
    connection.subscribe(subscriber)
    return connection
  })
  return () => void opening.then(connection => connection.close())
}

const start = async () => {
  const { user, getAuthToken } = useAuthStore()
  if (!user) return
  const tenantKey = ownStorage.getItem('qv_tenant_key')
  if (!tenantKey) throw new Error('Realtime: init tenantKey not found')
  const accessToken = getAuthToken()
  if (!accessToken) throw new Error('Realtime: init accessToken not found')

  const connect = build.isWeb && 'SharedWorker' in window ? connectThroughWorker : connectFromPage
  release = connect({ tenantKey, userId: user.id, accessToken }, realtimeServer())
}

const close = () => {
  release()
  release = () => {}
}

/** Opens the connection for the present session. Does nothing if there is one already, except with `forceConnect`. */
const initClient = ({ forceConnect = false } = {}) => {
  const { user, getAuthToken } = useAuthStore()
  const session = `${user?.id} ${getAuthToken()}`
  if (startedFor === session && !forceConnect) return
  close()
  startedFor = session
  void start()
}

const addEventListeners = (event: string, callback: Callback) => {
  listeners.set(event, [...(listeners.get(event) ?? []), callback])
}

const removeEventListeners = (event: string, callback: Callback) => {
  const held = listeners.get(event) ?? []
  const first = held.indexOf(callback)
  listeners.set(
    event,
    held.filter((_, index) => index !== first),
  )
}

addEventListener('pagehide', close)
// The browser may keep a page that was left, and show it again in the same state.
addEventListener('pageshow', ({ persisted }) => persisted && startedFor && initClient({ forceConnect: true }))

/** Events for the logged-in user: "notification" with the new record, and "resumed" when a lost connection is back. */
export const useRealtimeClient = () => ({ initClient, addEventListeners, removeEventListeners })
