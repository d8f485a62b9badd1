import { dayBeside } from '@contract/attendance'
import { onClock } from '@contract/time-zones'
import { asc, gt } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { companyTimeZone, now } from '../../core/dates'
import { ownEmployees, type ShiftRow } from '../people'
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

/** Today by the company's clock, or the day of another moment. */
export const companyDay = async (context: Context, moment = now(context)) =>
  onClock(moment, await companyTimeZone()(context)).day

/** Before anything is recorded, HR only describes how the company has always worked. */
const isDescribing = async ({ db }: Context) => {
  for (const table of [attendances, absences])
    if ((await db.select({ id: table.id }).from(table).limit(1)).length) return false
  return true
}

const ofEmployee = (rule: string, employee_id: number) => `${rule} for employee ${employee_id}`

/**
 * Call it with the old value. The new one holds from today on. Nobody decides about his own day: for whoever makes the
 * change, the old one holds until tomorrow.
 */
export const keepRule = async (context: Context, rule: string, value: unknown) => {
  if (await isDescribing(context)) return
  const today = await companyDay(context)
  const own = context.member?.is_owner ? [] : await ownEmployees(context)
  const kept = [
    { rule, until: today, value },
    ...own.map(({ id }) => ({ rule: ofEmployee(rule, id), until: dayBeside(today, 1), value })),
  ]
  // Of several changes on one day, the last one holds for that day.
  await context.db.insert(formerRules).values(kept).onConflictDoNothing()
}

/** What the rules have said on the days from `first` on. */
export const rulesSince = async ({ db }: Context, first: string) => {
  const former = await db.select().from(formerRules).where(gt(formerRules.until, first)).orderBy(asc(formerRules.until))
  const ruleOn = <T>(day: string, rule: string, present: T, employee_id = 0): T => {
    const ofHisDay = ofEmployee(rule, employee_id)
    const found =
      former.find(row => row.rule === ofHisDay && row.until === dayBeside(day, 1)) ??
      former.find(row => row.rule === rule && row.until > day)
    return found ? (found.value as T) : present
  }
  return {
    areUnchanged: !former.length,
    ruleOn,
    hoursOn: ({ id, starts, ends }: Pick<ShiftRow, 'id' | 'starts' | 'ends'>, day: string) => ({
      starts: ruleOn(day, ruleNames.hoursOf(id, 'starts'), starts),
      ends: ruleOn(day, ruleNames.hoursOf(id, 'ends'), ends),
    }),
  }
}
