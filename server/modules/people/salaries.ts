/*
 * Serves employee salaries as a resource with filters, an export sheet and hooks for saving, and
 * adds an endpoint for the tax calculation. On a save, complete normalises the values, works out
 * the net salary and holds the employee's pay; check then depends on that month format and on the
 * hold when it looks for a second salary. Once the salary is stored, saved lets it pay loan
 * installments, and remove gives them back. The amounts are shown only to callers with the viewing
 * right, both in the records and in the arrears.
 */
import { isEmployedIn, netSalary, salaryAmountFields, salaryEarnings, sumSalaryDeductions } from '@contract/salaries'
import { roundMoney } from '@contract/money'
import { and, desc, eq, inArray, ne, type SQL } from 'drizzle-orm'
import { takeTurns, type Context } from '../../core/context'
import { get } from '../../core/endpoint'
import type { SheetColumn } from '../../core/export'
import { asList, asNumber } from '../../core/query'
import { one, only, record, type Field, type Found, type RecordFrom } from '../../core/record'
import { invalid } from '../../core/refusal'
import { differ, during, equals, matches, resource } from '../../core/resource'
import { baseCurrency } from '../common/exchange-rates'
import { shortMember } from '../team/members'
import { arrearsIn, ownFigures, settledByForm, settledElsewhere, toSettle } from './arrears'
import { daysOfMonth, penaltiesIn, salaryDay } from './months'
import { hrPath, shortDepartment } from './organization'
import { aboutCaller } from './own'
import { penaltyRecord, type PenaltyOfRecord } from './penalties'
import { faultOfRepayment, giveBack, payBack } from './repayment'
import { itemsWithAmounts, readItemsValues, taxOn } from './salary-items'
import { employees, employeeSalaries, loanOrders, type EmployeeRow, type SalaryRow } from './tables'
import { texts } from './texts'
import { toldTo } from '../../core/told'

const path = `${hrPath}/employee-salaries`

/**
 * Guards the amounts, the arrears and the tax calculation, while the right below guards creating,
 * updating and deleting.
 */
const sees = 'hr_view_employee_salaries'
const changes = 'hr_update_employee_salaries'

const department = one('department_id', () => shortDepartment)

/** The employee's data on a payslip, besides his name. */
const paidSettings: Field<{
  hire_date: string | null
  holidays_hours_rate: number
  department: Awaited<ReturnType<typeof department>>[number]
}> = async (context, rows: EmployeeRow[]) => {
  // Relies on one department entry per row, in the order of the rows, because the index joins
  // them.
  const found = await department(context, rows)
  return rows.map(({ hire_date, holidays_hours_rate }, index) => ({
    hire_date,
    holidays_hours_rate,
    department: found[index],
  }))
}

const paidEmployee = only(
  record(employees, {
    title: (_context, rows: EmployeeRow[]) => rows.map(({ job_title }) => job_title),
    member: one('member_id', () => shortMember),
    department,
    employee_settings: paidSettings,
  }),
  ['id', 'name', 'title', 'member_id', 'member', 'department', 'employee_settings'],
)

/** The penalties of that month, if the query asks for them. */
const penalties: Field<PenaltyOfRecord[] | undefined> = async (context, rows: SalaryRow[]) => {
  // Each row still gets an entry, so that the results stay in step with the rows.
  if (!asList(context.query.with).includes('penalties')) return rows.map(() => undefined)
  const found: PenaltyOfRecord[][] = []
  // Each salary has its own employee and month, so each needs its own select. A list of 50
  // salaries makes 50 of them, one after the other.
  for (const { employee_id, month } of rows)
    found.push(await penaltyRecord.select(context, penaltiesIn(employee_id, daysOfMonth(month))))
  return found
}

/** What the salary has taken over from earlier months. */
const arrears: Field<ReturnType<typeof arrearsIn>> = async (context, rows: SalaryRow[]) => {
  const currency = await baseCurrency(context)
  // A caller without the right gets an empty list for each row and not an error.
  return rows.map(({ settled, month }) => (context.can(sees) ? arrearsIn(settled, month, currency) : []))
}

const salaryRecord = record(employeeSalaries, {
  // The amounts are secret columns of their table. Only these records contain them.
  ...toldTo(employeeSalaries, [...salaryAmountFields, 'final_salary', 'salary_items_values'], sees),
  employee: one('employee_id', () => paidEmployee),
  // Reads the employee field of the same records, so that field has to be filled in first.
  member_id: (_context, _rows, records) => records.map(({ employee }): number | null => employee.member_id),
  salary_items: itemsWithAmounts(sees),
  // ownFigures answers directly from the stored row, so this sum and the next one need no query of
  // their own.
  attendance_penalties_sum_penalty_amount: (_context, rows) => rows.map(row => ownFigures(row).penalty_amount),
  employee_holidays_attendances_sum_in_seconds: (_context, rows) => rows.map(row => ownFigures(row).holiday_seconds),
  arrears,
  penalties,
})

export type HrEmployeeSalary = RecordFrom<typeof salaryRecord>

/** While a salary is being saved, nobody else can change the employee's loans or create another salary for him. */
const holdPay = async (context: Context, employee_id: number) => {
  // The row locks below can only hold loans that exist. For an employee without loans, this turn
  // alone keeps two salaries from being created at once.
  await takeTurns(context, `salary of employee ${employee_id}`)
  // The result is not used; the select is there for its locks. FOR UPDATE holds them until the
  // transaction ends, so they outlast this statement only inside a transaction.
  await context.db
    .select({ id: loanOrders.id })
    .from(loanOrders)
    .where(eq(loanOrders.employee_id, employee_id))
    .for('update')
}

/** Whether a salary changes how much of the loans it pays back. */
const repaysAnew = (salary: SalaryRow, before?: SalaryRow) =>
  !before || before.employee_id !== salary.employee_id || before.loan_amount !== salary.loan_amount

/**
 * Turns a condition on employees into one on salaries through a subquery. An undefined condition
 * stays undefined, so it doesn't become a filter that matches nobody.
 */
const ofEmployees = ({ db }: Context, where?: SQL) =>
  where && inArray(employeeSalaries.employee_id, db.select({ id: employees.id }).from(employees).where(where))

/** The columns get their names from the app's own words for these keys. */
const sheet: SheetColumn<Found<typeof salaryRecord>>[] = [
  { key: 'employee' },
  { key: 'department', value: ({ employee }) => employee?.department },
  { key: 'pay_period', value: ({ month }) => month.slice(0, 7) },
  ...salaryAmountFields.map(key => ({
    key: key === 'tax_base' ? 'salary_tax_base' : key,
    amount: true,
    value: (record: SalaryRow) => record[key],
  })),
  { key: 'total_earnings', amount: true, value: record => salaryEarnings(record) },
  { key: 'salary_subs_total', amount: true, value: record => sumSalaryDeductions(record) },
  { key: 'final_salary', amount: true },
]

const salaryResource = resource(path, salaryRecord, {
  fields: ['employee_id', 'month', ...salaryAmountFields, 'notes', 'salary_items_values'],
  filters: ['employee_id'],
  where: {
    date_range: (range, context) => during(employeeSalaries.month, range, context),
    member_id: (id, context) => ofEmployees(context, equals(employees.member_id, id)),
    department_ids: (ids, context) => ofEmployees(context, equals(employees.department_id, ids)),
    job_title: (text, context) => ofEmployees(context, matches([employees.job_title], text)),
  },
  order: [desc(employeeSalaries.month), desc(employeeSalaries.id)],
  rights: { view: sees, create: changes, update: changes, delete: changes },
  earnings: aboutCaller(employeeSalaries.employee_id),
  sheet,
  rangedExport: 'GET',
  // An update may send only some fields. Wherever the whole salary matters, the sent values are
  // therefore laid over the stored ones.
  async complete(context, values, before) {
    // All salaries of one month get the same stored day, which lets check find a second one by
    // plain equality.
    if (values.month) values.month = salaryDay(values.month)
    const currency = await baseCurrency(context)
    // Rounding comes before the net salary is worked out, so that final_salary fits the amounts as
    // they are stored.
    for (const name of salaryAmountFields) if (name in values) values[name] = roundMoney(values[name]!, currency)
    values.final_salary = roundMoney(netSalary({ ...before, ...values }), currency)
    if (values.salary_items_values)
      values.salary_items_values = await readItemsValues(context, values.salary_items_values)
    const { employee_id, month } = { ...before, ...values } as SalaryRow
    // Has to happen before toSettle reads what is open and before check counts the salaries.
    // Otherwise two requests at the same time could both find the month free.
    await holdPay(context, employee_id)
    // What the form sends back comes first. Without it, a new salary settles what toSettle finds,
    // and a salary moved to another employee or month is worked out again. In any other update the
    // stored value stays.
    const settled = settledByForm(context.body.settles, month)
    if (settled) values.settled = settled
    else if (!before) values.settled = await toSettle(context, employee_id, month)
    else if (differ(values, before, 'employee_id', 'month'))
      values.settled = await settledElsewhere(context, before, employee_id, month)
  },
  async check(context, values, before) {
    const salary = { ...before, ...values } as SalaryRow
    // If employee and month stay the same, employment is not tested again, so an old salary can
    // still be corrected after the employee's dates have changed.
    if (differ(values, before, 'employee_id', 'month')) {
      const [employee] = await context.db.select().from(employees).where(eq(employees.id, salary.employee_id))
      if (!isEmployedIn(employee, salary.month)) return { month: texts.not_employed }
    }
    // An update leaves its own row out, or it would count itself as the second salary. For a new
    // salary that condition is undefined, and Drizzle ignores it.
    const same = and(
      eq(employeeSalaries.employee_id, salary.employee_id),
      eq(employeeSalaries.month, salary.month),
      before && ne(employeeSalaries.id, before.id),
    )
    if (await context.db.$count(employeeSalaries, same)) return { month: texts.one_salary_a_month }
    // Installments that this salary has already paid count as payable. Without a fixed amount,
    // raising the deduction from 1000 to 2000 passes if one more installment of 1000 is open: 2000
    // taken, 2000 left.
    if (repaysAnew(salary, before)) return faultOfRepayment(context, salary)
  },
  async saved(context, salary, _body, before) {
    // An edit of the notes, for example, leaves the paid installments untouched. Otherwise payBack
    // would reopen them and distribute the amount again.
    if (repaysAnew(salary, before)) return payBack(context, salary)
  },
  async remove(context, { id, employee_id }) {
    await holdPay(context, employee_id)
    // The installments become due again while they still carry this salary's id, by which giveBack
    // finds them.
    await giveBack(context, id)
    await context.db.delete(employeeSalaries).where(eq(employeeSalaries.id, id))
  },
})

const calculateTax = async (context: Context) => {
  const base = asNumber(context.query.tax_base)
  // The comparison with undefined lets a base of 0 through; a plain test for a falsy value would
  // refuse it.
  if (base === undefined) throw invalid({ tax_base: 'required' })
  return { data: await taxOn(context, base) }
}

export default [...salaryResource, get(`${path}/calc-tax`, calculateTax, { can: sees })]
