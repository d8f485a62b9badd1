import { onClock } from '@contract/time-zones'
import { asc, gt } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { companyTimeZone, now } from '../../core/dates'
import { onRecordEvent } from '../../core/events'
import { attendanceShifts, departments, employees } from '../people/tables'
import { settings } from '../settings/tables'
import { absences, attendances, formerRules } from './tables'

// Each day is judged by the rules of that day, also when it is worked out again later. So whoever changes a rule keeps
// what it has said until then.

/** The names of the rules. Somebody who moves to another department gets its weekend from that day on. */
export const ruleNames = {
  delays: 'delay slices',
  weekend: 'weekend',
  weekendOf: (department_id: number) => `weekend of department ${department_id}`,
  departmentOf: (employee_id: number) => `department of employee ${employee_id}`,
  hoursOf: (shift_id: number, end: 'starts' | 'ends') => `${end} of shift ${shift_id}`,
}

/** Before anything is recorded, HR only describes how the company has always worked. */
const isDescribing = async ({ db }: Context) => {
  for (const table of [attendances, absences])
    if ((await db.select({ id: table.id }).from(table).limit(1)).length) return false
  return true
}

/** Call it with the old value. A change holds from its day on; of several on one day, the last one holds for that day. */
export const keepRule = async (context: Context, rule: string, value: unknown) => {
  if (await isDescribing(context)) return
  const { day: until } = onClock(now(context), await companyTimeZone()(context))
  await context.db.insert(formerRules).values({ rule, until, value }).onConflictDoNothing()
}

/** What the rules have said on the days from `first` on. */
export const rulesSince = async ({ db }: Context, first: string) => {
  const former = await db.select().from(formerRules).where(gt(formerRules.until, first)).orderBy(asc(formerRules.until))
  return {
    areUnchanged: !former.length,
    ruleOn<T>(day: string, rule: string, present: T): T {
      const found = former.find(row => row.rule === rule && row.until > day)
      return found ? (found.value as T) : present
    },
  }
}

onRecordEvent(async (context, { name, table, record, changes }) => {
  if (name !== 'updated') return
  const { weekend_days, department_id, vacation_week_days, starts, ends } = changes
  if (table === settings && vacation_week_days) await keepRule(context, ruleNames.weekend, vacation_week_days[0])
  if (table === departments && weekend_days) await keepRule(context, ruleNames.weekendOf(record.id), weekend_days[0])
  if (table === employees && department_id) await keepRule(context, ruleNames.departmentOf(record.id), department_id[0])
  if (table === attendanceShifts && starts) await keepRule(context, ruleNames.hoursOf(record.id, 'starts'), starts[0])
  if (table === attendanceShifts && ends) await keepRule(context, ruleNames.hoursOf(record.id, 'ends'), ends[0])
})
