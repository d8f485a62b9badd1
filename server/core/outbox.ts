import { and, eq, gt, isNotNull, sql } from 'drizzle-orm'
import { text } from 'drizzle-orm/pg-core'
import { ReceiverAway, type Carrier, type Envelope, type FindCarrier, type MailedFile, type Message } from './carrier'
import { among, json, table } from './columns'
import type { Context } from './context'
import { provided } from './provided'
import { sending, sendingQueue } from './queue'
import type { Tenant } from './tenants'

export type Channel = 'mail' | 'sms' | 'whatsapp'

/** Everything that the suite sends to people. If a channel has no carrier, its messages simply stay here. */
export const outbox = table(
  'outbox',
  {
    channel: text().$type<Channel>().notNull(),
    to: text().notNull(),
    subject: text(),
    /** HTML for mails, plain text for the others. Deleted once it is sent or given up, as is the attachment. */
    body: text().notNull(),
    attachment: json<MailedFile>(),
    envelope: json<Envelope>(),
    ...sending(),
  },
  { indexes: [['due_at']] },
)

/** Carriers that the server provides for all tenants. They replace the tenants' own. */
export const drivers: Partial<Record<Channel, (message: Message, tenant: Tenant) => Promise<unknown>>> = {}

/** How to find a tenant's own provider. The app that stores the providers of a channel sets it. */
export const tenantCarriers: Partial<Record<Channel, FindCarrier>> = {}

const findCarrier = async (
  scope: Parameters<FindCarrier>[0],
  channel: Channel,
  find = tenantCarriers[channel],
): Promise<Carrier | undefined> => {
  const driver = drivers[channel]
  return driver ? message => driver(message, scope.tenant) : find?.(scope)
}

/** Tells the company that its mails do not leave, and why. It is called for each of them. */
export const tellOfUnsentMail = provided<(context: Context, reason: string) => Promise<unknown>>(
  'who is told of mails that do not leave',
)

/** Mails for which somebody waits, by their id, and how to find the provider if its settings are not stored yet. */
const trials = new Map<number, FindCarrier | undefined>()
/** Most milliseconds that he waits. */
const longestTrial = 30_000

const { deliver, deliverLater } = sendingQueue(outbox, {
  host: outbox.channel,
  finished: { body: '', attachment: null },
  // A text on a phone is worth nothing by then.
  lasts: ({ channel }) => channel === 'mail',
  async prepare(scope, message) {
    const { id, channel } = message
    const carry = await findCarrier(scope, channel, trials.get(id))
    return carry && (() => carry({ ...message, within: trials.has(id) ? longestTrial : undefined }))
  },
  async failing(context, { channel }, error) {
    if (channel === 'mail' && !(error instanceof ReceiverAway)) await tellOfUnsentMail()(context, error.message)
  },
  async givenUp(_context, { id, channel, to }, error) {
    if (!trials.has(id)) console.error(`Given up: ${channel} to ${to}: ${error}`)
  },
})

/** Whether messages of this channel can be sent at all. */
export const hasCarrier = async (context: Context, channel: Channel) => Boolean(await findCarrier(context, channel))

export type Outgoing = Omit<Message, 'id'>

/** Stores messages of one channel within the transaction. Returns their ids in the outbox, in the same order. */
export const sendAll = async (context: Context, channel: Channel, messages: Outgoing[]) => {
  const carried = await hasCarrier(context, channel)
  const ids: number[] = []
  for (let from = 0; from < messages.length; from += 500) {
    const rows = messages.slice(from, from + 500).map(one => ({ ...one, channel, due_at: carried ? new Date() : null }))
    for (const { id } of await context.db.insert(outbox).values(rows).returning({ id: outbox.id })) ids.push(id)
  }
  // Somebody waits for a login code, and nobody for the mails of a campaign.
  if (carried) for (const id of ids) deliverLater(context, id, undefined, ids.length === 1)
  return { ids, carried }
}

/** Milliseconds. A mail that is due sooner may be on its way at this moment. */
const longWait = 10 * 60_000

/**
 * Sends mails that would still wait for long, since the company has just corrected its provider. If they fail again, they
 * wait for half an hour: the provider may have locked the account.
 */
export const sendWaitingMails = async (context: Context) => {
  // Without a provider they would be given up, and the server's own carrier may stand in only for a while.
  if (drivers.mail || !(await hasCarrier(context, 'mail'))) return
  const waiting = await context.db
    .update(outbox)
    .set({ due_at: new Date(), attempts: 3, error: null })
    .where(and(eq(outbox.channel, 'mail'), gt(outbox.due_at, new Date(Date.now() + longWait))))
    .returning({ id: outbox.id })
  for (const { id } of waiting) deliverLater(context, id)
}

/** Keeps back those of these messages that have not left. */
export const withdraw = ({ db }: Context, ids: unknown[]) =>
  db
    .update(outbox)
    // With the attempts of before, a try that fails at this moment would plan the next one.
    .set({ due_at: null, body: '', attachment: null, attempts: sql`${outbox.attempts} + 1` })
    .where(and(among(outbox.id, ids), isNotNull(outbox.due_at)))

/**
 * "pending" waits for its first try; "queued" is being tried. A "fail" without an error means that there was no
 * carrier.
 */
export type DeliveryStatus = 'pending' | 'queued' | 'completed' | 'fail'

/** The delivery status of a row in the outbox. */
export const deliveryStatus = sql<DeliveryStatus>`case
  when ${outbox.sent_at} is not null then 'completed'
  when ${outbox.due_at} is null then 'fail'
  when ${outbox.attempts} > 0 then 'queued'
  else 'pending' end`

const send = async (context: Context, { channel, ...message }: Outgoing & { channel: Channel }) =>
  (await sendAll(context, channel, [message])).carried

interface MailText {
  to: string
  subject: string
  html: string
  attachment?: MailedFile
}

/** Stores a mail within the transaction and sends it after the commit. Answers whether there is a carrier for it. */
export const sendMail = (context: Context, { to, subject, html, attachment }: MailText) =>
  send(context, { channel: 'mail', to, subject, body: html, attachment })

export const sendText = (context: Context, channel: 'sms' | 'whatsapp', to: string, body: string) =>
  send(context, { channel, to, subject: null, body })

/**
 * Sends a mail at once, outside any transaction, by the company's provider or the given one. Resolves with the error, if
 * there is one.
 */
export const tryMail = async ({ database, tenant }: Context, { to, subject, html }: MailText, find?: FindCarrier) => {
  const message = { channel: 'mail' as const, to, subject, body: html, due_at: new Date() }
  const [{ id }] = await database.tenant(tenant.id, db =>
    db.insert(outbox).values(message).returning({ id: outbox.id }),
  )
  trials.set(id, find)
  return deliver(database, tenant, id, true, []).finally(() => trials.delete(id))
}
