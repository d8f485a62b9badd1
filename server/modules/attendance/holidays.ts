/*
 * Serves HR's holidays and keeps attendance figures in step with them. Saving or removing one
 * passes through refuseOwnDays, which may stop the change, and then through follow, which has the
 * affected months worked out again. An update hands both the old and the new row to these two,
 * because moving a holiday changes the days it leaves as well as those it reaches.
 */
import { daysBetween, isWithin } from '@contract/attendance'
import { onClock } from '@contract/time-zones'
import { and, desc, eq, gte, inArray } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { record, type RecordFrom } from '../../core/record'
import { Refusal, type FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { hrPath, ownEmployees } from '../people'
import { clockOf, daysOfHoliday, isPlausibleDate } from './calendar'
import { renewMonths } from './renewal'
import { absences, attendances, holidays, type HolidayRow } from './tables'
import { texts } from './texts'

/**
 * On a holiday nobody is late, and work and leave count otherwise. So whoever was at work or away on a day does not decide
 * whether it was one, unless he is the owner.
 */
const refuseOwnDays = async (context: Context, before: HolidayRow | undefined, after?: HolidayRow) => {
  const { db, member } = context
  if (member?.is_owner) return
  const timeZone = await clockOf(context)
  // Each is a list of one span or none, so a missing row counts as no holiday at all.
  const [former, present] = [before, after].map(holiday => (holiday ? [daysOfHoliday(holiday, timeZone)] : []))
  const first = [...former, ...present].map(span => span.first).sort()[0]
  const own = ownEmployees(context)
  const worked = await db
    .selectDistinct({ first: attendances.day, last: attendances.day })
    .from(attendances)
    .where(and(inArray(attendances.employee_id, own), gte(attendances.day, first)))
  // Compares the end of the absence, so leave that began before the first day but reaches into it
  // is found too.
  const away = await db
    .select({ first: absences.absent_starts_at, last: absences.absent_ends_at })
    .from(absences)
    .where(and(inArray(absences.employee_id, own), gte(absences.absent_ends_at, first)))
  const { day: today } = onClock(now(context), timeZone)
  // Days to come drop out, so leave planned ahead does not block a change.
  const days = [...worked, ...away].flatMap(span => daysBetween(span.first, span.last)).filter(day => day <= today)
  // Days that stay a holiday, or stay none, do not matter. Moving 1–3 May to 2–4 May is refused
  // for work on 1 or 4 May, but not on 2 or 3 May.
  if (days.some(day => isWithin(former, day) !== isWithin(present, day))) throw new Refusal(403, texts.own_day)
}

const holidayRecord = record(holidays)
export type HrHoliday = RecordFrom<typeof holidayRecord>

/** When a day becomes a holiday, whoever was at work on it was neither late nor working overtime. */
const follow = async (context: Context, changed: (HolidayRow | undefined)[]) => {
  // renewMonths widens the span to whole months: a holiday from 30 April to 2 May renews all of
  // April and May, for all employees.
  const timeZone = await clockOf(context)
  for (const holiday of changed) if (holiday) await renewMonths(context, daysOfHoliday(holiday, timeZone))
}

const right = 'hr_view_attendance_shifts'
const longestTitle = 56

export default resource(`${hrPath}/holidays`, holidayRecord, {
  fields: ['title', 'starts_at', 'ends_at'],
  search: ['title'],
  order: [desc(holidays.starts_at), desc(holidays.id)],
  rights: { create: right, update: right, delete: right },
  check(_context, values, before): FieldErrors | undefined {
    // An update may bring just some fields, so a new start is compared with the stored end.
    const { title, starts_at, ends_at } = { ...before, ...values } as HolidayRow
    if (title.length > longestTitle) return { title: 'too_long' }
    if (!isPlausibleDate(starts_at)) return { starts_at: 'wrong' }
    if (ends_at < starts_at) return { ends_at: 'before_start' }
    if (!isPlausibleDate(ends_at)) return { ends_at: 'wrong' }
  },
  async saved(context, holiday, _body, before) {
    await refuseOwnDays(context, before, holiday)
    await follow(context, [before, holiday])
  },
  async remove(context, holiday) {
    await refuseOwnDays(context, holiday)
    // The row has to be gone before follow runs, as the renewal asks the calendar which days are
    // holidays.
    await context.db.delete(holidays).where(eq(holidays.id, holiday.id))
    await follow(context, [holiday])
  },
})
