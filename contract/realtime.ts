/** The address at which the realtime server speaks the Pusher protocol. */
export const realtimePath = '/tenancy/realtime'

/**
 * The name of the application in that protocol. It gives no access, because every channel requires the user's session.
 */
export const realtimeKey = 'quorvantis'

/** The channel for the notifications of one user. */
export const notificationChannelName = (tenantKey: string, userId: number | string) =>
  `tenant-${tenantKey}-notification-${userId}`

/** The channel on which a tenant's members share their positions. */
export const liveLocationChannelName = (tenantKey: string) => `tenant-${tenantKey}-live-location`

/** The channel for messages that people write to a social page. */
export const pageChannelName = (pageId: string) => `facebook-messenger-message.${pageId}`

export const pageMessageEvent = 'App\\Events\\ThirdParty\\FacebookPageMessageReceived'

/** The protocol asks for a permission only for channels whose names begin like this. */
export const privateChannel = (name: string) => `private-${name}`
