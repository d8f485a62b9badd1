import { dayBeside, occurrenceOn } from '@contract/attendance'
import { and, eq, gte, inArray, lt, type SQL } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { onEventOf } from '../../core/events'
import { ownEmployees } from '../people'
import { attendanceShifts, departments, employees, employeeShifts } from '../people/tables'
import { settings } from '../settings/tables'
import { clockOf } from './calendar'
import { always, companyDay, keepRule, ruleNames, rulesSince } from './former-rules'
import { renewMonths } from './renewal'
import { attendances, delaySlices } from './tables'

/**
 * The first day on which a changed rule holds: today, for everybody alike, also for those who have already come. If the old
 * one has not counted on any day before, the new one holds for all days. Nobody decides about his own day, so whoever works
 * by a rule himself changes it from tomorrow on.
 */
const holdsFrom = async (context: Context, whom: SQL, hasCounted: (today: string) => boolean | Promise<boolean>) => {
  const today = await companyDay(context)
  const own = and(inArray(employees.id, ownEmployees(context)), whom)
  if (!context.member?.is_owner && (await context.db.$count(employees, own))) return dayBeside(today, 1)
  return (await hasCounted(today)) ? today : always
}

const renewToday = async (context: Context) => {
  const today = await companyDay(context)
  await renewMonths(context, { first: today, last: today })
}

/** The attendances of a shift get the hours that it now has on their days. */
const followHours = async (context: Context, shift_id: number, from: string) => {
  const { db } = context
  const [shift] = await db.select().from(attendanceShifts).where(eq(attendanceShifts.id, shift_id))
  const concerned = and(eq(attendances.shift_id, shift_id), gte(attendances.day, from))
  const rows = await db.selectDistinct({ day: attendances.day }).from(attendances).where(concerned)
  const days = rows.map(({ day }) => day).sort()
  if (!days.length) return
  const timeZone = await clockOf(context)
  const { hoursOn } = await rulesSince(context, days[0])
  for (const day of days) {
    const { starts_at: shift_starts_at, ends_at: shift_ends_at } = occurrenceOn(hoursOn(shift, day), day, timeZone)
    await db
      .update(attendances)
      .set({ shift_starts_at, shift_ends_at })
      .where(and(concerned, eq(attendances.day, day)))
  }
  const span = { first: days[0], last: days.at(-1)! }
  await renewMonths(context, span, undefined, row => row.shift_id === shift_id && row.day >= from)
}

onEventOf(attendanceShifts, async (context, { name, record: { id, created_at }, changes }) => {
  const ends = (['starts', 'ends'] as const).filter(end => changes[end])
  if (name !== 'updated' || !ends.length) return
  const { db } = context
  const workers = db
    .select({ id: employeeShifts.employee_id })
    .from(employeeShifts)
    .where(eq(employeeShifts.shift_id, id))
  const madeOn = await companyDay(context, created_at)
  const from = await holdsFrom(context, inArray(employees.id, workers), async today => {
    const worked = and(eq(attendances.shift_id, id), gte(attendances.day, madeOn), lt(attendances.day, today))
    return (await db.$count(attendances, worked)) > 0
  })
  for (const end of ends) await keepRule(context, ruleNames.hoursOf(id, end), changes[end]![0], from)
  await followHours(context, id, from)
})

onEventOf(departments, async (context, { name, record: { id, created_at }, changes: { weekend_days } }) => {
  if (name !== 'updated' || !weekend_days) return
  const madeOn = await companyDay(context, created_at)
  const from = await holdsFrom(context, eq(employees.department_id, id), today => madeOn < today)
  await keepRule(context, ruleNames.weekendOf(id), weekend_days[0], from)
  await renewToday(context)
})

onEventOf(employees, async (context, { name, record: { id, created_at }, changes: { department_id } }) => {
  if (name !== 'updated' || !department_id) return
  const madeOn = await companyDay(context, created_at)
  // Whoever had no department yet has always worked in his first one.
  const from = await holdsFrom(context, eq(employees.id, id), today => Boolean(department_id[0]) && madeOn < today)
  await keepRule(context, ruleNames.departmentOf(id), department_id[0], from)
  await renewToday(context)
})

onEventOf(settings, async (context, { allChanges: { vacation_week_days: days } }) => {
  if (!days) return
  await keepRule(context, ruleNames.weekend, days[0])
  await renewToday(context)
})

onEventOf(delaySlices, renewToday)
