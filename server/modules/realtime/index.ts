import { and, eq, gt } from 'drizzle-orm'
import { notificationChannelName, privateChannel } from '@contract/realtime'
import { defineApp } from '../../core/app-module'
import { transaction, type Context } from '../../core/context'
import { post } from '../../core/endpoint'
import { openChannel, type ChannelPart } from '../../core/realtime'
import { forbidden, notFound } from '../../core/refusal'
import { actAs } from '../auth/identify'
import { sessions } from '../auth/tables'

type ChannelRule = (context: Context, channel: string) => MaybePromise<ChannelPart | boolean | undefined>
type MaybePromise<T> = T | Promise<T>

/** Whether the caller may join a channel, and what he may do there; an app with channels of its own adds its rule. */
export const channelRules: ChannelRule[] = [
  ({ tenant, user }, channel) => channel === privateChannel(notificationChannelName(tenant.public_key, user!.id)),
]

const partOn = async (context: Context, channel: string): Promise<ChannelPart | undefined> => {
  for (const rule of channelRules) {
    const part = await rule(context, channel)
    if (part) return part === true ? {} : part
  }
}

const authorizeChannel = async (context: Context) => {
  const { socket_id, channel_name } = context.body
  const part = await partOn(context, channel_name)
  if (!part) throw forbidden()

  /** Asked again and again, since a session may end, or lose rights, while its connection stays. */
  const goesOn = () =>
    transaction(context, async inside => {
      const [session] = await inside.db
        .select()
        .from(sessions)
        .where(and(eq(sessions.id, context.session!.id), gt(sessions.expires_at, new Date())))
      if (!session || (await actAs(inside, session.user_id))) return false
      const now = await partOn(inside, channel_name)
      return Boolean(now && Object.assign(part, now))
    })
  if (!openChannel(socket_id, channel_name, goesOn, part)) throw notFound()
  return { auth: socket_id }
}

const endpoints = [post('broadcasting/auth', authorizeChannel, { for: 'user' })]

export default defineApp({ endpoints })
