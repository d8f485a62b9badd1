import type { DaySpan, VacationType } from '@contract/attendance'
import { and, between, sql, sum, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { daysOfMonth, type EmployeeMonth, type MonthOfAttendance } from '../people'
import { countDays, executedAbsences } from './absences'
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
  const missed = await executedAbsences(context, span, whose(absences.employee_id))
  const days = await countDays(context, missed, span)
  const found = new Map<number, MissedDays>()
  missed.forEach(({ employee_id, vacation_type }, index) => {
    const { unpermitted_days, vacation_days } = found.get(employee_id) ?? { unpermitted_days: 0, vacation_days: {} }
    found.set(
      employee_id,
      vacation_type
        ? {
            unpermitted_days,
            vacation_days: { ...vacation_days, [vacation_type]: (vacation_days[vacation_type] ?? 0) + days[index] },
          }
        : { unpermitted_days: unpermitted_days + days[index], vacation_days },
    )
  })
  return (employee_id: number): MissedDays => found.get(employee_id) ?? { unpermitted_days: 0, vacation_days: {} }
}

const monthOf = async (context: Context, span: DaySpan, whose: Whose) => {
  const { db } = context
  const free = (await holidaysIn(context, span)).map(
    ({ first, last }) => sql`${attendances.day} between ${first} and ${last}`,
  )
  const onHoliday = free.length ? sql.join(free, sql` or `) : sql`false`
  const worked = await db
    .select({
      id: attendances.employee_id,
      overtime_minutes: sum(attendances.checkout_delay_minutes).mapWith(Number),
      holiday_seconds:
        sql<number>`coalesce(sum(floor(extract(epoch from ${attendances.checkout_at} - ${attendances.checkin_at}))) filter (where ${onHoliday}), 0)`.mapWith(
          Number,
        ),
    })
    .from(attendances)
    .where(and(between(attendances.day, span.first, span.last), whose(attendances.employee_id)))
    .groupBy(attendances.employee_id)
  const workedBy = new Map(worked.map(({ id, ...figures }) => [id, figures]))

  const penalties = await db
    .select({ id: attendancePenalties.employee_id, amount: sum(attendancePenalties.penalty_amount).mapWith(Number) })
    .from(attendancePenalties)
    .where(and(between(attendancePenalties.day, span.first, span.last), whose(attendancePenalties.employee_id)))
    .groupBy(attendancePenalties.employee_id)
  const penaltyOf = new Map(penalties.map(({ id, amount }) => [id, amount]))

  const missedBy = await missedDays(context, span, whose)
  return (employee_id: number): MonthOfAttendance => ({
    ...(workedBy.get(employee_id) ?? { overtime_minutes: 0, holiday_seconds: 0 }),
    penalty_amount: penaltyOf.get(employee_id) ?? 0,
    unpermitted_days: missedBy(employee_id).unpermitted_days,
  })
}

/** For salaries, which usually need many employees in the same month. */
export const monthsOfAttendance = async (context: Context, asked: EmployeeMonth[]): Promise<MonthOfAttendance[]> => {
  const nameOf = ({ month }: EmployeeMonth) => month.slice(0, 7)
  const months = new Map<string, (employee_id: number) => MonthOfAttendance>()
  for (const name of new Set(asked.map(nameOf))) {
    const ids = asked.filter(entry => nameOf(entry) === name).map(({ employee_id }) => employee_id)
    const [first, last] = daysOfMonth(`${name}-01`)
    months.set(name, await monthOf(context, { first, last }, column => among(column, ids)))
  }
  return asked.map(entry => months.get(nameOf(entry))!(entry.employee_id))
}
