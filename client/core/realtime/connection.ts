import type Pusher from 'pusher-js'
import { notificationChannelName, privateChannel } from '@contract/realtime'
import { openChannels, type ChannelSession, type RealtimeServer } from './channels'

/** What is handed on to the pages. "resumed" tells that the connection is back and something may have been missed. */
export interface RealtimeMessage {
  name: 'notification' | 'resumed'
  data?: unknown
}

/** Whose notifications to listen to, and the session that may. */
export interface Subscriber extends ChannelSession {
  userId: number | string
}

export interface Connection {
  subscribe(subscriber: Subscriber): void
  close(): void
}

/** One connection, on which any number of users listen, each to the own notifications. */
export const openConnection = (
  Client: typeof Pusher,
  server: RealtimeServer,
  receive: (userId: string, message: RealtimeMessage) => void,
): Connection => {
  const { join, close } = openChannels(Client, server)
  const joined = new Set<string>()

  return {
    subscribe(subscriber) {
      const userId = String(subscriber.userId)
      const name = privateChannel(notificationChannelName(subscriber.tenantKey, userId))
      join(name, subscriber, channel =>
        channel
          .bind('notification', (data: unknown) => receive(userId, { name: 'notification', data }))
          .bind('pusher:subscription_succeeded', () => {
            if (joined.has(name)) receive(userId, { name: 'resumed' })
            joined.add(name)
          }),
      )
    },
    close,
  }
}
