import { dayBeside, distanceTo, occurrenceOn } from '@contract/attendance'
import { onClock } from '@contract/time-zones'
import { and, eq, gt } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { onEventOf } from '../../core/events'
import { attendanceShifts, departments, employees } from '../people/tables'
import { settings } from '../settings/tables'
import { clockOf } from './calendar'
import { companyDay, keepRule, ruleNames, rulesSince } from './former-rules'
import { renewMonths } from './renewal'
import { attendances, delaySlices, formerRules } from './tables'

// A changed rule holds from today on, for everybody alike: also for those who have already come. Only hours are different.

const renewToday = async (context: Context, employee_ids?: number[]) => {
  const today = await companyDay(context)
  await renewMonths(context, { first: today, last: today }, employee_ids)
}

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

/**
 * New hours hold from the next time that the shift begins, and change no attendance. Until somebody has come for it, HR only
 * describes a shift.
 */
onEventOf(attendanceShifts, async (context, { name, record: { id }, changes: { starts, ends } }) => {
  if (name !== 'updated' || !(starts || ends)) return
  const { db } = context
  const [used] = await db.select({ id: attendances.id }).from(attendances).where(eq(attendances.shift_id, id)).limit(1)
  if (!used) return
  const [shift] = await db.select().from(attendanceShifts).where(eq(attendanceShifts.id, id))
  const [present, timeZone] = [now(context), await clockOf(context)]
  const { day } = onClock(present, timeZone)
  const { hoursOn } = await rulesSince(context, day)
  const former = hoursOn(
    { id, starts: Number(starts?.[0] ?? shift.starts), ends: Number(ends?.[0] ?? shift.ends) },
    day,
  )
  const isRunning = !distanceTo(occurrenceOn(former, day, timeZone), present)
  const isAhead = occurrenceOn(shift, day, timeZone).starts_at > present
  const until = isAhead && !isRunning ? day : dayBeside(day, 1)
  for (const end of ['starts', 'ends'] as const) {
    const rule = ruleNames.hoursOf(id, end)
    // What was to hold from tomorrow has been changed again.
    await db.delete(formerRules).where(and(eq(formerRules.rule, rule), gt(formerRules.until, day)))
    await db.insert(formerRules).values({ rule, until, value: former[end] }).onConflictDoNothing()
  }
})
