/*
 * Lets a member give a customer a link on which a visitor books a time with that member. Each link
 * is a row with a random token, and an empty `starts_at` means that it has not been used. Whatever
 * a visitor asks goes through `linkedMeeting`, which finds the member from the token and refuses
 * links that no longer work. `bookMeeting` then makes the appointment, sends the mails and fills
 * in the row, which uses up the link.
 */
import { randomBytes } from 'node:crypto'
import { bookableMonths, mostInvited } from '@contract/appointments'
import { modelClass } from '@contract/models'
import { and, desc, eq, gte, isNotNull, isNull, or } from 'drizzle-orm'
import { keysToSeeAll } from '../../core/access'
import { takeTurns, transaction, type Context } from '../../core/context'
import { now } from '../../core/dates'
import { get, post } from '../../core/endpoint'
import { isEmail, readValues } from '../../core/input'
import { storeOnce } from '../../core/once'
import { asDate, asList } from '../../core/query'
import { one, record, type RecordFrom, type Sent } from '../../core/record'
import { invalid, notFound, Refusal } from '../../core/refusal'
import { raiseCreated, updateRow } from '../../core/rows'
import { filled } from '../../core/texts'
import { visibleRecord } from '../../core/visible-record'
import { tenantAddress } from '../../settings'
import { countVisit } from '../auth/attempts'
import { visitorsNumber } from '../customers'
import { byAskedMembers } from '../team/access'
import { askedAppointments, availabilitiesOf, bookAppointment, obstacleAt } from '../team/appointments'
import { handsOverRecords } from '../team/handover'
import { shortMember } from '../team/members'
import { tellOfBooking } from './invitation'
import { scheduledMeetings as meetings, type ScheduledMeetingRow } from './tables'
import { texts } from './texts'

export const customersPath = 'modules/common/resources/customers'

const meetingRecord = record(meetings, { member: one('member_id', () => shortMember) })
/** Links that nobody has used yet offer the colleague's time from then on. */
handsOverRecords(meetingRecord, 'member_id', context =>
  or(isNull(meetings.starts_at), gte(meetings.starts_at, now(context))),
)

export type ScheduledMeeting = RecordFrom<typeof meetingRecord>

/**
 * Making a link asks for the right to change the customer, while listing the booked meetings does
 * not.
 */
const askedCustomer = async (context: Context, options?: { toChange: boolean }): Promise<number> =>
  (await visibleRecord(context, modelClass.customer, context.params.id, options)).id

/** A member who asks again gets the same link until it is used. */
const offer = async (context: Context) => {
  const { db, body } = context
  const [member_id, customer_id] = [context.member!.id, await askedCustomer(context, { toChange: true })]
  const call = body.call_id ? await visibleRecord(context, modelClass.crmCall, body.call_id) : undefined
  // Otherwise a link for one customer could be tied to a call with another.
  if (call && call.customer_id !== customer_id) throw invalid({ call_id: 'wrong' })

  // Two requests at the same moment could both find no open link and both insert one. The second
  // now waits and finds the first one's row.
  await takeTurns(context, `meeting links of ${member_id}`)
  const same = [eq(meetings.member_id, member_id), eq(meetings.customer_id, customer_id), isNull(meetings.starts_at)]
  // A link made for a call is kept apart from one made without a call. The missing call needs
  // `isNull`, because in SQL nothing equals null.
  let [meeting] = await db
    .select()
    .from(meetings)
    .where(and(...same, call ? eq(meetings.call_id, call.id) : isNull(meetings.call_id)))
  if (!meeting) {
    // 18 random bytes become 24 characters, all of them letters, digits, hyphens or underscores,
    // as the pattern in `linkedMeeting` demands.
    const token = randomBytes(18).toString('base64url')
    ;[meeting] = await db.insert(meetings).values({ token, member_id, customer_id, call_id: call?.id }).returning()
    await raiseCreated(context, meetingRecord, [meeting])
  }
  const link = tenantAddress(context, `/schedule-meeting/view/${meeting.token}`)
  // `id` is the token and not the row's own id, the same as in what visitors get.
  return { data: { id: meeting.token, member_id, customer_id, call_id: meeting.call_id, link } }
}

const booked = async (context: Context) => {
  const ofCustomer = eq(meetings.customer_id, await askedCustomer(context))
  // Links that are still unused have no start and are left out.
  const seen = and(
    ofCustomer,
    isNotNull(meetings.starts_at),
    byAskedMembers(context, meetings.member_id, keysToSeeAll()),
  )
  return { data: await meetingRecord.select(context, seen, [desc(meetings.starts_at)]) }
}

/** The link no longer works when the company no longer has the app, or when the member has left. */
const linkedMeeting = async (context: Context, token: unknown) => {
  // The token may come from a path, a query or a body, so it can be of any type. Whatever could
  // not be a token is refused before the database is asked.
  if (!context.tenant.apps.includes('appointments') || typeof token !== 'string' || !/^[\w-]+$/.test(token))
    throw notFound()
  const [meeting] = await context.db.select().from(meetings).where(eq(meetings.token, token))
  // For an unknown token the list is empty and `member` undefined. The next line then gives the
  // same answer as for a member who has left.
  const [member] = meeting ? await meetingRecord.fields.member(context, [meeting]) : []
  if (!member?.activated || member.deleted_at) throw notFound()
  return { ...meeting, member }
}

type LinkedMeeting = Awaited<ReturnType<typeof linkedMeeting>>

/** A link can be forwarded, so the page shows nothing about the customer or about the person who booked. */
const forVisitors = ({ token, member_id, member, starts_at, is_mailed }: LinkedMeeting) => {
  const { name, first_name, avatar } = member.user!
  return { id: token, member_id, member: { name, user: { name, first_name, avatar } }, starts_at, is_mailed }
}

const show = async (context: Context) => {
  const meeting = await linkedMeeting(context, context.params.meeting_id)
  const ranges = await availabilitiesOf(context, meeting.member_id)
  // Names the four fields one by one, so that nothing else from the member's ranges reaches the
  // visitor.
  return {
    meeting: forVisitors(meeting),
    memberAvailabilities: ranges.map(({ week_day, start, end, time_zone }) => ({ week_day, start, end, time_zone })),
  }
}

export type BookingOffer = Sent<Awaited<ReturnType<typeof show>>>

/** The link identifies the member. If the address contained his id, visitors could try other ids. */
const takenTimes = async (context: Context) => {
  const { member_id } = await linkedMeeting(context, context.query.meeting_id)
  // An appointment that has begun but not ended still counts as taken. Only the starting times are
  // given out, not whom the member meets.
  return (await askedAppointments(context, member_id))
    .filter(({ ends_at }) => ends_at > now(context))
    .map(({ starts_at }) => starts_at)
}

/** The last day in the calendar ends at a different moment in each visitor's time zone. */
const isTooFar = (context: Context, starts_at: Date) => {
  const last = new Date(now(context))
  // Month and day are set in one call, and days beyond the month's end run into the next. With one
  // month, 30 January becomes 32 February, which is 4 March in a common year. The two extra days
  // cover the differences between time zones.
  last.setUTCMonth(last.getUTCMonth() + bookableMonths, last.getUTCDate() + 2)
  return starts_at > last
}

/**
 * Answers true when the time cannot be booked, be it taken or too far ahead. This is only a
 * preview, since the time can still be lost before `bookMeeting` runs.
 */
const isTaken = async (context: Context) => {
  const { member_id } = await linkedMeeting(context, context.body.meeting_id)
  const starts_at = asDate(context.body.starts_at)
  if (!starts_at) throw invalid({ starts_at: 'required' })
  return isTooFar(context, starts_at) || Boolean(await obstacleAt(context, member_id, starts_at))
}

/**
 * The most characters for each field. A field added here must also be among those that
 * `readRequest` reads, or its limit never applies.
 */
const longest = { name: 200, phone_number: 40, notes: 2000 }

const readRequest = async (context: Context, body: Context['body']) => {
  const { values, errors } = await readValues(context, meetings, ['name', 'phone_number', 'notes', 'starts_at'], body)
  // `??=` keeps an error that `readValues` has already found, so a malformed value is not reported
  // as missing.
  for (const field of ['name', 'phone_number', 'starts_at']) if (!values[field]) errors[field] ??= 'required'
  for (const [field, most] of Object.entries(longest))
    if (String(values[field] ?? '').length > most) errors[field] = 'too_long'
  if (values.starts_at && isTooFar(context, values.starts_at as Date))
    errors.starts_at = filled(texts.too_far_ahead, { months: bookableMonths })

  // Anything that is not a string becomes an empty address, which is then refused as wrong instead
  // of being dropped unnoticed.
  const sent = asList(body.emails).map(address => (typeof address === 'string' ? address.trim().toLowerCase() : ''))
  // Addresses that differ only in capitals or outer spaces count once, also towards the limit.
  const emails = [...new Set(sent)]
  if (!emails.length) errors.emails = 'required'
  else if (emails.length > mostInvited) errors.emails = filled(texts.too_many_invited, { most: mostInvited })
  // A comma would turn one address into several receivers.
  else if (emails.some(address => !isEmail(address) || /[,;\0]/.test(address))) errors.emails = 'wrong'

  // Errors are collected up to here, so that the visitor sees all of them at once. The cast below
  // relies on this check, because the required fields are filled once it has passed.
  if (Object.keys(errors).length) throw invalid(errors)
  return { ...values, emails } as Pick<ScheduledMeetingRow, 'name' | 'phone_number' | 'notes' | 'emails'> & {
    starts_at: Date
  }
}

export const bookMeeting = async (context: Context, token: string, body: Context['body']) => {
  // Two visitors with the same link take turns. The second then finds `starts_at` filled and gets
  // the 409 instead of booking over the first.
  await takeTurns(context, `booking ${token}`)
  // Takes `member` off again, so that `before` holds just the columns of the row for `updateRow`.
  const { member, ...before } = await linkedMeeting(context, token)
  if (before.starts_at) throw new Refusal(409, texts.booked_already)
  const request = await readRequest(context, body)
  // `readRequest` has refused an empty number, so there is one here. The number as returned is
  // what gets mailed and saved.
  request.phone_number = await visitorsNumber(context, request.phone_number!)
  const appointment = await bookAppointment(context, member.id, request.starts_at)
  // The mails need the appointment, and the row records whether they went out, so this stands
  // between the two.
  const is_mailed = await tellOfBooking(context, { ...before, ...request, member }, appointment)

  await updateRow(context, meetingRecord, before, { ...request, is_mailed })
  return forVisitors({ ...before, ...request, is_mailed, member })
}

const book = async (context: Context) => {
  // Looks the link up first, so that a wrong link ends here and is not counted as a visit.
  const { id, token } = await transaction(context, inside => linkedMeeting(inside, context.params.meeting_id))
  // Counted before `storeOnce` begins, so an attempt counts even if the booking then fails.
  await countVisit(context, ` to book ${id}`, 10)
  // `bookMeeting` looks the link up again, because another visitor may have used it since the
  // first look.
  return storeOnce(context, inside => bookMeeting(inside, token, context.body))
}

const ofMembers = { for: 'person', app: 'appointments' } as const
const ofVisitors = { for: 'anyone' } as const

/**
 * Visitors need no login, so the token is all that leads them to a meeting. `book` manages its own
 * transactions, since the look at the link, the count and the booking are separate steps.
 */
export default [
  post(`${customersPath}/{id}/meetings`, offer, ofMembers),
  get(`${customersPath}/{id}/meetings`, booked, ofMembers),
  get(`${customersPath}/meetings/{meeting_id}`, show, ofVisitors),
  get(`${customersPath}/meetings/date-meetings`, takenTimes, ofVisitors),
  post(`${customersPath}/meetings/check-meeting-date`, isTaken, ofVisitors),
  post(`${customersPath}/meetings/{meeting_id}`, book, { ...ofVisitors, ownTransactions: true }),
]
