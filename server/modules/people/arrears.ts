import { dailyWage, overtimePay } from '@contract/salaries'
import { roundMoney } from '@contract/money'
import { exactSum } from '@contract/values'
import { and, between, eq, gte, ne, sql, sum } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { asNumber, asObject } from '../../core/query'
import { attendanceOf, daysOfMonth, type EmployeeMonth } from './months'
import { employeePenalties, employees, employeeSalaries, type SalaryRow, type Settled } from './tables'

// A salary keeps what it was worked out from. What is recorded for its month later, such as a fine or a day of absence,
// is proposed with the next one, at what the month was worth when it was paid.

const kinds = ['overtime_minutes', 'penalty_amount', 'fines', 'holiday_seconds'] as const
/** Work on holidays is only shown, so nothing of it is left to pay. */
const paidKinds = kinds.filter(kind => kind !== 'holiday_seconds')

export type Figures = Settled[string]
type Recorded = Omit<Figures, 'basic' | 'overtime_rate'>
type Wage = Pick<Figures, 'basic' | 'overtime_rate'>

const numbers = (valueOf: (kind: (typeof kinds)[number]) => unknown) =>
  Object.fromEntries(kinds.map(kind => [kind, valueOf(kind)])) as Pick<Figures, (typeof kinds)[number]>

export const nameOf = (month: string) => month.slice(0, 7)

/** What is recorded today, for each of these months. */
export const recordedIn = async (context: Context, months: EmployeeMonth[]): Promise<Recorded[]> => {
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
  return months.map(({ employee_id, month: given }, index) => ({
    ...attendance[index],
    fines: fineOf.get(`${employee_id} ${nameOf(given)}`) ?? 0,
  }))
}

const wageOf = async ({ db }: Context, employee_id: number): Promise<Wage> => {
  const [wage] = await db
    .select({ basic: employees.basic_salary_amount, overtime_rate: employees.overtime_rate })
    .from(employees)
    .where(eq(employees.id, employee_id))
  return wage ?? { basic: 0, overtime_rate: 1 }
}

/** A day that was settled keeps what it has cost as long as he was absent on it, whatever holidays are moved since. */
const openDays = (recorded: Figures['absent'], settled: Figures['absent'][]) => {
  const days = new Set([recorded, ...settled].flatMap(Object.keys))
  return Object.fromEntries(
    [...days].sort().flatMap(day => {
      const costs = settled.flatMap(absent => absent[day] ?? [])
      const taken = exactSum(costs)
      if (!(day in recorded)) return taken ? [[day, -taken]] : []
      const isSettled = costs.length > 0 && (taken !== 0 || costs.every(cost => !cost))
      return isSettled ? [] : [[day, recorded[day]]]
    }),
  )
}

/** Only for data from before 2026-12-30: a salary does not say what it has settled until `fillOlderSalaries` has run. */
const isUnknown = ({ settled }: Pick<SalaryRow, 'settled'>) => !Object.keys(settled).length

/**
 * What an employee's salary for a month has to settle: the figures of that month, and those of months paid within the year
 * before that their own salaries could not know. Nobody can tell what is left of a month whose salary does not know what
 * it has settled, so nothing of it is proposed.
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
  const paid = others.flatMap(salary => [nameOf(salary.month), ...Object.keys(salary.settled)])
  const unknown = others.filter(isUnknown).map(salary => nameOf(salary.month))
  const earlier = [...new Set(paid)].filter(name => name < own && `${name}-01` >= yearBefore && !unknown.includes(name))
  const months = [own, ...earlier.sort()]
  const recorded = await recordedIn(
    context,
    months.map(name => ({ employee_id, month: `${name}-15` })),
  )
  const present = await wageOf(context, employee_id)
  const left = months.map((name, index): [string, Figures] => {
    const settled = others.flatMap(salary => salary.settled[name] ?? [])
    const ofMonth = others.find(salary => nameOf(salary.month) === name)?.settled[name] ?? settled.at(0)
    const { basic, overtime_rate } = (name !== own && ofMonth) || present
    return [
      name,
      {
        ...numbers(kind => exactSum([recorded[index][kind], ...settled.map(figures => -figures[kind])])),
        absent: openDays(
          recorded[index].absent,
          settled.map(({ absent }) => absent),
        ),
        basic,
        overtime_rate,
      },
    ]
  })
  return Object.fromEntries(
    left.filter(([name, open]) => name === own || paidKinds.some(kind => open[kind]) || daysLost(open)),
  ) as Settled
}

const nothing = { ...numbers(() => 0), absent: {} }

/**
 * Somebody corrects the month or the employee of a salary and leaves its amounts as they are. So it settles what it has
 * settled before, and nothing of its new month.
 */
export const settledElsewhere = async (
  context: Context,
  before: SalaryRow,
  employee_id: number,
  month: string,
): Promise<Settled> => {
  const [name, isHis] = [nameOf(month), before.employee_id === employee_id]
  if (isHis && isUnknown(before)) return before.settled
  const former = isHis ? before.settled : {}
  const { basic, overtime_rate } = former[nameOf(before.month)] ?? (await wageOf(context, employee_id))
  return { [name]: { ...nothing, basic, overtime_rate }, ...former }
}

/** What the form had shown when it was filled in: somebody may have recorded more since. */
export const settledByForm = (given: unknown, month: string): Settled | undefined => {
  const months = Object.entries(asObject(given)).filter(([name]) => /^\d{4}-\d\d$/.test(name) && name <= nameOf(month))
  const settled = Object.fromEntries(
    months.map(([name, value]): [string, Figures] => {
      const values = asObject(value)
      const days = Object.entries(asObject(values.absent)).filter(([day]) => nameOf(day) === name)
      return [
        name,
        {
          ...numbers(kind => asNumber(values[kind]) ?? 0),
          absent: Object.fromEntries(days.map(([day, cost]) => [day, Math.sign(asNumber(cost) ?? 0)])),
          basic: asNumber(values.basic) ?? 0,
          overtime_rate: asNumber(values.overtime_rate) ?? 1,
        },
      ]
    }),
  )
  return settled[nameOf(month)] && settled
}

const daysLost = ({ absent }: Pick<Figures, 'absent'>) => exactSum(Object.values(absent))

/** In the terms of the salary form. */
export const payOf = (figures: Figures, currency: string) => {
  const { overtime_minutes, penalty_amount, fines, basic, overtime_rate } = figures
  return {
    overtime_minutes,
    overtime_amount: overtimePay(overtime_minutes, basic, overtime_rate, currency),
    delay_penalty_amount: roundMoney(penalty_amount, currency),
    penalty_total_amount: roundMoney(fines + daysLost(figures) * dailyWage(basic), currency),
  }
}

/** What a salary settles of other months. */
export const arrearsIn = (settled: Settled, month: string, currency: string) =>
  Object.entries(settled)
    .filter(([name]) => name !== nameOf(month))
    .map(([name, open]) => ({ month: `${name}-15`, ...payOf(open, currency) }))

/** The figures of its own month. */
export const ownFigures = ({ settled, month }: SalaryRow): Recorded => settled[nameOf(month)] ?? nothing
