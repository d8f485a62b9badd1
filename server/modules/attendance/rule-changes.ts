import { occurrenceOn } from '@contract/attendance'
import { and, eq, gte, lt, notInArray } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { onEventOf } from '../../core/events'
import { isHimself, ownEmployees } from '../people'
import { attendanceShifts, departments, employees } from '../people/tables'
import { settings } from '../settings/tables'
import { clockOf } from './calendar'
import { companyDay, keepRule, ruleNames } from './former-rules'
import { renewMonths } from './renewal'
import { attendances, delaySlices } from './tables'

// A changed rule holds from today on, for everybody alike: also for those who have already come.

/** For rules that hold for all days before, too. */
const firstDay = '1970-01-01'

const renewToday = async (context: Context, employee_ids?: number[], first?: string) => {
  const today = await companyDay(context)
  await renewMonths(context, { first: first ?? today, last: today }, employee_ids)
}

/** The attendances of a shift get its new hours, except for those of whoever has changed them. */
const followHours = async (context: Context, shift_id: number, from: string) => {
  const { db, member } = context
  const [shift] = await db.select().from(attendanceShifts).where(eq(attendanceShifts.id, shift_id))
  const concerned = and(
    eq(attendances.shift_id, shift_id),
    gte(attendances.day, from),
    member?.is_owner ? undefined : notInArray(attendances.employee_id, ownEmployees(context)),
  )
  const rows = await db.selectDistinct({ day: attendances.day }).from(attendances).where(concerned)
  const days = rows.map(({ day }) => day).sort()
  if (!days.length) return
  const timeZone = await clockOf(context)
  for (const day of days) {
    const { starts_at: shift_starts_at, ends_at: shift_ends_at } = occurrenceOn(shift, day, timeZone)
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
  const today = await companyDay(context)
  const worked = and(eq(attendances.shift_id, id), lt(attendances.day, today))
  const hasCounted =
    (await companyDay(context, created_at)) < today && (await context.db.$count(attendances, worked)) > 0
  for (const end of ends) await keepRule(context, ruleNames.hoursOf(id, end), changes[end]![0], hasCounted)
  await followHours(context, id, hasCounted ? today : '0001-01-01')
})

onEventOf(departments, async (context, { name, record: { id, created_at }, changes: { weekend_days } }) => {
  if (name !== 'updated' || !weekend_days) return
  const { db, member } = context
  const staff = await db.select().from(employees).where(eq(employees.department_id, id))
  const isOwn = !member?.is_owner && staff.some(({ member_id }) => member_id === member?.id)
  const hasCounted = isOwn || (await companyDay(context, created_at)) < (await companyDay(context))
  await keepRule(context, ruleNames.weekendOf(id), weekend_days[0], hasCounted)
  const employee_ids = staff.map(employee => employee.id)
  await renewToday(context, employee_ids, hasCounted ? undefined : firstDay)
})

onEventOf(employees, async (context, { name, record: { id, created_at }, changes: { department_id } }) => {
  if (name !== 'updated' || !department_id) return
  // Whoever is new, or had no department yet, has always worked in this one. But nobody decides that about himself.
  const isNew = !department_id[0] || (await companyDay(context, created_at)) === (await companyDay(context))
  const hasCounted = !isNew || (await isHimself(context, id))
  await keepRule(context, ruleNames.departmentOf(id), department_id[0], hasCounted)
  await renewToday(context, [id], hasCounted ? undefined : firstDay)
})

onEventOf(settings, async (context, { allChanges: { vacation_week_days: days } }) => {
  if (!days) return
  await keepRule(context, ruleNames.weekend, days[0])
  await renewToday(context)
})

onEventOf(delaySlices, context => renewToday(context))
