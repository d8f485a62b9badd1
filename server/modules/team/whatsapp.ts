/*
 * Simulates pairing a member's phone with WhatsApp and puts messages into the outbox once it is
 * paired. init stores a row for the member, connect stamps it with the time of the first code, and
 * the state is then computed from the age of that stamp, so no job has to move it forward. The
 * order is therefore init, connect, some waiting, then chats or message, which refuse with 409
 * until the channel is connected.
 */
import { randomBytes } from 'node:crypto'
import { and, eq, isNull, ne } from 'drizzle-orm'
import { done } from '../../core/answers'
import { moment, ref, table } from '../../core/columns'
import type { Context } from '../../core/context'
import { get, post } from '../../core/endpoint'
import { sendText } from '../../core/outbox'
import { invalid, Refusal } from '../../core/refusal'
import { serverSettings } from '../../settings'
import { memberRecord } from './members'
import { members } from './tables'
import { texts } from './texts'

const channels = table(
  'member_whatsapp_channels',
  {
    member_id: ref(() => members, 'cascade').notNull(),
    /** When the first code was shown. */
    code_shown_at: moment(),
  },
  { unique: [['member_id']] },
)

/** The member's own WhatsApp number that was connected. */
export interface MemberWhatsappChannel {
  state: 'unset' | 'init' | 'loading_screen' | 'connected'
  /** Whether it is only simulated, without a real phone. */
  simulated?: boolean
}

/** How many seconds after the first code the simulated phone has scanned it, and has loaded everything. */
const scanned = 12
const synced = 22

/**
 * A stamp that is 5 seconds old gives init, one of exactly 12 gives loading_screen and one of
 * exactly 22 gives connected. A row without a stamp counts as 0 seconds old, so it stays at init
 * until connect is called.
 */
const stateOf = (channel: typeof channels.$inferSelect | undefined): MemberWhatsappChannel['state'] => {
  if (!channel) return 'unset'
  const seconds = channel.code_shown_at ? (Date.now() - channel.code_shown_at.getTime()) / 1000 : 0
  return seconds < scanned ? 'init' : seconds < synced ? 'loading_screen' : 'connected'
}

/**
 * The setting is checked before the table, so switching it off makes even a connected channel read
 * as unset while its row stays. Without member_id the context must have a member.
 */
const channelOf = async ({ db, member }: Context, member_id = member!.id): Promise<MemberWhatsappChannel> => {
  if (!serverSettings.WHATSAPP_STAND_IN) return { state: 'unset' }
  const [channel] = await db.select().from(channels).where(eq(channels.member_id, member_id))
  return { state: stateOf(channel), simulated: true }
}

const requireStandIn = () => {
  if (!serverSettings.WHATSAPP_STAND_IN) throw new Refusal(409, 'not_set_up')
}

const reset = async ({ db, member }: Context) => {
  await db.delete(channels).where(eq(channels.member_id, member!.id))
}

/**
 * The old row has to go first, because member_id is unique and a second insert would fail. Calling
 * this again therefore starts the pairing over, even for a connected channel.
 */
const init = async (context: Context) => {
  requireStandIn()
  await reset(context)
  await context.db.insert(channels).values({ member_id: context.member!.id })
  return { data: await channelOf(context) }
}

/** Creates a new code for the phone to scan. */
const connect = async ({ db, member }: Context) => {
  // Only a row without a stamp is updated, so a page may keep asking for new codes without
  // delaying the pairing. Without a row the update matches nothing: a code is still returned, but
  // the state stays unset.
  requireStandIn()
  const own = eq(channels.member_id, member!.id)
  await db
    .update(channels)
    .set({ code_shown_at: new Date() })
    .where(and(own, isNull(channels.code_shown_at)))
  // The code is not stored, since the state depends on time alone. 48 bytes make 64 characters
  // without padding.
  return { data: randomBytes(48).toString('base64') }
}

/** Refuses if the channel is not connected. The default is the caller's own. */
export const requireConnected = async (context: Context, member_id?: number) => {
  if ((await channelOf(context, member_id)).state !== 'connected') throw new Refusal(409, texts.whatsapp_not_connected)
}

/** The contacts of the simulated phone are the member's colleagues. */
const chats = async (context: Context) => {
  await requireConnected(context)
  const colleagues = await memberRecord.select(
    context,
    and(isNull(members.deleted_at), ne(members.id, context.member!.id)),
  )
  return {
    data: colleagues.flatMap(({ name, user }) => (user?.phone_number ? [{ id: user.phone_number, name }] : [])),
  }
}

const message = async (context: Context) => {
  await requireConnected(context)
  const [phone_number, content] = [context.body.phone_number, context.body.content].map(text =>
    typeof text === 'string' ? text.trim() : '',
  )
  if (!phone_number) throw invalid({ phone_number: 'required' })
  if (!content) throw invalid({ content: 'required' })
  await sendText(context, 'whatsapp', phone_number, content)
  return done(context, texts.message_stored)
}

const path = 'modules/team/members/whatsapp-channel'

const own = { for: 'person' } as const

export default [
  get(path, async context => ({ data: await channelOf(context) }), own),
  post(`${path}/init`, init, own),
  post(`${path}/connect`, connect, own),
  post(`${path}/reset`, reset, own),
  get(`${path}/chats`, chats, own),
  post(`${path}/message`, message, own),
]
