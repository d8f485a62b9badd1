import { onClock } from '@contract/time-zones'
import { and, asc, eq, gt } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { companyTimeZone, now } from '../../core/dates'
import type { ShiftRow } from '../people'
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

/** The first day of a rule that holds for all days. */
export const always = '0001-01-01'

/** Call it with the old value. The new one holds from a day on: today by default. */
export const keepRule = async (context: Context, rule: string, value: unknown, from?: string) => {
  if (await isDescribing(context)) return
  const today = await companyDay(context)
  const until = from ?? today
  // A change that was to hold from tomorrow has judged nobody yet.
  const [ahead] = await context.db
    .delete(formerRules)
    .where(and(eq(formerRules.rule, rule), gt(formerRules.until, until > today ? until : today)))
    .returning()
  if (until === always) return
  // Of several changes on one day, the last one holds for that day.
  await context.db
    .insert(formerRules)
    .values({ rule, until, value: ahead ? ahead.value : value })
    .onConflictDoNothing()
}

/** What the rules have said on the days from `first` on. */
export const rulesSince = async ({ db }: Context, first: string) => {
  const former = await db.select().from(formerRules).where(gt(formerRules.until, first)).orderBy(asc(formerRules.until))
  const ruleOn = <T>(day: string, rule: string, present: T): T => {
    const found = former.find(row => row.rule === rule && row.until > day)
    return found ? (found.value as T) : present
  }
  return {
    areUnchanged: !former.length,
    ruleOn,
    /** The hours that a shift had on a day. */
    hoursOn: ({ id, starts, ends }: ShiftRow, day: string) => ({
      starts: ruleOn(day, ruleNames.hoursOf(id, 'starts'), starts),
      ends: ruleOn(day, ruleNames.hoursOf(id, 'ends'), ends),
    }),
  }
}
