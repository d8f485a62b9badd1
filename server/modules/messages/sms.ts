/*
 * Sends SMS to chosen or filtered customers and keeps a log of them. A text passes through textTo,
 * which checks the composition and the audience, and then sendSms, which fills the outbox and
 * writes one log row per receiver. A row only points to its outbox entry. Status, time and error
 * are read from there when the log is read, so they follow the delivery without any update here.
 */
import { text } from 'drizzle-orm/pg-core'
import { done } from '../../core/answers'
import { among, ref, secret, table } from '../../core/columns'
import type { Context } from '../../core/context'
import { get, post } from '../../core/endpoint'
import { deliveryStatus, outbox, sendAll } from '../../core/outbox'
import { one, record, type RecordFrom } from '../../core/record'
import { during, resource } from '../../core/resource'
import { insertAll } from '../../core/rows'
import { filled } from '../../core/texts'
import { shortCustomer } from '../customers'
import { customers } from '../customers/tables'
import { shortMember } from '../team/members'
import { members } from '../team/tables'
import {
  addressees,
  askingBy,
  chosenAudience,
  countAddressees,
  eachAddressOnce,
  filteredAudience,
  speaking,
  withinLimit,
  type Audience,
} from './audience'
import { readComposition } from './composition'
import { texts } from './texts'

/**
 * The references to customer and member become null when these are deleted, so the log outlives
 * both. That is why the phone number and the text are kept in the row itself.
 */
const smsMessages = table(
  'sms_messages',
  {
    customer_id: ref(() => customers, 'set null'),
    /** Empty if the suite itself has sent it. */
    member_id: ref(() => members, 'set null'),
    phone_number: text().notNull(),
    /** Only for the log. The phone receives the content. */
    subject: text().notNull(),
    content: text().notNull(),
    outbox_id: secret(ref(() => outbox)).notNull(),
  },
  { indexes: [['created_at']] },
)

type SmsRow = typeof smsMessages.$inferSelect

/**
 * Reads the outbox entries of all rows with one query and returns them in the order of the rows.
 * The database promises no order, hence the map by id: for rows pointing to entries 7 and 5 the
 * result is 7, 5, however they were found.
 */
const deliveries = async ({ db }: Context, rows: SmsRow[]) => {
  const ids = rows.map(({ outbox_id }) => outbox_id)
  const found = await db
    .select({ id: outbox.id, status: deliveryStatus, sent_at: outbox.sent_at, error: outbox.error })
    .from(outbox)
    .where(among(outbox.id, ids))
  const byId = new Map(found.map(({ id, ...delivery }) => [id, delivery]))
  // The assertion rests on outbox_id being a required reference to the outbox.
  return ids.map(id => byId.get(id)!)
}

type Delivered = { delivery: Awaited<ReturnType<typeof deliveries>>[number] }

const smsRecord = record(smsMessages, {
  customer: one('customer_id', () => shortCustomer),
  member: one('member_id', () => shortMember),
  delivery: deliveries,
  // This and sent_at read the `delivery` of records that must already hold it, so they cost no
  // further query.
  status: (_context, _rows, records: Delivered[]) => records.map(({ delivery }) => delivery.status),
  sent_at: (_context, _rows, records: Delivered[]) => records.map(({ delivery }) => delivery.sent_at),
})

export type SmsMessage = RecordFrom<typeof smsRecord>

/** Ten parts of an SMS. Providers refuse longer ones. */
export const longestSms = 1600

/** Sends a text to these numbers and logs each message. */
export const sendSms = async (
  context: Context,
  receivers: { to: string; customer_id?: number }[],
  message: Pick<typeof smsMessages.$inferInsert, 'subject' | 'content' | 'member_id'>,
) => {
  // Receivers, messages and the returned ids belong together by position: the id at index 2 is
  // that of the third receiver. Filtering or sorting just one of these lists would tie log rows to
  // someone else's delivery.
  const outgoing = receivers.map(({ to }) => ({ to, subject: null, body: message.content }))
  // The outbox comes first because each log row needs the id of its entry. The rows are written
  // even if no provider carries the messages.
  const sent = await sendAll(context, 'sms', outgoing)
  await insertAll(
    context,
    smsMessages,
    receivers.map(({ to, customer_id }, index) => ({
      ...message,
      customer_id,
      phone_number: to,
      outbox_id: sent.ids[index],
    })),
  )
  return sent
}

const textTo = async (context: Context, audience: Audience) => {
  const { subject, text: content } = readComposition(context, 'content', longestSms)
  // The limit applies to the customers that can be reached by phone, not to all that were chosen.
  // It is checked before anything is sent or logged.
  const found = withinLimit(await addressees(context, 'sms', audience))
  const { carried } = await sendSms(context, eachAddressOnce(found), {
    subject,
    content,
    member_id: context.member!.id,
  })
  // Without a provider the messages are in the log all the same, so this is an answer with the
  // status `info` and not a refusal as for mails.
  return carried
    ? done(context, filled(texts.on_the_way, { count: found.length }))
    : { ...done(context, texts.no_sms_provider), status: 'info' }
}

const count = async (context: Context) => countAddressees(context, 'sms', await filteredAudience(context))

const path = 'modules/common/sms'

/**
 * The log can only be listed and read here, and takes no fields. Its rows come from sendSms.
 */
export default [
  ...resource(`${path}/messages`, smsRecord, {
    methods: ['list', 'get'],
    fields: [],
    member: 'member_id',
    filters: ['customer_id'],
    where: { date_range: (range, context) => during(smsMessages.created_at, range, context) },
  }),
  post(
    `${path}/customers/bulk-sms`,
    async context => textTo(context, (await chosenAudience(context, context.body.customer_ids)).audience),
    speaking,
  ),
  post(
    `${path}/customers/bulk-sms/filter`,
    async context => textTo(context, await filteredAudience(askingBy(context, context.body))),
    speaking,
  ),
  get(`${path}/customers/bulk-sms/filter`, count, speaking),
  get(`${path}/bulk-sms/filter`, count, speaking),
]
