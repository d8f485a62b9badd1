import { eq } from 'drizzle-orm'
import { text } from 'drizzle-orm/pg-core'
import { moment, table } from './columns'
import type { Context } from './context'

export type Channel = 'mail' | 'sms' | 'whatsapp'

/** Everything that the suite sends to people. Without a driver for its channel a message just stays here. */
export const outbox = table('outbox', {
  channel: text().$type<Channel>().notNull(),
  to: text().notNull(),
  subject: text(),
  /** HTML for mails, plain text for the others. */
  body: text().notNull(),
  sent_at: moment(),
  error: text(),
})

export type Message = Pick<typeof outbox.$inferSelect, 'id' | 'channel' | 'to' | 'subject' | 'body'>

/** Hands a message to the outside, or throws. */
export type Driver = (message: Message, tenant: Context['tenant']) => Promise<void>

export const drivers: Partial<Record<Channel, Driver>> = {}

const deliver = async ({ database, tenant }: Context, message: Message) => {
  const outcome = await drivers[message.channel]!(message, tenant).then(
    () => ({ sent_at: new Date(), error: null }),
    error => ({ error: String(error) }),
  )
  await database.tenant(tenant.id, db => db.update(outbox).set(outcome).where(eq(outbox.id, message.id)))
}

const send = async (context: Context, message: Omit<Message, 'id'>) => {
  const [stored] = await context.db.insert(outbox).values(message).returning()
  if (!drivers[message.channel]) return
  // Nobody waits for a mail server, and the time of an answer does not tell whether something was sent.
  context.afterCommit(() => void deliver(context, stored).catch(error => console.error('outbox', error)))
}

/** Stands or falls with the transaction; leaves the house after it. */
export const sendMail = (context: Context, mail: { to: string; subject: string; html: string }) =>
  send(context, { channel: 'mail', to: mail.to, subject: mail.subject, body: mail.html })

export const sendText = (context: Context, channel: 'sms' | 'whatsapp', to: string, body: string) =>
  send(context, { channel, to, subject: null, body })
