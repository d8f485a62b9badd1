/*
 * Defines how the rows of the education tables are turned into the records that the endpoints
 * send. Each record starts from a table and adds computed fields, which receive all rows at once
 * and must answer with one value per row in the same order. Short versions are cut from these for
 * use inside other records, which keeps nesting shallow. The portal versions at the end are built
 * separately and withhold what students must not see. `keptSessions` and `keptMaterials` serve
 * both as conditions on queries and as the source of `is_of_others`.
 */
import { modelClass } from '@contract/models'
import { onClock } from '@contract/time-zones'
import { and, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { counted, idsOf, one, only, outside, record, withheld, type RecordFrom } from '../../core/record'
import { companyTimeZone } from '../../core/dates'
import { toldTo } from '../../core/told'
import { shortUser } from '../auth/users'
import { customers } from '../customers/tables'
import { shortItem } from '../items'
import { paidOutOn, paidStatus } from '../payments'
import { shortMember } from '../team/members'
import { ownUnless, taughtBy } from './access'
import { attendances, groups, groupStudents, lecturers, materials, rooms, sessions, type SessionRow } from './tables'

type CustomerRow = typeof customers.$inferSelect

/** A student as the education centre shows him. Screens use any of the three names. */
export const shortStudent = only(
  record(customers, {
    // The same company name again under a second key; the field `company_name` stays beside it.
    name: (_context, rows: CustomerRow[]) => rows.map(({ company_name }) => company_name),
    user: one('user_id', () => shortUser),
  }),
  ['id', 'company_name', 'name', 'user'],
)

const maker = one('member_id', () => shortMember)

export const groupRecord = record(groups, {
  member: maker,
  course: one('course_item_id', () => only(shortItem, ['id', 'name'])),
  students_count: counted(groupStudents.group_id),
})

export const shortGroupNames = ['id', 'name', 'visibility', 'students_count', 'starts_at', 'ends_at'] as const
export const shortGroup = only(groupRecord, shortGroupNames)

/**
 * Ties both cost fields to the right to view lecturers. Sessions carry copies of these fields and
 * bind them to the same right below.
 */
const costs = toldTo(lecturers, ['cost_type', 'cost_amount'], 'lms_view_lecturers')

export const lecturerRecord = record(lecturers, { ...costs, member: maker })

/** Without the lecturer's cost. */
const shortLecturer = only(lecturerRecord, ['id', 'name', 'member_id', 'member'])

export const roomRecord = record(rooms)

/** The day of the session and its number in the week, by the company's clock. */
const daysOf = async (context: Context, rows: SessionRow[]) => {
  // The zone matters near midnight: 23:30 UTC is already the next day for a company one hour
  // ahead.
  const timeZone = await companyTimeZone()(context)
  return rows.map(({ starts_at }) => onClock(starts_at, timeZone).day)
}

/**
 * Shared by the staff, short and portal records of a session, so all of them tell its times alike.
 */
const sessionTimes = {
  date: daysOf,
  // Reads the finished `date` of each record, so `date` has to be computed before it. A plain date
  // is parsed as midnight UTC, hence `getUTCDay`: the local weekday could be off by one on a
  // server west of UTC. 2026-01-05 gives 1, a Monday, and Sundays give 0.
  day: (_context: Context, _rows: SessionRow[], records: { date: string }[]) =>
    records.map(({ date }) => new Date(date).getUTCDay()),
  starts_time_at: (_context: Context, rows: SessionRow[]) => rows.map(({ starts_at }) => starts_at),
  ends_time_at: (_context: Context, rows: SessionRow[]) => rows.map(({ ends_at }) => ends_at),
}

/**
 * Refers to `lms_sessions.id` of the surrounding query, so it works only where that table is
 * selected from under its own name.
 */
const paid = paidOutOn(modelClass.lmsSession, sql`lms_sessions.id`)

/** How much of the lecturer's fee is paid. Null if the session has no lecturer. */
const paymentStatuses = async ({ db }: Context, rows: SessionRow[]) => {
  // One query serves all rows. The status is derived from what is still open and what is paid: a
  // fee of 70 with 30 paid passes 40 and 30.
  const found = await db
    .select({ id: sessions.id, status: paidStatus(sql`${sessions.fee} - ${paid}`, paid) })
    .from(sessions)
    .where(and(among(sessions.id, idsOf(rows)), sql`${sessions.lecturer_id} is not null`))
  // The database may return the rows in any order, so statuses are matched by id. Sessions without
  // a lecturer were not selected and fall back to null.
  const byId = new Map(found.map(({ id, status }) => [id, status]))
  return rows.map(({ id }) => byId.get(id) ?? null)
}

/** A member's own sessions are those that he has entered and those that he teaches. */
export const keptSessions = ownUnless(
  'lms_modify_sessions_all',
  member => sql`(${sessions.member_id} = ${member} or ${taughtBy(sessions.lecturer_id, member)})`,
)

/**
 * `is_of_others` is computed from the same condition that defines a member's own sessions, so a
 * change to `keptSessions` changes this mark too.
 */
export const sessionRecord = record(sessions, {
  ...toldTo(sessions, ['cost_type', 'cost_amount', 'fee'], 'lms_view_lecturers'),
  ...sessionTimes,
  member: maker,
  group: one('group_id', () => shortGroup),
  lecturer: one('lecturer_id', () => shortLecturer),
  student: one('student_id', () => shortStudent),
  room: one('room_id', () => roomRecord),
  student_attendances_count: counted(attendances.session_id),
  payment_status: paymentStatuses,
  is_of_others: outside(sessions, keptSessions),
})

export const shortSessionNames = ['id', 'name', 'date', 'day', 'starts_at', 'ends_at'] as const

/** A session inside its payments, materials and attendances. */
export const shortSession = only(
  record(sessions, { ...sessionTimes, lecturer: one('lecturer_id', () => shortLecturer) }),
  [...shortSessionNames, 'starts_time_at', 'ends_time_at', 'group_id', 'lecturer'],
)

/**
 * The text is wrapped in an object of its own, and a missing one becomes an empty string, so
 * readers of `content.content` need not handle null.
 */
const contentOf = {
  content: (_context: Context, rows: (typeof materials.$inferSelect)[]) =>
    rows.map(({ content }) => ({ content: content ?? '' })),
}

/** A member's own materials are those that he has written and those of the sessions that he teaches. */
export const keptMaterials = ownUnless(
  'lms_modify_session_articles_all',
  member => sql`(${materials.member_id} = ${member} or ${materials.session_id} in (
    select id from ${sessions} where ${taughtBy(sessions.lecturer_id, member)}))`,
)

export const materialRecord = record(materials, {
  ...contentOf,
  member: maker,
  session: one('session_id', () => shortSession),
  is_of_others: outside(materials, keptMaterials),
})

// What students may see of a member. Records for them also leave out other students, costs, payments and counts.

export const portalMember = only(shortMember, ['id', 'name', 'user'])

export const portalGroupRecord = record(groups, { member_id: withheld, course_item_id: withheld })

/**
 * Built from the table anew instead of from `shortLecturer`, because the member inside must be the
 * reduced `portalMember`. The cost is left out, as only the three named fields remain.
 */
const portalLecturer = only(record(lecturers, { member: one('member_id', () => portalMember) }), [
  'id',
  'name',
  'member',
])

/**
 * Columns are withheld by name. Whoever adds a column to the sessions table has to decide here
 * whether students may see it.
 */
export const portalSessionRecord = record(sessions, {
  ...sessionTimes,
  member_id: withheld,
  branch_id: withheld,
  student_id: withheld,
  student_count: withheld,
  cost_type: withheld,
  cost_amount: withheld,
  fee: withheld,
  lecturer: one('lecturer_id', () => portalLecturer),
  room: one('room_id', () => only(roomRecord, ['id', 'name'])),
})

export const portalMaterialRecord = record(materials, { ...contentOf, member_id: withheld })

/**
 * The types follow from the records, so a field added or withheld above changes them without
 * further edits.
 */
export type StudyGroup = RecordFrom<typeof groupRecord>
export type ShortGroup = RecordFrom<typeof shortGroup>
export type Lecturer = RecordFrom<typeof lecturerRecord>
export type SessionRoom = RecordFrom<typeof roomRecord>
export type StudySession = RecordFrom<typeof sessionRecord>
export type Material = RecordFrom<typeof materialRecord>
export type PortalGroup = RecordFrom<typeof portalGroupRecord>
export type PortalSession = RecordFrom<typeof portalSessionRecord>
export type PortalMaterial = RecordFrom<typeof portalMaterialRecord>
