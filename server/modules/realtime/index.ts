import { and, eq, gt } from 'drizzle-orm'
import { notificationChannelName, privateChannel } from '@contract/realtime'
import { transaction, type Context } from '../../core/context'
import { post } from '../../core/endpoint'
import { openChannel } from '../../core/realtime'
import { forbidden, notFound } from '../../core/refusal'
import { actAs } from '../auth/identify'
import { sessions } from '../auth/tables'

/** Whether the caller may listen and speak on a channel; an app with channels of its own adds its rule. */
export const channelRules: ((context: Context, channel: string) => boolean)[] = [
  ({ tenant, user }, channel) => channel === privateChannel(notificationChannelName(tenant.public_key, user!.id)),
]

/** Asked again before anything is sent, since a session may end while its connection stays. */
const sessionGoesOn = (context: Context) => () =>
  transaction(context, async inside => {
    const [session] = await inside.db
      .select()
      .from(sessions)
      .where(and(eq(sessions.id, context.session!.id), gt(sessions.expires_at, new Date())))
    return Boolean(session) && !(await actAs(inside, session.user_id))
  })

const authorizeChannel = (context: Context) => {
  const { socket_id, channel_name } = context.body
  if (!channelRules.some(allows => allows(context, channel_name))) throw forbidden()
  if (!openChannel(socket_id, channel_name, sessionGoesOn(context))) throw notFound()
  return { auth: socket_id }
}

export default [post('broadcasting/auth', authorizeChannel, { for: 'user' })]
