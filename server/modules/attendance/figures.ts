import type { DaySpan, VacationType } from '@contract/attendance'
import { and, between, sql, sum, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import type { EmployeeMonth, MonthOfAttendance } from '../people'
import { daysOfMonth } from '../people/months'
import { countDays, executedAbsences } from './absences'
import { holidaysIn } from './calendar'
import { absences, attendancePenalties, attendances } from './tables'

export interface AttendanceFigures extends MonthOfAttendance {
  delay_minutes: number
  /** Executed paid leave, by its kind. */
  vacation_days: Partial<Record<VacationType, number>>
}

export const noFigures: AttendanceFigures = {
  overtime_minutes: 0,
  penalty_amount: 0,
  unpermitted_days: 0,
  holiday_seconds: 0,
  delay_minutes: 0,
  vacation_days: {},
}

/** What was recorded of employees in a period: for pay, payslips and reports alike. `whose` narrows the column that names the employee. */
export const attendanceFigures = async (
  context: Context,
  span: DaySpan,
  whose: (column: PgColumn) => SQL | undefined,
) => {
  const { db } = context
  const found = new Map<number, AttendanceFigures>()
  const figuresOf = (id: number) => {
    if (!found.has(id)) found.set(id, { ...noFigures, vacation_days: {} })
    return found.get(id)!
  }

  const free = (await holidaysIn(context, span)).map(
    ({ first, last }) => sql`${attendances.day} between ${first} and ${last}`,
  )
  const onHoliday = free.length ? sql.join(free, sql` or `) : sql`false`
  const worked = await db
    .select({
      id: attendances.employee_id,
      overtime_minutes: sum(attendances.checkout_delay_minutes).mapWith(Number),
      delay_minutes: sum(attendances.checkin_delay_minutes).mapWith(Number),
      holiday_seconds:
        sql<number>`coalesce(sum(floor(extract(epoch from ${attendances.checkout_at} - ${attendances.checkin_at}))) filter (where ${onHoliday}), 0)`.mapWith(
          Number,
        ),
    })
    .from(attendances)
    .where(and(between(attendances.day, span.first, span.last), whose(attendances.employee_id)))
    .groupBy(attendances.employee_id)
  for (const { id, ...figures } of worked) Object.assign(figuresOf(id), figures)

  const penalties = await db
    .select({ id: attendancePenalties.employee_id, amount: sum(attendancePenalties.penalty_amount).mapWith(Number) })
    .from(attendancePenalties)
    .where(and(between(attendancePenalties.day, span.first, span.last), whose(attendancePenalties.employee_id)))
    .groupBy(attendancePenalties.employee_id)
  for (const { id, amount } of penalties) figuresOf(id).penalty_amount = amount

  const missed = await executedAbsences(context, span, whose(absences.employee_id))
  const days = await countDays(context, missed, span)
  missed.forEach(({ employee_id, vacation_type }, index) => {
    const figures = figuresOf(employee_id)
    if (vacation_type) figures.vacation_days[vacation_type] = (figures.vacation_days[vacation_type] ?? 0) + days[index]
    else figures.unpermitted_days += days[index]
  })
  return (employee_id: number) => found.get(employee_id) ?? noFigures
}

/** For salaries: mostly many employees of one month. */
export const monthsOfAttendance = async (context: Context, asked: EmployeeMonth[]): Promise<MonthOfAttendance[]> => {
  const nameOf = ({ month }: EmployeeMonth) => month.slice(0, 7)
  const months = new Map<string, (employee_id: number) => AttendanceFigures>()
  for (const name of new Set(asked.map(nameOf))) {
    const ids = asked.filter(entry => nameOf(entry) === name).map(({ employee_id }) => employee_id)
    const [first, last] = daysOfMonth(`${name}-01`)
    months.set(name, await attendanceFigures(context, { first, last }, column => among(column, ids)))
  }
  return asked.map(entry => {
    const { overtime_minutes, penalty_amount, unpermitted_days, holiday_seconds } = months.get(nameOf(entry))!(
      entry.employee_id,
    )
    return { overtime_minutes, penalty_amount, unpermitted_days, holiday_seconds }
  })
}
