import type Pusher from 'pusher-js'
import { notificationChannelName, privateChannel } from '@contract/realtime'
import { openChannels, type ChannelSession, type RealtimeServer } from './channels'

/** The messages for pages. "resumed" means that the connection was lost and is back, so events may be missing. */
export interface RealtimeMessage {
  name: 'notification' | 'resumed'
  data?: unknown
}

/** The user whose notifications are wanted, and his session. */
export interface Subscriber extends ChannelSession {
  userId: number | string
}

export interface Connection {
  subscribe(subscriber: Subscriber): void
  close(): void
}

/** One connection for any number of users. Each gets only his own notifications. */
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
