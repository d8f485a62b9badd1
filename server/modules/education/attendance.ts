/*
 * Lets a student check in to the session that is running and check out again, and lists his
 * attendances in the portal. Both changes first wait for the student's turn, then find the session
 * or attendance they apply to, read the position and write the row. They end in one shared step,
 * which raises the event and gives the reply. The list uses the same lookup of the running session
 * to decide whether an attendance without a checkout still counts as open.
 */
import { momentOn, onClock } from '@contract/time-zones'
import { isTruthy } from '@contract/values'
import { and, desc, eq, gte, lte, or, sql } from 'drizzle-orm'
import { done } from '../../core/answers'
import { takeTurns, type Context } from '../../core/context'
import { companyTimeZone, now } from '../../core/dates'
import { post, put } from '../../core/endpoint'
import { changingTables, raise } from '../../core/events'
import { readPosition } from '../../core/places'
import { record, withheld, type RecordFrom } from '../../core/record'
import { Refusal } from '../../core/refusal'
import { resource } from '../../core/resource'
import { settingValue } from '../settings/values'
import { ownSessions, portalPath } from './access'
import { attendances, sessions, type AttendanceRow } from './tables'
import { texts } from './texts'

const path = `${portalPath}/attendance`

/**
 * What is withheld here does not reach the portal. The event still needs the student, so the
 * shared reply step puts customer_id back into the record it raises.
 */
const portalRecord = record(attendances, {
  customer_id: withheld,
  checkin_latitude: withheld,
  checkin_longitude: withheld,
  checkout_latitude: withheld,
  checkout_longitude: withheld,
})

export type PortalAttendance = RecordFrom<typeof portalRecord>

changingTables.add(attendances)

/** The student's session that is running now. If there are several, the one that began last. */
const runningSession = async (context: Context) => {
  // The moment is read once, so that start and end are compared with the same time. Both ends
  // count as running.
  const present = now(context)
  const [session] = await context.db
    .select()
    .from(sessions)
    .where(and(ownSessions(context), lte(sessions.starts_at, present), gte(sessions.ends_at, present)))
    .orderBy(desc(sessions.starts_at), desc(sessions.id))
    .limit(1)
  return session
}

/** Since midnight on the company's clock. */
const today = async (context: Context) => {
  // The day must come from the company's clock: at 00:30 in Cairo it is still the day before in
  // UTC.
  const timeZone = await companyTimeZone()(context)
  return gte(attendances.checkin_at, momentOn(onClock(now(context), timeZone).day, 0, timeZone))
}

/**
 * A member who opens the portal has no customer, and the false condition gives him an empty result
 * instead of everybody's rows.
 */
const own = ({ customer }: Context) => (customer ? eq(attendances.customer_id, customer.id) : sql`false`)

const listed = resource(path, portalRecord, {
  for: 'user',
  methods: ['list'],
  fields: [],
  order: [desc(attendances.checkin_at), desc(attendances.id)],
  /** A student who has forgotten to check out can check in again when his next session runs or the day is over. */
  async scope(context) {
    const next = await runningSession(context)
    // If no session runs, the second condition is undefined and drops out, so an open attendance
    // of today stays listed.
    const isStillThere = and(await today(context), next && eq(attendances.session_id, next.id))
    return and(own(context), or(sql`${attendances.checkout_at} is not null`, isStillThere))
  },
})

/** A company can require the position of its students when they check in and out. */
const readPlace = async (context: Context) => {
  const { checkin_geo_latitude: lat, checkin_geo_longitude: lon } = context.body
  const place = readPosition({ lat, lon })
  // Without the setting a missing position is accepted, and the coordinates of the row stay unset.
  if (!place && isTruthy(await settingValue(context, 'lms', 'location_strict')))
    throw new Refusal(422, texts.position_missing)
  return place
}

const answer = async (
  context: Context,
  row: AttendanceRow,
  text: 'checked_in' | 'checked_out',
  before?: AttendanceRow,
) => {
  const [saved] = await portalRecord.complete(context, [row])
  // The earlier row is passed at checkout but not at check-in, so its presence tells which event
  // to raise.
  const name = before ? 'updated' : 'created'
  await raise(context, {
    name,
    table: attendances,
    record: { ...saved, customer_id: row.customer_id },
    before,
    after: row,
  })
  return done(context, texts[text], saved)
}

/** Two clicks at the same time count once. */
const oneAtATime = ({ customer }: Context) => `attendance of student ${customer!.id}`

const checkIn = post(
  path,
  async context => {
    await takeTurns(context, oneAtATime(context))
    const customer_id = context.customer!.id
    const session = await runningSession(context)
    if (!session) throw new Refusal(409, texts.no_session_runs)
    const place = await readPlace(context)
    // A conflict gives no row instead of an error, and the missing row then becomes the refusal
    // below.
    const [attendance] = await context.db
      .insert(attendances)
      .values({
        customer_id,
        session_id: session.id,
        checkin_at: now(context),
        checkin_latitude: place?.lat,
        checkin_longitude: place?.lon,
      })
      .onConflictDoNothing()
      .returning()
    if (!attendance) throw new Refusal(409, texts.checked_in_before)
    return answer(context, attendance, 'checked_in')
  },
  { for: 'customer' },
)

const checkOut = put(
  path,
  async context => {
    // The turn comes before the read. Otherwise two clicks could both find the attendance open and
    // both write a checkout.
    await takeTurns(context, oneAtATime(context))
    const [latest] = await context.db
      .select()
      .from(attendances)
      .where(and(own(context), await today(context)))
      .orderBy(desc(attendances.checkin_at), desc(attendances.id))
      .limit(1)
    // Just the latest attendance of today is looked at. If that one is closed, an older open one
    // is not reached.
    if (!latest || latest.checkout_at) throw new Refusal(409, texts.not_checked_in)
    const place = await readPlace(context)
    const [attendance] = await context.db
      .update(attendances)
      .set({ checkout_at: now(context), checkout_latitude: place?.lat, checkout_longitude: place?.lon })
      .where(eq(attendances.id, latest.id))
      .returning()
    return answer(context, attendance, 'checked_out', latest)
  },
  { for: 'customer' },
)

export default [...listed, checkIn, checkOut]
