/*
 * Gathers the figures of a salary that differ from month to month: attendance amounts, loan
 * installments, the deduction for missing days and what is carried over. It first looks for a
 * salary already stored for the month, because its id goes into both toSettle and
 * openInstallments. That way installments which this salary has paid itself are proposed again
 * when it is edited.
 */
import { daysMissing, dailyWage } from '@contract/salaries'
import { roundMoney, sumMoney } from '@contract/money'
import { sumOf } from '@contract/values'
import { and, eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { today } from '../../core/dates'
import { asMonth } from '../../core/periods'
import { baseCurrency } from '../common/exchange-rates'
import { arrearsIn, payOf, toSettle } from './arrears'
import { daysOfMonth, salaryDay } from './months'
import { openInstallments, waitingForExecution } from './repayment'
import { employeeSalaries, type EmployeeRow } from './tables'

/** What the salary form proposes for a month, besides the employee's fixed amounts. */
export const monthlyFigures = async (context: Context, employee: EmployeeRow) => {
  const { db, query } = context
  const { basic_salary_amount: basic } = employee
  const currency = await baseCurrency(context)
  // Without a usable month_date the current month is proposed.
  const [first, last] = asMonth(query.month_date, context) ?? daysOfMonth(today(context))
  // Stored months are normalised with salaryDay, so the lookup has to do the same to match.
  const [salary] = await db
    .select({ id: employeeSalaries.id })
    .from(employeeSalaries)
    .where(and(eq(employeeSalaries.employee_id, employee.id), eq(employeeSalaries.month, salaryDay(first))))
  const settles = await toSettle(context, employee.id, first, salary?.id)
  const months = Object.values(settles).map(figures => payOf(figures, currency))
  // There is no lower limit, so overdue installments count too. If 1000 from March and 1000 from
  // April are open, April's proposal adds 2000 to the fixed loan amount.
  const installments = (await openInstallments(context, employee.id, salary?.id)).filter(({ pay_at }) => pay_at <= last)
  return {
    overtime_minutes_total: sumOf(months, 'overtime_minutes'),
    /** Without recorded overtime, the amount that HR has entered stays. */
    ...(months.some(month => month.overtime_minutes) && {
      overtime_amount: sumMoney(
        months.map(month => month.overtime_amount),
        currency,
      ),
    }),
    delay_penalty_amount: roundMoney(sumOf(months, 'delay_penalty_amount'), currency),
    penalty_total_amount: sumMoney([employee.penalty_total_amount, sumOf(months, 'penalty_total_amount')], currency),
    loan_amount: sumMoney([employee.loan_amount, ...installments.map(({ amount }) => amount)], currency),
    waiting_loan_amount: await waitingForExecution(context, employee.id, last),
    hire_month_sub: roundMoney(dailyWage(basic) * daysMissing(employee, first), currency),
    arrears: arrearsIn(settles, first, currency),
    /** The form sends it back with the salary. */
    settles,
  }
}
