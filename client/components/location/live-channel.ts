/*
 * Opens a tenant's private channel and carries position messages in both directions. The library
 * is loaded on demand, yet the returned object can be used at once: `tell` keeps a message until
 * the subscription has succeeded, and received messages go to the current `listener`, if there is
 * one.
 */
import type { Channel } from 'pusher-js'
import { liveLocationChannelName, privateChannel } from '@contract/realtime'
import type { LiveLocationMessage } from '@server/modules/locations/live'
import { openChannels, type ChannelSession } from '@/core/realtime/channels'
import { realtimeServer } from '@/core/realtime/realtime-client'

const moving = 'client-moving'

/** The channel on which a tenant's members share their positions. */
export const openLiveChannel = (session: ChannelSession) => {
  let channel: Channel | undefined
  let listener: ((message: LiveLocationMessage) => void) | undefined
  /** Sent as soon as the channel is joined. */
  let waiting: LiveLocationMessage | undefined

  const tell = (message: LiveLocationMessage) => {
    // A later message replaces the one that waits, so only the newest position is sent on joining.
    // A message that `trigger` refuses with false is kept too.
    waiting = channel?.subscribed && channel.trigger(moving, message) ? undefined : message
  }
  const opening = import('pusher-js').then(({ default: Pusher }) => {
    const channels = openChannels(Pusher, realtimeServer())
    channels.join(privateChannel(liveLocationChannelName(session.tenantKey)), session, made => {
      channel = made
        .bind(moving, (message: LiveLocationMessage) => listener?.(message))
        .bind('pusher:subscription_succeeded', () => waiting && tell(waiting))
    })
    return channels
  })

  return {
    tell,
    /** There can be only one listener at a time. */
    listen: (heard?: (message: LiveLocationMessage) => void) => void (listener = heard),
    // Waits until the library has loaded and the join was requested, so closing early also takes
    // effect.
    close: () => void opening.then(({ close }) => close()),
  }
}

export type LiveChannel = ReturnType<typeof openLiveChannel>
