import { dailyWage } from '@contract/salaries'
import { roundMoney, sumMoney } from '@contract/money'
import { and, eq, gte, lte, sum } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { today } from '../../core/dates'
import { asMonth, type Days } from '../../core/periods'
import { baseCurrency } from '../common/exchange-rates'
import { openInstallments } from './repayment'
import { employeePenalties, employeeSalaries, type EmployeeRow } from './tables'

// The figures of a month that an employee's salary needs.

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
  /** Executed absences that were not permitted. */
  unpermitted_days: number
  /** Work on public holidays. */
  holiday_seconds: number
}

type Attendance = (context: Context, months: EmployeeMonth[]) => Promise<MonthOfAttendance[]>

const nothing: MonthOfAttendance = { overtime_minutes: 0, penalty_amount: 0, unpermitted_days: 0, holiday_seconds: 0 }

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

export const monthlyFigures = async (context: Context, employee: EmployeeRow) => {
  const { db, query } = context
  const currency = await baseCurrency(context)
  const days = asMonth(query.month_date, context) ?? daysOfMonth(today(context))
  const [{ overtime_minutes, penalty_amount, unpermitted_days }] = await attendanceOf(context, [
    { employee_id: employee.id, month: days[0] },
  ])
  const [penalties] = await db
    .select({ total: sum(employeePenalties.amount) })
    .from(employeePenalties)
    .where(penaltiesIn(employee.id, days))
  const [salary] = await db
    .select({ id: employeeSalaries.id })
    .from(employeeSalaries)
    .where(and(eq(employeeSalaries.employee_id, employee.id), eq(employeeSalaries.month, salaryDay(days[0]))))
  const installments = (await openInstallments(context, employee.id, salary?.id)).filter(
    ({ pay_at }) => pay_at <= days[1],
  )
  const absence = unpermitted_days * dailyWage(employee.basic_salary_amount)
  return {
    overtime_minutes_total: overtime_minutes,
    delay_penalty_amount: roundMoney(penalty_amount, currency),
    penalty_total_amount: sumMoney([employee.penalty_total_amount, penalties.total ?? 0, absence], currency),
    loan_amount: sumMoney([employee.loan_amount, ...installments.map(({ amount }) => amount)], currency),
  }
}
