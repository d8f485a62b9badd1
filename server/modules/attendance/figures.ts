/*
 * Adds up absences, overtime, work on holidays and penalties for each employee, for a period or
 * for single months. `missedDays` and `monthsOfAttendance` both build on `daysAway`; the second
 * joins its result in memory with grouped queries, through keys made of month and employee. Both
 * load everything first, and afterwards look up single employees without a query.
 */
import type { DaySpan, VacationType } from '@contract/attendance'
import { and, between, sql, sum, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { daysOfMonth, type EmployeeMonth, type MonthOfAttendance } from '../people'
import { daysAway } from './absences'
import { holidaysIn } from './calendar'
import { absences, attendancePenalties, attendances } from './tables'

type Whose = (column: PgColumn) => SQL | undefined

interface MissedDays {
  unpermitted_days: number
  /** Executed paid leave, for each kind of leave. */
  vacation_days: Partial<Record<VacationType, number>>
}

/** The working days of a period that each employee missed. `whose` is a condition on the column with the employee. */
export const missedDays = async (context: Context, span: DaySpan, whose: Whose) => {
  const found = new Map<number, MissedDays>()
  for (const { employee_id, vacation_type, days } of await daysAway(context, span, whose(absences.employee_id))) {
    const missed = days.filter(([, isMissed]) => isMissed).length
    const { unpermitted_days, vacation_days } = found.get(employee_id) ?? { unpermitted_days: 0, vacation_days: {} }
    // An absence with a kind of leave adds to that kind, one without adds to the unpermitted days.
    // Two absences of the same kind with 2 and 3 missed days give 5.
    found.set(
      employee_id,
      vacation_type
        ? {
            unpermitted_days,
            vacation_days: { ...vacation_days, [vacation_type]: (vacation_days[vacation_type] ?? 0) + missed },
          }
        : { unpermitted_days: unpermitted_days + missed, vacation_days },
    )
  }
  return (employee_id: number): MissedDays => found.get(employee_id) ?? { unpermitted_days: 0, vacation_days: {} }
}

/**
 * Works on a full date as well as on the year and month that the queries return: 2024-05-15 and
 * 2024-05 both give 2024-05, so employee 7 has the key `2024-05 7` on either side.
 */
const nameOf = ({ month }: Pick<EmployeeMonth, 'month'>) => month.slice(0, 7)
const keyOf = (month: EmployeeMonth) => `${nameOf(month)} ${month.employee_id}`

/** What was worked and what it cost the employees, from the first of these months to the last. */
const monthsAtWork = async (context: Context, { first, last }: DaySpan, ids: number[]) => {
  const free = (await holidaysIn(context, { first, last })).map(
    holiday => sql`${attendances.day} between ${holiday.first} and ${holiday.last}`,
  )
  // Without holidays there is nothing to join, and an empty condition would break the SQL filter.
  const onHoliday = free.length ? sql.join(free, sql` or `) : sql`false`
  const month = (day: PgColumn) => sql<string>`to_char(${day}, 'YYYY-MM')`
  // An attendance belongs wholly to the month of its `day`, even if it ends in the next. Open ones
  // have no length, and the sum of seconds passes over them.
  const worked = await context.db
    .select({
      employee_id: attendances.employee_id,
      month: month(attendances.day),
      overtime_minutes: sum(attendances.checkout_delay_minutes).mapWith(Number),
      holiday_seconds:
        sql<number>`coalesce(sum(floor(extract(epoch from ${attendances.checkout_at} - ${attendances.checkin_at}))) filter (where ${onHoliday}), 0)`.mapWith(
          Number,
        ),
    })
    .from(attendances)
    .where(and(between(attendances.day, first, last), among(attendances.employee_id, ids)))
    .groupBy(attendances.employee_id, month(attendances.day))
  const penalties = await context.db
    .select({
      employee_id: attendancePenalties.employee_id,
      month: month(attendancePenalties.day),
      amount: sum(attendancePenalties.penalty_amount).mapWith(Number),
    })
    .from(attendancePenalties)
    .where(and(between(attendancePenalties.day, first, last), among(attendancePenalties.employee_id, ids)))
    .groupBy(attendancePenalties.employee_id, month(attendancePenalties.day))
  const workedIn = new Map(worked.map(found => [keyOf(found), found]))
  const penaltyIn = new Map(penalties.map(found => [keyOf(found), found.amount]))
  return (month: EmployeeMonth) => {
    const { overtime_minutes = 0, holiday_seconds = 0 } = workedIn.get(keyOf(month)) ?? {}
    return { overtime_minutes, holiday_seconds, penalty_amount: penaltyIn.get(keyOf(month)) ?? 0 }
  }
}

/** For salaries, which need many employees in the same month, or one employee in many. */
export const monthsOfAttendance = async (context: Context, asked: EmployeeMonth[]): Promise<MonthOfAttendance[]> => {
  // Names such as 2024-05 sort by time as text, so the first and last span enclose all the months.
  // Months between them that nobody asked for are read too, but not looked up.
  const names = [...new Set(asked.map(nameOf))].sort()
  if (!names.length) return []
  const spans = names.map((name): DaySpan => {
    const [first, last] = daysOfMonth(`${name}-01`)
    return { first, last }
  })
  const ids = [...new Set(asked.map(({ employee_id }) => employee_id))]
  const atWork = await monthsAtWork(context, { first: spans[0].first, last: spans.at(-1)!.last }, ids)
  const absent = new Map<string, Record<string, number>>()
  for (const span of spans)
    for (const { employee_id, vacation_type, days } of await daysAway(
      context,
      span,
      among(absences.employee_id, ids),
    )) {
      // An absence with a kind of leave is left out of `absent`.
      if (vacation_type) continue
      const key = keyOf({ employee_id, month: span.first })
      // Several absences in a month are merged by day: 1 stands for missed work, 0 for a day away
      // without it.
      absent.set(key, {
        ...absent.get(key),
        ...Object.fromEntries(days.map(([day, isMissed]) => [day, Number(isMissed)])),
      })
    }
  // The result follows the order of `asked`, and months without any rows get zeros and an empty
  // `absent`.
  return asked.map(month => ({ ...atWork(month), absent: absent.get(keyOf(month)) ?? {} }))
}
