import { and, eq, gte, lte } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { asMonth, type Days } from '../../core/periods'
import { employeePenalties } from './tables'

// What is recorded of employees in a month.

export interface EmployeeMonth {
  employee_id: number
  /** Any day of the month, as "2026-03-15". */
  month: string
}

/** An employee's recorded attendance in a month. */
export interface MonthOfAttendance {
  overtime_minutes: number
  /** The penalties for lateness. */
  penalty_amount: number
  /** The days of executed absences that were not permitted: 1 if he would have worked, 0 if he was free anyway. */
  absent: Record<string, number>
  /** Work on public holidays. */
  holiday_seconds: number
}

type Attendance = (context: Context, months: EmployeeMonth[]) => Promise<MonthOfAttendance[]>

const nothing: MonthOfAttendance = { overtime_minutes: 0, penalty_amount: 0, absent: {}, holiday_seconds: 0 }

let recorded: Attendance = async (_context, months) => months.map(() => nothing)

/**
 * The attendance app is further up, so it registers here the function that reads its figures. Returns a function that
 * removes it again.
 */
export const tellAttendance = (tell: Attendance) => {
  const former = recorded
  recorded = tell
  return () => void (recorded = former)
}

/** Returns one result for each of the months, in their order. */
export const attendanceOf: Attendance = (context, months) =>
  months.length ? recorded(context, months) : Promise.resolve([])

export const daysOfMonth = (month: string) => asMonth(month, { timeZone: 'UTC' })!

/** A salary has the date of the 15th of its month. */
export const salaryDay = (month: string) => `${month.slice(0, 7)}-15`

export const penaltiesIn = (employee_id: number, [first, last]: Days) =>
  and(
    eq(employeePenalties.employee_id, employee_id),
    gte(employeePenalties.date, first),
    lte(employeePenalties.date, last),
  )
