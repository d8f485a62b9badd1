import type { Messaging } from '@firebase/messaging'
import { build, settings } from '../build'
import { handOver, usePushEventListeners } from './listeners'
import workerScript from './worker?worker&url'

const library = () => import('@firebase/messaging')

const connect = async () => {
  const [{ initializeApp }, { getMessaging, isSupported }] = await Promise.all([import('@firebase/app'), library()])
  return (await isSupported()) ? getMessaging(initializeApp(JSON.parse(settings.pushProject))) : undefined
}

/** The browser's connection to the push service. The library is loaded only if a project is set. */
const messaging: Promise<Messaging | undefined> =
  build.isWeb && settings.pushProject
    ? connect().catch(failure => void console.warn('Push messages are off', failure))
    : Promise.resolve(undefined)

let subscribed = false

const subscribe = async () => {
  if (subscribed) return
  subscribed = true
  const open = await messaging
  if (!open) return
  const { onMessage } = await library()
  onMessage(open, message => {
    console.info('FCM', message)
    handOver(message)
  })
}

const registerWorker = async () => {
  const query = new URLSearchParams({ script: workerScript, project: settings.pushProject })
  const registration = await navigator.serviceWorker.register(`/ist/push-worker.js?${query}`)
  const starting = registration.installing ?? registration.waiting
  // The push service refuses a subscription until the service worker is active.
  while (!registration.active && starting && starting.state !== 'redundant')
    await new Promise(resolve => starting.addEventListener('statechange', resolve, { once: true }))
  return registration
}

/** Push messages in the browser. On phones it does nothing, because the shell receives them. */
export const useFcm = () => {
  if (!build.isWeb) return
  void subscribe()

  /** Asks for permission if necessary. Returns undefined if it is refused or push messages are switched off. */
  const getFcmToken = async (): Promise<string | undefined> => {
    const open = await messaging
    if (!open) return
    if ('Notification' in window && (await Notification.requestPermission()) !== 'granted') return
    const { getToken } = await library()
    const serviceWorkerRegistration = 'serviceWorker' in navigator ? await registerWorker() : undefined
    return (await getToken(open, { vapidKey: settings.pushPublicKey, serviceWorkerRegistration })) || undefined
  }

  return { messaging, getFcmToken, setEventListener: usePushEventListeners().setEventListener }
}
