/** A message from the push service. The values from our server are in `data`. */
export interface PushMessage {
  data?: Record<string, string>
}

type PushListener = (message: PushMessage) => void

const eventListeners: PushListener[] = []

const setEventListener = (listener: PushListener) => {
  if (!eventListeners.includes(listener)) eventListeners.push(listener)
}

export const handOver = (message: PushMessage) => eventListeners.forEach(listener => listener(message))

/** Listeners for push messages that arrive while the client is open, on phones and in browsers. */
export const usePushEventListeners = () => ({ eventListeners, setEventListener })
