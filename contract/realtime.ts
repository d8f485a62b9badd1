/** The realtime server speaks the Pusher protocol under this address of the tenancy API. */
export const realtimePath = '/tenancy/realtime'

/** Names the application in that protocol. It opens nothing: every channel asks for the session of its user. */
export const realtimeKey = 'quorvantis'

/** The channel of one user's notifications. */
export const notificationChannelName = (tenantKey: string, userId: number | string) =>
  `tenant-${tenantKey}-notification-${userId}`

/** The channel on which the members of a tenant tell where they are. */
export const liveLocationChannelName = (tenantKey: string) => `tenant-${tenantKey}-live-location`

/** The channel on which the messages that people write to a social page arrive. */
export const pageChannelName = (pageId: string) => `facebook-messenger-message.${pageId}`

export const pageMessageEvent = 'App\\Events\\ThirdParty\\FacebookPageMessageReceived'

/** The protocol asks for a permission only where a channel's name begins so. */
export const privateChannel = (name: string) => `private-${name}`
