import type Pusher from 'pusher-js'
import { notificationChannelName, privateChannel, realtimePath } from '@contract/realtime'

/** What is handed on to the pages. "resumed" tells that the connection is back and something may have been missed. */
export interface RealtimeMessage {
  name: 'notification' | 'resumed'
  data?: unknown
}

/** Whose notifications to listen to, and the session that may. */
export interface Subscriber {
  tenantKey: string
  userId: number | string
  accessToken: string
}

export interface RealtimeServer {
  clientApiKey: string
  /** Address of the tenancy API host. */
  apiHost: string
}

export interface Connection {
  subscribe(subscriber: Subscriber): void
  close(): void
}

const retryAfter = 5000

/** One connection, on which any number of users listen, each to the own notifications. */
export const openConnection = (
  // The library has one build for pages and one for workers.
  Client: typeof Pusher,
  { clientApiKey, apiHost }: RealtimeServer,
  receive: (userId: string, message: RealtimeMessage) => void,
): Connection => {
  const sessions = new Map<string, Subscriber>()
  const { hostname, port, protocol } = new URL(apiHost)

  const authorize = async (socket_id: string, channel_name: string) => {
    const { tenantKey = '', accessToken } = sessions.get(channel_name) ?? {}
    const answer = await fetch(`${apiHost}/tenancy/broadcasting/auth`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', 'tenant-key': tenantKey, authorization: `Bearer ${accessToken}` },
      body: JSON.stringify({ socket_id, channel_name }),
    })
    if (answer.ok) return answer.json()
    // The session has ended, so asking again is of no use.
    if ([401, 403].includes(answer.status) && sessions.get(channel_name)?.accessToken === accessToken)
      sessions.delete(channel_name)
    throw new Error(`Realtime: ${answer.status} for ${channel_name}`)
  }

  const client = new Client(clientApiKey, {
    cluster: '',
    wsHost: hostname,
    wsPort: Number(port) || 80,
    wssPort: Number(port) || 443,
    wsPath: realtimePath,
    forceTLS: protocol === 'https:',
    enabledTransports: ['ws', 'wss'],
    channelAuthorization: {
      customHandler: ({ socketId, channelName }, callback) =>
        void authorize(socketId, channelName).then(
          granted => callback(null, granted),
          failure => callback(failure, null),
        ),
    },
  })

  const joined = new Set<string>()

  const join = (name: string, userId: string) => {
    const known = client.channel(name)
    const channel = client.subscribe(name)
    if (known) return
    channel
      .bind('notification', (data: unknown) => receive(userId, { name: 'notification', data }))
      .bind('pusher:subscription_succeeded', () => {
        if (joined.has(name)) receive(userId, { name: 'resumed' })
        joined.add(name)
      })
      // Also sent by the server when it finds that the session behind the channel has ended.
      .bind('pusher:subscription_error', () => {
        // Otherwise the library would go on waiting for an answer to its subscription.
        channel.disconnect()
        client.unsubscribe(name)
        if (sessions.has(name)) setTimeout(() => sessions.has(name) && join(name, userId), retryAfter)
      })
  }

  return {
    subscribe(subscriber) {
      const userId = String(subscriber.userId)
      const name = privateChannel(notificationChannelName(subscriber.tenantKey, userId))
      const held = sessions.get(name)
      sessions.set(name, subscriber)
      if (held?.accessToken === subscriber.accessToken) return
      if (held) client.unsubscribe(name)
      join(name, userId)
    },
    close: () => client.disconnect(),
  }
}
