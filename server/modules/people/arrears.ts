import { dailyWage } from '@contract/salaries'
import { roundMoney } from '@contract/money'
import { exactSum } from '@contract/values'
import { and, between, eq, gte, ne, sql, sum } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { asNumber, asObject } from '../../core/query'
import { attendanceOf, daysOfMonth, type EmployeeMonth } from './months'
import { employeePenalties, employeeSalaries, type SalaryRow, type Settled } from './tables'

// A salary keeps what it was worked out from. What is recorded for its month later, such as a fine or a day of absence,
// is proposed with the next one.

const kinds = ['overtime_minutes', 'penalty_amount', 'unpermitted_days', 'fines', 'holiday_seconds'] as const
/** Work on holidays is only shown, so nothing of it is left to pay. */
const paidKinds = kinds.filter(kind => kind !== 'holiday_seconds')

type Figures = Settled[string]

const figures = (valueOf: (kind: (typeof kinds)[number]) => unknown) =>
  Object.fromEntries(kinds.map(kind => [kind, valueOf(kind)])) as Figures

const nameOf = (month: string) => month.slice(0, 7)

/** What is recorded today, for each of these months. */
const recordedIn = async (context: Context, months: EmployeeMonth[]) => {
  const days = months.flatMap(({ month }) => daysOfMonth(month)).sort()
  const month = sql<string>`to_char(${employeePenalties.date}, 'YYYY-MM')`
  const fines = await context.db
    .select({ employee_id: employeePenalties.employee_id, month, total: sum(employeePenalties.amount) })
    .from(employeePenalties)
    .where(
      and(
        among(
          employeePenalties.employee_id,
          months.map(({ employee_id }) => employee_id),
        ),
        between(employeePenalties.date, days[0], days.at(-1)!),
      ),
    )
    .groupBy(employeePenalties.employee_id, month)
  const fineOf = new Map(fines.map(row => [`${row.employee_id} ${row.month}`, Number(row.total)]))
  const attendance = await attendanceOf(context, months)
  return months.map(({ employee_id, month: given }, index) => {
    const recorded = { ...attendance[index], fines: fineOf.get(`${employee_id} ${nameOf(given)}`) ?? 0 }
    return figures(kind => recorded[kind])
  })
}

/**
 * What an employee's salary for a month has to settle: the figures of that month, and those of months paid within the year
 * before that their own salaries could not know.
 */
export const toSettle = async (context: Context, employee_id: number, month: string, salary_id?: number) => {
  const own = nameOf(month)
  const yearBefore = `${Number(own.slice(0, 4)) - 1}${own.slice(4)}-01`
  const others = await context.db
    .select({ month: employeeSalaries.month, settled: employeeSalaries.settled })
    .from(employeeSalaries)
    .where(
      and(
        eq(employeeSalaries.employee_id, employee_id),
        gte(employeeSalaries.month, yearBefore),
        salary_id ? ne(employeeSalaries.id, salary_id) : undefined,
      ),
    )
  const earlier = others.map(salary => nameOf(salary.month)).filter(paid => paid < own)
  const months = [own, ...earlier.sort()]
  const recorded = await recordedIn(
    context,
    months.map(name => ({ employee_id, month: `${name}-15` })),
  )
  const left = months.map((name, index) => {
    const settled = (kind: keyof Figures) => others.map(salary => -(salary.settled[name]?.[kind] ?? 0))
    return [name, figures(kind => exactSum([recorded[index][kind], ...settled(kind)]))] as const
  })
  return Object.fromEntries(
    left.filter(([name, open]) => name === own || paidKinds.some(kind => open[kind])),
  ) as Settled
}

/** What the form had shown when it was filled in: somebody may have recorded more since. */
export const settledByForm = (given: unknown, month: string): Settled | undefined => {
  const months = Object.entries(asObject(given)).filter(([name]) => /^\d{4}-\d\d$/.test(name) && name <= nameOf(month))
  const settled = Object.fromEntries(
    months.map(([name, values]) => [name, figures(kind => asNumber(asObject(values)[kind]) ?? 0)]),
  )
  return settled[nameOf(month)] && settled
}

/** In the terms of the salary form. */
export const payOf = (
  { overtime_minutes, penalty_amount, unpermitted_days, fines }: Figures,
  basic: number,
  currency: string,
) => ({
  overtime_minutes,
  delay_penalty_amount: roundMoney(penalty_amount, currency),
  penalty_total_amount: roundMoney(fines + unpermitted_days * dailyWage(basic), currency),
})

/** What a salary settles of earlier months. */
export const arrearsIn = (settled: Settled, month: string, basic: number, currency: string) =>
  Object.entries(settled)
    .filter(([name]) => name !== nameOf(month))
    .map(([name, open]) => ({ month: `${name}-15`, ...payOf(open, basic, currency) }))

/** The figures of its own month. */
export const ownFigures = ({ settled, month }: SalaryRow) => settled[nameOf(month)] ?? figures(() => 0)

/** Older salaries have settled whatever is recorded for their months today. */
export const settleStored = async (context: Context) => {
  const { db } = context
  const months = await db.selectDistinct({ month: employeeSalaries.month }).from(employeeSalaries)
  for (const { month } of months) {
    const salaries = await db
      .select({ id: employeeSalaries.id, employee_id: employeeSalaries.employee_id })
      .from(employeeSalaries)
      .where(eq(employeeSalaries.month, month))
    const recorded = await recordedIn(
      context,
      salaries.map(({ employee_id }) => ({ employee_id, month })),
    )
    const rows = JSON.stringify(
      salaries.map(({ id }, index) => ({ id, settled: { [nameOf(month)]: recorded[index] } })),
    )
    await db.execute(sql`
      update ${employeeSalaries} set settled = found.settled from jsonb_to_recordset(${rows}::jsonb) as found(id int, settled jsonb)
      where ${employeeSalaries.id} = found.id`)
  }
}
