import { sql } from 'drizzle-orm'
import { text } from 'drizzle-orm/pg-core'
import type { Carrier, Envelope, FindCarrier, MailedFile, Message } from './carrier'
import { flag, json, table } from './columns'
import type { Context } from './context'
import { sending, sendingQueue } from './queue'
import type { Tenant } from './tenants'

export type Channel = 'mail' | 'sms' | 'whatsapp'

/** Everything that the suite sends to people. Without a carrier for its channel a message just stays here. */
export const outbox = table(
  'outbox',
  {
    channel: text().$type<Channel>().notNull(),
    to: text().notNull(),
    subject: text(),
    /** HTML for mails, plain text for the others. */
    body: text().notNull(),
    /** It holds a link or code that lets somebody in: its body is not kept once it has left. */
    confidential: flag(),
    /** Of a mail, until it has left. */
    attachment: json<MailedFile>(),
    envelope: json<Envelope>(),
    ...sending(),
  },
  { indexes: [['due_at']] },
)

/** Carriers that the server itself provides for all tenants, in place of their own. */
export const drivers: Partial<Record<Channel, (message: Message, tenant: Tenant) => Promise<unknown>>> = {}

/** How a tenant's own provider is found; the app that keeps the providers of a channel enters it. */
export const tenantCarriers: Partial<Record<Channel, FindCarrier>> = {}

const findCarrier = async (scope: Parameters<FindCarrier>[0], channel: Channel): Promise<Carrier | undefined> => {
  const driver = drivers[channel]
  return driver ? message => driver(message, scope.tenant) : tenantCarriers[channel]?.(scope)
}

const { deliver, deliverLater } = sendingQueue(outbox, {
  host: outbox.channel,
  finished: { body: sql`case when ${outbox.confidential} then '' else ${outbox.body} end`, attachment: null },
  async prepare(scope, message) {
    const carry = await findCarrier(scope, message.channel)
    return carry && (() => carry(message))
  },
})

/** Whether there is anybody to carry the messages of a channel. */
export const hasCarrier = async (context: Context, channel: Channel) => Boolean(await findCarrier(context, channel))

export type Outgoing = Omit<Message, 'id'> & { confidential?: boolean }

/** Stores messages of one channel with the transaction, and answers their ids in the outbox, in the same order. */
export const sendAll = async (context: Context, channel: Channel, messages: Outgoing[]) => {
  const carried = await hasCarrier(context, channel)
  const ids: number[] = []
  for (let from = 0; from < messages.length; from += 500) {
    const rows = messages.slice(from, from + 500).map(one => ({ ...one, channel, due_at: carried ? new Date() : null }))
    for (const { id } of await context.db.insert(outbox).values(rows).returning({ id: outbox.id })) ids.push(id)
  }
  if (carried) for (const id of ids) deliverLater(context, id)
  return { ids, carried }
}

/** "pending": it waits for its first try. "queued": it is being tried. A failure without an error had nobody to carry it. */
export type DeliveryStatus = 'pending' | 'queued' | 'completed' | 'fail'

/** What has become of a row of the outbox. */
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
  confidential?: boolean
  attachment?: MailedFile
}

/** Stands or falls with the transaction; leaves the house after it. Answers whether there is anybody to carry it. */
export const sendMail = (context: Context, { to, subject, html, confidential, attachment }: MailText) =>
  send(context, { channel: 'mail', to, subject, body: html, confidential, attachment })

export const sendText = (context: Context, channel: 'sms' | 'whatsapp', to: string, body: string) =>
  send(context, { channel, to, subject: null, body })

/** Sends a mail at once, outside of any transaction, and resolves with what went wrong. */
export const tryMail = async ({ database, tenant }: Context, { to, subject, html }: MailText) => {
  const message = { channel: 'mail' as const, to, subject, body: html, due_at: new Date() }
  const [{ id }] = await database.tenant(tenant.id, db =>
    db.insert(outbox).values(message).returning({ id: outbox.id }),
  )
  return deliver(database, tenant, id, [])
}
