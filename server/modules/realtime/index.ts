import { and, eq, gt } from 'drizzle-orm'
import { notificationChannelName, privateChannel } from '@contract/realtime'
import { defineApp } from '../../core/app-module'
import { inBackground, type Context } from '../../core/context'
import type { Database } from '../../core/database'
import { post } from '../../core/endpoint'
import { admission, type ChannelPart } from '../../core/realtime'
import { forbidden } from '../../core/refusal'
import { seal, unseal } from '../../core/sealed'
import { actAs } from '../auth/identify'
import { sessions } from '../auth/tables'

type ChannelRule = (context: Context, channel: string) => MaybePromise<ChannelPart | boolean | undefined>
type MaybePromise<T> = T | Promise<T>

/**
 * Decides whether the caller may join a channel, and what he may do there. An app with its own channels adds a rule.
 */
export const channelRules: ChannelRule[] = [
  ({ tenant, user }, channel) => channel === privateChannel(notificationChannelName(tenant.public_key, user!.id)),
]

const partOn = async (context: Context, channel: string): Promise<ChannelPart | undefined> => {
  for (const rule of channelRules) {
    const part = await rule(context, channel)
    if (part) return part === true ? {} : part
  }
}

/**
 * The permission to join a channel. It is encrypted, because the request for it and the connection may reach different
 * processes.
 */
interface Leave {
  connection: unknown
  channel: string
  tenant: Context['tenant']
  session: number
  address: string
}

const authorizeChannel = async (context: Context) => {
  const { socket_id: connection, channel_name: channel } = context.body
  if (!(await partOn(context, channel))) throw forbidden()
  const { tenant, session, address } = context
  return { auth: seal({ connection, channel, tenant, session: session!.id, address } satisfies Leave) }
}

/** What the session may do on the channel at this moment. It may end or lose rights while its connection stays open. */
const partNow = (database: Database, { tenant, session: id, address, channel }: Leave) =>
  inBackground({ database, tenant }, async context => {
    Object.assign(context, { address })
    const [session] = await context.db
      .select()
      .from(sessions)
      .where(and(eq(sessions.id, id), gt(sessions.expires_at, new Date())))
    if (session && !(await actAs(context, session.user_id))) return partOn(context, channel)
  })

admission.provide(async (database, auth, connection, channel) => {
  const leave = unseal(String(auth)) as Leave | null
  if (leave?.connection !== connection || leave.channel !== channel) return undefined
  const part = await partNow(database, leave)
  const goesOn = async () => {
    const now = await partNow(database, leave)
    return Boolean(now && Object.assign(part!, now))
  }
  return part && { part, goesOn }
})

const endpoints = [post('broadcasting/auth', authorizeChannel, { for: 'user' })]

export default defineApp({ endpoints })
