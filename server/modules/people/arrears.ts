import { daysBetween } from '@contract/attendance'
import { groupsOf } from '@contract/groups'
import { dailyWage, overtimePay } from '@contract/salaries'
import { roundMoney } from '@contract/money'
import { exactSum } from '@contract/values'
import { and, asc, between, eq, gte, ne, sql, sum } from 'drizzle-orm'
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

type Figures = Settled[string]
type Recorded = Omit<Figures, 'basic' | 'overtime_rate'>
type Wage = Pick<Figures, 'basic' | 'overtime_rate'>

const numbers = (valueOf: (kind: (typeof kinds)[number]) => unknown) =>
  Object.fromEntries(kinds.map(kind => [kind, valueOf(kind)])) as Pick<Figures, (typeof kinds)[number]>

const nameOf = (month: string) => month.slice(0, 7)

/** What is recorded today, for each of these months. */
const recordedIn = async (context: Context, months: EmployeeMonth[]): Promise<Recorded[]> => {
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

/** Whoever went back to a former version and paid a month there has a salary that does not know what it has settled. */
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

/** In a former version, a salary knew how many days of absence it had settled, but neither which nor their worth. */
type FormerFigures = Partial<Figures> & { unpermitted_days: number }

/** Chooses days for a number of them: those that are recorded, or to give back, those that are not. */
const daysFor = (days: number, recorded: Figures['absent'], held: Set<string>, month: string) => {
  const [first, last] = daysOfMonth(month)
  const costly = Object.keys(recorded).filter(day => recorded[day])
  const others = daysBetween(first, last).filter(day => !(day in recorded))
  const chosen =
    days < 0
      ? [...others, ...costly].filter(day => held.has(day)).slice(0, -days)
      : [...costly, ...others].filter(day => !held.has(day)).slice(0, days)
  for (const day of chosen) if (!held.delete(day)) held.add(day)
  return Object.fromEntries(chosen.map(day => [day, Math.sign(days)]))
}

/** Older salaries have settled whatever is recorded for their months today. */
export const settleStored = async (context: Context) => {
  const { db } = context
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
      const wage = { basic: salary.paid || salary.basic, overtime_rate: salary.overtime_rate }
      const free = Object.entries(recorded[index].absent).filter(([, cost]) => !cost)
      const held = new Set<string>()
      salary.settled[name] ??= { ...recorded[index], ...wage }
      for (const { settled } of ofEmployee.get(salary.employee_id)!) {
        if (!settled[name] || settled[name].absent) continue
        const { unpermitted_days, ...figures } = settled[name] as Figures & FormerFigures
        const absent = daysFor(unpermitted_days, recorded[index].absent, held, month)
        settled[name] = { ...figures, absent: { ...Object.fromEntries(free), ...absent }, ...wage }
      }
    }
  }
  for (let start = 0; start < salaries.length; start += 5000) {
    const rows = JSON.stringify(salaries.slice(start, start + 5000).map(({ id, settled }) => ({ id, settled })))
    await db.execute(sql`
      update ${employeeSalaries} set settled = found.settled from jsonb_to_recordset(${rows}::jsonb) as found(id int, settled jsonb)
      where ${employeeSalaries.id} = found.id`)
  }
}
