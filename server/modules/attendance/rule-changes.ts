import { occurrenceOn } from '@contract/attendance'
import { and, eq, gte, notInArray } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { onEventOf } from '../../core/events'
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
  // Hours that are corrected on the day they were made have been mistyped, so they hold for all that was entered.
  const isCorrected = (await companyDay(context, created_at)) === today
  if (!isCorrected) for (const end of ends) await keepRule(context, ruleNames.hoursOf(id, end), changes[end]![0])
  await followHours(context, id, isCorrected ? '0001-01-01' : today)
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
