import { slotMinutes, slotsBetween } from '@contract/appointments'
import { timeZoneNamed } from '@contract/time-zones'
import { and, asc, eq, gt, gte, lt, sql } from 'drizzle-orm'
import { integer, text } from 'drizzle-orm/pg-core'
import { done } from '../../core/answers'
import { moment, ref, table } from '../../core/columns'
import { takeTurns, type Context } from '../../core/context'
import { companyTimeZone, now } from '../../core/dates'
import { get, post } from '../../core/endpoint'
import { readInput, readRows } from '../../core/input'
import { asDate, asObject } from '../../core/query'
import { record, type RecordFrom } from '../../core/record'
import { invalid, Refusal } from '../../core/refusal'
import { handsOver } from './handover'
import { members } from './tables'
import { texts } from './texts'

/** A weekly time at which a member can be booked. */
const availabilities = table('member_availabilities', {
  member_id: ref(() => members, 'cascade').notNull(),
  /** 0 is Sunday. */
  week_day: integer().notNull(),
  /** Only the time of day counts in both. */
  start: moment().notNull(),
  end: moment().notNull(),
  /** The time zone of the member when he chose the times. Without one, that of the company. */
  time_zone: text(),
})
const availabilityRecord = record(availabilities, {
  async time_zone(context, rows: (typeof availabilities.$inferSelect)[]) {
    const usual = await companyTimeZone()(context)
    return rows.map(({ time_zone }) => time_zone ?? usual)
  },
})

export const availabilitiesOf = (context: Context, member: number) =>
  availabilityRecord.select(context, eq(availabilities.member_id, member))

export type MemberAvailability = RecordFrom<typeof availabilityRecord>

/** A time that is taken. The record for which it was booked says what it is. */
const memberAppointments = table(
  'member_appointments',
  {
    member_id: ref(() => members, 'cascade').notNull(),
    starts_at: moment().notNull(),
    ends_at: moment().notNull(),
  },
  { indexes: [['member_id', 'starts_at']] },
)
const appointmentRecord = record(memberAppointments)

export type MemberAppointment = RecordFrom<typeof appointmentRecord>

interface Period {
  starts_at: Date
  ends_at: Date
}

const memberOf = async (context: Context, given: object): Promise<number> => {
  if (!('member_id' in given)) return context.member!.id
  return (await readInput(context, availabilities, ['member_id'], { ...given })).member_id as number
}

const listAvailabilities = async (context: Context) => {
  const member = await memberOf(context, context.query)
  return { data: await availabilitiesOf(context, member) }
}

/** Replaces the member's earlier list by the one that was sent. */
const replaceAvailabilities = async (context: Context) => {
  const { db, member, body } = context
  // Only a list can be empty on purpose, so anything else is refused.
  if (!Array.isArray(body.availabilities)) throw invalid({ availabilities: 'required' })
  const fields = ['week_day', 'start', 'end', 'time_zone']
  const sent = await readRows(context, availabilities, fields, 'availabilities', body.availabilities.map(asObject))
  const rows = sent.map(row => {
    if (row.time_zone && !timeZoneNamed(String(row.time_zone))) throw invalid({ time_zone: 'wrong' })
    if (Number(row.week_day) < 0 || Number(row.week_day) > 6) throw invalid({ week_day: 'wrong' })
    return { ...row, member_id: member!.id } as typeof availabilities.$inferInsert
  })
  await takeTurns(context, `availabilities of ${member!.id}`)
  await db.delete(availabilities).where(eq(availabilities.member_id, member!.id))
  if (rows.length) await db.insert(availabilities).values(rows)
  return done(context, 'updated')
}

const within = (member: number, { starts_at, ends_at }: Period) =>
  and(
    eq(memberAppointments.member_id, member),
    lt(memberAppointments.starts_at, ends_at),
    gt(memberAppointments.ends_at, starts_at),
  )

/** The appointments of a member in the requested period. */
export const askedAppointments = (context: Context, member: number) => {
  const [starts_at, ends_at] = [context.query.starts_at, context.query.ends_at].map(asDate)
  if (!starts_at || !ends_at) throw invalid({ [starts_at ? 'ends_at' : 'starts_at']: 'required' })
  return appointmentRecord.select(context, within(member, { starts_at, ends_at }), [asc(memberAppointments.starts_at)])
}

const listAppointments = async (context: Context) => ({
  data: await askedAppointments(context, await memberOf(context, context.query)),
})

const slotFrom = (starts_at: Date): Period => ({
  starts_at,
  ends_at: new Date(starts_at.getTime() + slotMinutes * 60_000),
})

/** The appointment that prevents another one at this time. The past counts as taken. */
const clashWith = async (context: Context, member: number, period: Period): Promise<Period | undefined> => {
  if (period.starts_at < now(context)) return period
  const [clash] = await context.db
    .select({ starts_at: memberAppointments.starts_at, ends_at: memberAppointments.ends_at })
    .from(memberAppointments)
    .where(within(member, period))
    .limit(1)
  return clash
}

/** The answer is empty if the time is free. */
const checkDate = async (context: Context) => {
  const starts_at = asDate(context.body.starts_at)
  if (!starts_at) throw invalid({ starts_at: 'required' })
  return clashWith(context, await memberOf(context, context.body), slotFrom(starts_at))
}

/** The reason why a member cannot be booked at this time, if there is one. */
export const obstacleAt = async (context: Context, member: number, starts_at: Date) => {
  if (await clashWith(context, member, slotFrom(starts_at))) return texts.time_taken
  if (!slotsBetween(await availabilitiesOf(context, member), starts_at, starts_at).length) return texts.time_not_offered
}

/**
 * Takes half an hour of a member's time for the record that is created in the same transaction. Refuses if the time is
 * taken.
 */
export const bookAppointment = async (context: Context, member_id: number, starts_at: Date) => {
  // If two people want the same time at once, the second waits here and then finds it taken.
  await context.db.execute(sql`select id from ${members} where id = ${member_id} for update`)
  const obstacle = await obstacleAt(context, member_id, starts_at)
  if (obstacle) throw new Refusal(409, obstacle)
  const [appointment] = await context.db
    .insert(memberAppointments)
    .values({ member_id, ...slotFrom(starts_at) })
    .returning()
  return appointment
}

handsOver(memberAppointments.member_id, (context, from, to) =>
  context.db
    .update(memberAppointments)
    .set({ member_id: to })
    .where(and(eq(memberAppointments.member_id, from), gte(memberAppointments.starts_at, now(context)))),
)

const path = 'modules/team/members'

export default [
  get(`${path}/settings/appointment-availabilities`, listAvailabilities),
  post(`${path}/settings/appointment-availabilities`, replaceAvailabilities, { for: 'person' }),
  get(`${path}/appointments`, listAppointments),
  post(`${path}/appointments/check-date`, checkDate),
]
