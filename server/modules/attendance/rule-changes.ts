import { occurrenceFor, occurrenceOn } from '@contract/attendance'
import { groupsOf } from '@contract/groups'
import { and, eq, gte, notInArray } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { onEventOf } from '../../core/events'
import { idsOf } from '../../core/record'
import { ownEmployees } from '../people'
import { attendanceShifts, departments, employees } from '../people/tables'
import { settings } from '../settings/tables'
import { clockOf } from './calendar'
import { companyDay, keepRule, ruleNames } from './former-rules'
import { renewMonths } from './renewal'
import { attendances, delaySlices } from './tables'

// A changed rule holds from today on, for everybody alike: also for those who have already come.

const renewToday = async (context: Context, employee_ids?: number[]) => {
  const today = await companyDay(context)
  await renewMonths(context, { first: today, last: today }, employee_ids)
}

/**
 * The attendances of a shift get its new hours, except for those of whoever has changed them. Without `from`, all of them
 * do, and each counts for the day to which it belongs by these hours.
 */
const followHours = async (context: Context, shift_id: number, from?: string) => {
  const { db, member } = context
  const [shift] = await db.select().from(attendanceShifts).where(eq(attendanceShifts.id, shift_id))
  const concerned = and(
    eq(attendances.shift_id, shift_id),
    from ? gte(attendances.day, from) : undefined,
    member?.is_owner ? undefined : notInArray(attendances.employee_id, ownEmployees(context)),
  )
  const rows = await db.select().from(attendances).where(concerned)
  if (!rows.length) return
  const timeZone = await clockOf(context)
  const byDay = groupsOf(rows, row => (from ? row.day : occurrenceFor(() => shift, row.checkin_at, timeZone).day))
  for (const [day, found] of byDay) {
    const { starts_at: shift_starts_at, ends_at: shift_ends_at } = occurrenceOn(shift, day, timeZone)
    await db
      .update(attendances)
      .set({ day, shift_starts_at, shift_ends_at })
      .where(among(attendances.id, idsOf(found)))
  }
  const days = [...rows.map(({ day }) => day), ...byDay.keys()].sort()
  const changed = new Set(idsOf(rows))
  await renewMonths(context, { first: days[0], last: days.at(-1)! }, undefined, ({ id }) => changed.has(id))
}

onEventOf(attendanceShifts, async (context, { name, record: { id, created_at }, changes }) => {
  const ends = (['starts', 'ends'] as const).filter(end => changes[end])
  if (name !== 'updated' || !ends.length) return
  const today = await companyDay(context)
  // Hours that are corrected on the day they were made were mistyped, so they never held.
  if ((await companyDay(context, created_at)) === today) return followHours(context, id)
  for (const end of ends) await keepRule(context, ruleNames.hoursOf(id, end), changes[end]![0])
  await followHours(context, id, today)
})

onEventOf(departments, async (context, { name, record: { id }, changes: { weekend_days } }) => {
  if (name !== 'updated' || !weekend_days) return
  await keepRule(context, ruleNames.weekendOf(id), weekend_days[0])
  await renewToday(context)
})

onEventOf(employees, async (context, { name, record: { id }, changes: { department_id } }) => {
  if (name !== 'updated' || !department_id) return
  await keepRule(context, ruleNames.departmentOf(id), department_id[0])
  await renewToday(context, [id])
})

onEventOf(settings, async (context, { allChanges: { vacation_week_days: days } }) => {
  if (!days) return
  await keepRule(context, ruleNames.weekend, days[0])
  await renewToday(context)
})

onEventOf(delaySlices, context => renewToday(context))
