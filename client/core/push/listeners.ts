/** A message as the push service hands it over; what the server has put into it is in `data`. */
export interface PushMessage {
  data?: Record<string, string>
}

type PushListener = (message: PushMessage) => void

const eventListeners: PushListener[] = []

const setEventListener = (listener: PushListener) => {
  if (!eventListeners.includes(listener)) eventListeners.push(listener)
}

export const handOver = (message: PushMessage) => eventListeners.forEach(listener => listener(message))

/** Who wants to know of push messages that reach the open client, on phones and in browsers. */
export const usePushEventListeners = () => ({ eventListeners, setEventListener })
