/*
 * Converts the `settled` figures of stored salaries, so that each month in them names its days of
 * absence and the wage they were reckoned with. All salaries are loaded, grouped by month and by
 * employee, changed in memory and written back in batches. Both groupings share the same salary
 * objects, so a change made through one is what gets written. Entries that already have `absent`
 * are left alone, so a second run does not alter them.
 */
import { daysBetween } from '@contract/attendance'
import { groupsOf } from '@contract/groups'
import { asc, eq, sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { nameOf, recordedIn, type Figures } from './arrears'
import { daysOfMonth } from './months'
import { employees, employeeSalaries } from './tables'

// Only for data from before 2026-12-30: salaries are told what they have settled.

/** A salary knew how many days of absence it had settled, but neither which nor their worth. */
type FormerFigures = Partial<Figures> & { unpermitted_days: number }

/** Chooses days for a number of them: those that are recorded, or to give back, those that are not. */
const daysFor = (days: number, recorded: Figures['absent'], held: Set<string>, month: string) => {
  // Days recorded with a cost of 0 are in neither list and are never chosen.
  const [first, last] = daysOfMonth(month)
  const costly = Object.keys(recorded).filter(day => recorded[day])
  const others = daysBetween(first, last).filter(day => !(day in recorded))
  // With 2026-03-03 recorded as 1 and nothing held, 2 days give the 3rd and then the 1st, the
  // earliest unrecorded day. A later -1 gives back the 1st, since unrecorded days go first.
  const chosen =
    days < 0
      ? [...others, ...costly].filter(day => held.has(day)).slice(0, -days)
      : [...costly, ...others].filter(day => !held.has(day)).slice(0, days)
  // Chosen days switch sides: held ones are released, the others become held for the employee's
  // next salary.
  for (const day of chosen) if (!held.delete(day)) held.add(day)
  return Object.fromEntries(chosen.map(day => [day, Math.sign(days)]))
}

/** Older salaries have settled whatever is recorded for their months today. */
export const fillOlderSalaries = async (context: Context) => {
  const { db } = context
  // The order by month matters: `daysFor` can only give back days that an earlier salary has
  // taken.
  const salaries = await db
    .select({
      id: employeeSalaries.id,
      employee_id: employeeSalaries.employee_id,
      month: employeeSalaries.month,
      settled: employeeSalaries.settled,
      paid: employeeSalaries.basic_salary_amount,
      basic: employees.basic_salary_amount,
      overtime_rate: employees.overtime_rate,
    })
    .from(employeeSalaries)
    .innerJoin(employees, eq(employees.id, employeeSalaries.employee_id))
    .orderBy(asc(employeeSalaries.month))
  const ofEmployee = groupsOf(salaries, ({ employee_id }) => employee_id)
  for (const [month, paid] of groupsOf(salaries, salary => salary.month)) {
    const name = nameOf(month)
    const recorded = await recordedIn(
      context,
      paid.map(({ employee_id }) => ({ employee_id, month })),
    )
    for (const [index, salary] of paid.entries()) {
      // A salary without a basic amount of its own takes the employee's present one; the overtime
      // rate is the present one in either case.
      const wage = { basic: salary.paid || salary.basic, overtime_rate: salary.overtime_rate }
      const free = Object.entries(recorded[index].absent).filter(([, cost]) => !cost)
      const held = new Set<string>()
      salary.settled[name] ??= { ...recorded[index], ...wage }
      // Goes through all salaries of the employee, because another month's salary may also have
      // settled something for this month.
      for (const { settled } of ofEmployee.get(salary.employee_id)!) {
        if (!settled[name] || settled[name].absent) continue
        const { unpermitted_days, ...figures } = settled[name] as Figures & FormerFigures
        const absent = daysFor(unpermitted_days, recorded[index].absent, held, month)
        settled[name] = { ...figures, absent: { ...Object.fromEntries(free), ...absent }, ...wage }
      }
    }
  }
  // 12000 salaries are written in three statements; without salaries none is sent.
  for (let start = 0; start < salaries.length; start += 5000) {
    const rows = JSON.stringify(salaries.slice(start, start + 5000).map(({ id, settled }) => ({ id, settled })))
    await db.execute(sql`
      update ${employeeSalaries} set settled = found.settled from jsonb_to_recordset(${rows}::jsonb) as found(id int, settled jsonb)
      where ${employeeSalaries.id} = found.id`)
  }
}
