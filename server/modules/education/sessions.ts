/*
 * Creates, changes, lists and deletes sessions, one at a time or as a weekly schedule, and serves
 * the month calendar. Both ways of creating turn a day and two clock times into moments by the
 * company's clock, take the lecturer's cost and compute the fee from it before anything is stored.
 * A single save goes through the hooks of the resource, while a schedule reads slots, expands them
 * into rows and inserts them together. Therefore the schedule has to raise the events and send the
 * notices that follow creation itself.
 */
import { longestSchedule } from '@contract/education'
import { momentOn, onClock } from '@contract/time-zones'
import { asc, desc, eq, gt, inArray, lte, sql } from 'drizzle-orm'
import { done } from '../../core/answers'
import { workingBranch } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import { asDay, companyTimeZone, now } from '../../core/dates'
import { post } from '../../core/endpoint'
import { readInput } from '../../core/input'
import { asDate, asIds, asList, asObject } from '../../core/query'
import { invalid, Refusal, type FieldErrors } from '../../core/refusal'
import { figures } from '../../core/report'
import { orThisMonth } from '../../core/report-scope'
import { during, equals, resource } from '../../core/resource'
import { insertAll, raiseCreated } from '../../core/rows'
import { filled } from '../../core/texts'
import { syncPayable } from '../payments'
import { isStudentOf, staffPath } from './access'
import { costOf, feeAt, isPaidFor, refuseOwnFee, sessionReference } from './fees'
import { tellOfSessions } from './notices'
import { keptSessions, sessionRecord, shortSessionNames } from './record'
import { attendances, groups, groupStudents, lecturers, sessions, type SessionRow } from './tables'
import { texts } from './texts'

const path = `${staffPath}/sessions`
/**
 * Either key is enough to create or change sessions. The tuple is readonly, so users of it spread
 * it into a new array.
 */
export const keys = ['lms_modify_sessions', 'lms_modify_sessions_all'] as const

/**
 * The minutes between midnight and a time of day. Requests send it as a moment of any day; it is read by the company's
 * clock.
 */
const readTime = (given: unknown, timeZone: string) => {
  const moment = asDate(given)
  return moment && onClock(moment, timeZone).minutes
}

/**
 * Both times fall on the same day, so a session cannot run past midnight.
 */
const timesOn = (day: string, starts: number, ends: number, timeZone: string) => ({
  starts_at: momentOn(day, starts, timeZone),
  ends_at: momentOn(day, ends, timeZone),
})

/** The day and times of a session. Values that are not sent stay. */
export const readTimes = async (context: Context, before?: SessionRow) => {
  const { body } = context
  const timeZone = await companyTimeZone()(context)
  const errors: FieldErrors = {}
  // An absent field falls back to the former value. A field that was sent but cannot be read is
  // `wrong`, while an empty one is `required`, also when a former value exists.
  const read = <Value>(field: string, former: Value | undefined, value: Value | undefined) => {
    if (body[field] === undefined && former !== undefined) return former
    if (value === undefined) errors[field] = body[field] ? 'wrong' : 'required'
    return value
  }
  const [former, end] = before ? [onClock(before.starts_at, timeZone), onClock(before.ends_at, timeZone)] : []
  const day = read('date', former?.day, asDay(body.date, context))
  const starts = read('starts_time_at', former?.minutes, readTime(body.starts_time_at, timeZone))
  const ends = read('ends_time_at', end?.minutes, readTime(body.ends_time_at, timeZone))
  if (day === undefined || starts === undefined || ends === undefined) throw invalid(errors)
  const times = timesOn(day, starts, ends, timeZone)
  // Equal times are refused too. From 22:00 to 01:00 is refused as well, since 01:00 is taken on
  // the same day.
  if (times.ends_at <= times.starts_at) throw invalid({ ends_time_at: texts.ends_too_early })
  return times
}

export const groupOf = async ({ db }: Context, id: number) =>
  (await db.select().from(groups).where(eq(groups.id, id)))[0]

/**
 * A new session takes the lecturer's present cost. Saving a session does the same, unless it has begun or something has
 * been paid for it.
 */
const agreedFee = async (context: Context, session: SessionRow, before?: SessionRow) => {
  // Locks the lecturer first and then the books, in the same order as a change of the lecturer does.
  const cost = await costOf(context, session.lecturer_id)
  // Runs after the lecturer has been locked, even when the cost read above is not used in the end.
  // Skipping that read for paid sessions would change the order of the locks.
  const isPaid = before && (await isPaidFor(context, before.id))
  const isOfOther = session.lecturer_id !== before?.lecturer_id
  if (isPaid && isOfOther) throw invalid({ lecturer_id: texts.lecturer_paid })
  // It is the former start that counts, so moving a session that has begun into the future does
  // not give it the present cost. Another lecturer brings his own present cost, also after the
  // start. For a new session this is falsy.
  const isAgreed = isPaid || (before && !isOfOther && before.starts_at <= now(context))
  return feeAt(context, isAgreed ? before : cost, session)
}

/** First what runs now or comes next, the soonest first; then the past. */
export const fromNowOn = (context: Context) => [
  { where: gt(sessions.ends_at, now(context)), order: [asc(sessions.starts_at), asc(sessions.id)] },
  { where: lte(sessions.ends_at, now(context)), order: [desc(sessions.starts_at), desc(sessions.id)] },
]

export const sessionResource = resource(path, sessionRecord, {
  fields: ['name', 'group_id', 'lecturer_id', 'student_id', 'student_count', 'room_id', 'meeting_link'],
  rights: { view: 'lms_view_sessions', create: [...keys], update: [...keys], delete: [...keys] },
  everyBranch: true,
  alsoForPickers: { names: shortSessionNames, params: ['group_id'] },
  scope: keptSessions,
  search: ['name'],
  order: [desc(sessions.starts_at), desc(sessions.id)],
  // For pickers only: pages would shift whenever a session ends.
  parts: context => (context.query.page ? undefined : fromNowOn(context)),
  where: {
    // The query parameter is called `member_id`, but its value is compared with the id of the
    // lecturer.
    member_id: given => equals(sessions.lecturer_id, given),
    group_id: given => equals(sessions.group_id, given),
    // Filters by the end of a session, with the borders of the days taken in the company's time
    // zone.
    date_range: async (range, context) => {
      const days = asList(range).map(border => asDay(border, context))
      return during(sessions.ends_at, days, { ...context, timeZone: await companyTimeZone()(context) })
    },
    // Without a usable value there is no condition, so sessions of both kinds stay.
    group_visibility: (given, { db }) => {
      const chosen = equals(groups.visibility, given)
      return chosen && inArray(sessions.group_id, db.select({ id: groups.id }).from(groups).where(chosen))
    },
  },
  // The order matters: the fee is worked out last, because it depends on the times and the
  // lecturer of the merged session. A session of a public group has no single student, so a value
  // sent for it is dropped.
  async complete(context, values, before) {
    Object.assign(values, await readTimes(context, before))
    if (!before) Object.assign(values, { member_id: context.member!.id, branch_id: await workingBranch(context) })
    const session = { ...before, ...values } as SessionRow
    if ((await groupOf(context, session.group_id)).visibility === 'public') values.student_id = null
    Object.assign(values, await agreedFee(context, session, before))
  },
  // Membership is tested only when the student or the group changes. A session whose student has
  // since left the group can therefore still be edited. Spreading a false value adds no field, so
  // an empty object means no faults.
  async check(context, values, before) {
    const { group_id, student_id, student_count } = { ...before, ...values }
    const isNew = student_id && (student_id !== before?.student_id || group_id !== before.group_id)
    return {
      ...(student_count! < 0 && { student_count: 'not_negative' }),
      ...(isNew && !(await isStudentOf(context, student_id, group_id!)) && { student_id: texts.not_in_group }),
    }
  },
  // The fee check comes first: if it refuses, the payable is not synced and nobody is notified.
  async saved(context, session, _body, before) {
    await refuseOwnFee(context, session, before)
    await syncPayable(context, sessionReference(session.id))
    await tellOfSessions(context, [session], before)
  },
  // Syncs after the delete, so the payable is worked out without the session.
  async remove(context, { id }) {
    await context.db.delete(sessions).where(eq(sessions.id, id))
    await syncPayable(context, sessionReference(id))
  },
})

// A weekly slot. A schedule creates the sessions for many weeks at once.

interface Slot {
  /**
   * From 0 for Sunday to 6 for Saturday, as `getUTCDay` counts.
   */
  day: number
  /**
   * Minutes after midnight by the company's clock, like `ends`.
   */
  starts: number
  ends: number
  student_id: number | null
}

/**
 * Checks all slots before it throws, so one answer names every faulty row, with keys such as
 * `sessions.2.day`.
 */
export const readSlots = async (
  context: Context,
  group: typeof groups.$inferSelect,
  timeZone: string,
): Promise<Slot[]> => {
  const errors: FieldErrors = {}
  const sent = asList(context.body.sessions).map(asObject)
  // Read once for the whole schedule, so the slots need no query of their own.
  const students = new Set(
    (await context.db.select().from(groupStudents).where(eq(groupStudents.group_id, group.id))).map(
      ({ customer_id }) => customer_id,
    ),
  )
  const slots = sent.map((slot, index) => {
    const [day, starts, ends] = [
      Number(slot.day),
      readTime(slot.starts_time_at, timeZone),
      readTime(slot.ends_time_at, timeZone),
    ]
    // A student sent for a slot of a public group is ignored, not refused.
    const student_id = group.visibility === 'private' && slot.student_id ? Number(slot.student_id) : null
    const fault = (field: string, text: FieldErrors[string]) => (errors[`sessions.${index}.${field}`] = text)
    if (!(Number.isInteger(day) && day >= 0 && day <= 6)) fault('day', 'wrong')
    if (starts === undefined) fault('starts_time_at', 'required')
    if (ends === undefined) fault('ends_time_at', 'required')
    else if (starts !== undefined && ends <= starts) fault('ends_time_at', texts.ends_too_early)
    if (student_id && !students.has(student_id)) fault('student_id', texts.not_in_group)
    // The zeros only satisfy the type: a missing time has been recorded as a fault, so such a slot
    // is never returned.
    return { day, starts: starts ?? 0, ends: ends ?? 0, student_id }
  })
  if (Object.keys(errors).length) throw invalid(errors)
  return slots
}

/** The sessions for weekly slots from the first to the last day. */
export const sessionsOf = (slots: Slot[], first: string, last: string, timeZone: string) => {
  const made = []
  // Without slots nothing would ever be made, and the limit on the number could not stop a long
  // walk through the days. Here the loop does not start.
  const end = slots.length ? Date.parse(last) : -Infinity
  // Steps from one midnight UTC to the next, where each day has 24 hours, so no date is skipped or
  // repeated by summer time. The loop ends once the limit is passed, so a huge range stays cheap.
  for (let at = Date.parse(first); at <= end && made.length <= longestSchedule; at += 864e5) {
    const day = new Date(at).toISOString().slice(0, 10)
    for (const { starts, ends, student_id } of slots.filter(slot => slot.day === new Date(at).getUTCDay()))
      made.push({ ...timesOn(day, starts, ends, timeZone), student_id })
  }
  if (!made.length) throw new Refusal(422, texts.schedule_empty)
  if (made.length > longestSchedule) throw new Refusal(422, filled(texts.schedule_too_long, { most: longestSchedule }))
  return made
}

const schedule = post(
  `${staffPath}/sessions-groups`,
  async context => {
    const { body, member } = context
    const shared = (await readInput(
      context,
      sessions,
      ['group_id', 'lecturer_id', 'student_count', 'room_id', 'meeting_link'],
      body,
    )) as Pick<SessionRow, 'group_id' | 'lecturer_id' | 'student_count' | 'room_id' | 'meeting_link'>
    const [first, last] = [asDay(body.starts_at, context), asDay(body.ends_at, context)]
    if (!first || !last)
      throw invalid({ ...(!first && { starts_at: 'required' }), ...(!last && { ends_at: 'required' }) })
    if (shared.student_count < 0) throw invalid({ student_count: 'not_negative' })
    const group = await groupOf(context, shared.group_id)
    const timeZone = await companyTimeZone()(context)
    // Read once before the loop, so all sessions of the schedule share the same terms. The fee is
    // still worked out for each one from its own times.
    const cost = await costOf(context, shared.lecturer_id)
    const head = { ...shared, name: group.name, member_id: member!.id, branch_id: await workingBranch(context) }
    const rows = []
    for (const one of sessionsOf(await readSlots(context, group, timeZone), first, last, timeZone))
      rows.push({ ...head, ...one, ...(await feeAt(context, cost, one)) })
    const made = await insertAll(context, sessions, rows)
    // One begun session is enough for the check, since all rows share the lecturer and the member.
    const begun = made.find(({ starts_at }) => starts_at <= now(context))
    if (begun) await refuseOwnFee(context, begun)
    await raiseCreated(context, sessionRecord, made)
    await tellOfSessions(context, made)
    return done(context, 'created')
  },
  { can: [...keys], ignores: ['name', 'is_private'] },
)

/**
 * The fields must match the column names of the query below by hand; the type given to `sql` is
 * not checked against it.
 */
interface CalendarSession {
  id: number
  name: string
  starts_at: string
  ends_at: string
  starts_time_at: string
  student_count: number
  student_attendances_count: number
  group: { name: string }
  lecturer: { name: string } | null
}

/** Contains all sessions of a month, so each has only the fields that the calendar shows. */
export const sessionsCalendar = figures(
  `${staffPath}/sessions-calendar`,
  async asked => {
    const scope = orThisMonth(asked)
    // Holds lecturer ids despite the name of the parameter. An empty list means all lecturers, and
    // the query then uses `true`, because `in` needs at least one value.
    const lecturer = asIds(scope.context.query.member_id)
    return scope.rows(sql<CalendarSession>`
      select ${sessions.id}, ${sessions.name}, ${sessions.starts_at}, ${sessions.ends_at},
        ${sessions.starts_at} as starts_time_at, student_count, coalesce(attended, 0) as student_attendances_count,
        json_build_object('name', ${groups.name}) as group,
        case when ${lecturers.id} is not null then json_build_object('name', ${lecturers.name}) end as lecturer
      from ${sessions} join ${groups} on ${groups.id} = group_id and ${scope.company(groups)}
      left join ${lecturers} on ${lecturers.id} = lecturer_id and ${scope.company(lecturers)}
      left join lateral (
        select count(*) as attended from ${attendances}
        where session_id = ${sessions.id} and ${scope.company(attendances)}
      ) attendance on true
      where ${scope.company(sessions)} and ${scope.filtered(sessions)} and ${scope.during(sessions.starts_at)}
        and ${lecturer.length ? sql`lecturer_id in ${lecturer}` : sql`true`}
      order by ${sessions.starts_at}, ${sessions.id}`)
  },
  { can: 'lms_view_sessions' },
)

export default [...sessionResource, schedule, sessionsCalendar]
