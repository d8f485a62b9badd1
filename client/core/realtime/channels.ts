import type Pusher from 'pusher-js'
import type { Channel } from 'pusher-js'
import { realtimePath } from '@contract/realtime'

/** The session that wants to join a channel. */
export interface ChannelSession {
  tenantKey: string
  accessToken: string
}

export interface RealtimeServer {
  clientApiKey: string
  /** The address of the API's host. */
  apiHost: string
}

const retryAfter = 5000

/**
 * One connection to the realtime server. After an interruption, a channel is joined again as long as the session is
 * valid.
 */
export const openChannels = (
  // The library has separate builds for pages and workers.
  Client: typeof Pusher,
  { clientApiKey, apiHost }: RealtimeServer,
) => {
  const sessions = new Map<string, ChannelSession>()
  let closed = false
  const { hostname, port, protocol } = new URL(apiHost)

  const authorize = async (socket_id: string, channel_name: string) => {
    const { tenantKey = '', accessToken } = sessions.get(channel_name) ?? {}
    const answer = await fetch(`${apiHost}/tenancy/broadcasting/auth`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', 'tenant-key': tenantKey, authorization: `Bearer ${accessToken}` },
      body: JSON.stringify({ socket_id, channel_name }),
    })
    if (answer.ok) return answer.json()
    // The session has ended, so there is no point in asking again.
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
    // With "wss" in this list, the library would also try TLS if an unencrypted server answers slowly, and that fails.
    enabledTransports: ['ws'],
    channelAuthorization: {
      customHandler({ socketId, channelName }, callback) {
        if (closed) return
        authorize(socketId, channelName).then(
          granted => closed || callback(null, granted),
          failure => closed || callback(failure, null),
        )
      },
    },
  })

  const subscribe = (name: string, begin: (channel: Channel) => void) => {
    const known = client.channel(name)
    const channel = client.subscribe(name)
    if (known) return
    begin(channel)
    // The server also sends this when the session of a channel has ended.
    channel.bind('pusher:subscription_error', () => {
      // Otherwise the library would continue to wait for the answer to its subscription.
      channel.disconnect()
      client.unsubscribe(name)
      if (sessions.has(name)) setTimeout(() => sessions.has(name) && subscribe(name, begin), retryAfter)
    })
  }

  return {
    /** `begin` gets the channel each time it is created, to add listeners. */
    join(name: string, session: ChannelSession, begin: (channel: Channel) => void) {
      const held = sessions.get(name)
      sessions.set(name, session)
      if (held?.accessToken === session.accessToken) return
      if (held) client.unsubscribe(name)
      subscribe(name, begin)
    },
    close() {
      closed = true
      sessions.clear()
      // The library sends with a short delay, so the last messages must be sent before disconnecting.
      setTimeout(() => client.disconnect())
    },
  }
}
