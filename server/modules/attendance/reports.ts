import { asMonth } from '../../core/periods'
import { daysBetween, type DaySpan } from '@contract/attendance'
import { salaryAmountFields } from '@contract/salaries'
import { exactSum } from '@contract/values'
import { and, between, eq, inArray, sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { paged, paging } from '../../core/answers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { today } from '../../core/dates'
import { asId } from '../../core/query'
import { idsOf, one, only, record, type Field } from '../../core/record'
import { figures, report, type ReportScope } from '../../core/report'
import { orThisMonth } from '../../core/report-scope'
import { during } from '../../core/resource'
import { activityTracks } from '../activities/tables'
import { hrPath, shiftRecord, shortDepartment } from '../people'
import { employees, employeeSalaries, type EmployeeRow } from '../people/tables'
import { led } from '../team/access'
import { shortMember } from '../team/members'
import { executedAbsences } from './absences'
import type { HrAttendance } from './attendances'
import { clockOf, holidaysIn, workCalendar } from './calendar'
import { missedDays } from './figures'
import { absences, attendancePenalties, attendances, delaySlices } from './tables'

const at = `${hrPath}/reports` as const
const access = { can: 'hr_view_reports' } as const
const seesAll = 'hr_view_others_reports'

/** Whoever leads employees in the structure of HR may see their attendance. */
const ofLed = ({ can, member }: Context, column: PgColumn) =>
  can(seesAll) ? sql`true` : sql`${column} in ${led(member!.id, 'hr')}`

/** Figures that show somebody's pay are only for himself. */
const ofOwn = ({ can, member }: Context, column: PgColumn) => (can(seesAll) ? sql`true` : eq(column, member!.id))

/** The employees whom the caller may see and has asked for, as a condition on the column that names them. */
const whose =
  ({ context, chosen }: ReportScope, rule: typeof ofOwn, further?: SQL) =>
  (column: PgColumn) =>
    context.can(seesAll) && !context.query.employee_id && !further
      ? undefined
      : inArray(
          column,
          context.db
            .select({ id: employees.id })
            .from(employees)
            .where(and(rule(context, employees.member_id), chosenEmployee({ chosen }), further)),
        )

const chosenEmployee = ({ chosen }: Pick<ReportScope, 'chosen'>) => chosen(employees.id, 'employee_id')

/** Monthly reports also receive a date range, but only as a text for people. It adds nothing to the month. */
const ofMonth = (scope: ReportScope) => {
  const { query } = scope.context
  const [first, last] = asMonth(query.month, scope.context) ?? asMonth(today(scope.context), scope.context)!
  return {
    scope: scope.asking({ date: undefined, month: undefined, date_range: [first, last] }),
    span: { first, last },
  }
}

const spanOf = ({ days: { first, last } }: ReportScope) => ({
  first: first ?? '0001-01-01',
  last: last ?? '9999-12-31',
})

type Page = ReturnType<ReportScope['page']> extends Promise<infer P> ? P : never

const employeesFor = ({ context, ...scope }: ReportScope, rule: typeof ofOwn) =>
  sql<{ id: number; name: string }>`
    select ${employees.id} as id, ${employees.name} as name from ${employees}
    where ${rule(context, employees.member_id)} and ${chosenEmployee(scope)}`

const byName = { sort: ['name', 'id'], ascending: true, ungrouped: true } as const

const pageOfEmployees = (scope: ReportScope, rule: typeof ofOwn) => scope.page(employeesFor(scope, rule), byName)

const beside = ({ data: _, ...pagination }: Omit<Page, 'data'> & { data: unknown }) => pagination

export const activityReport = figures(
  `${at}/activity-tracks`,
  async scope => {
    const { context } = scope
    const tracks = await scope.page(
      sql<{ member_id: number; record_at: string; status: 'confirmed' | 'missed'; id: number }>`
        select member_id, created_at as record_at, status, id from ${activityTracks}
        where ${ofLed(context, activityTracks.member_id)} and ${scope.during(activityTracks.created_at)}
          and ${scope.chosen(activityTracks.member_id)} and ${scope.chosen(activityTracks.status)}`,
      { sort: ['record_at', 'id'], ungrouped: true, filled: true },
    )
    const found = await shortMember.select(
      context,
      among(
        shortMember.table.id,
        tracks.data.map(({ member_id }) => member_id),
      ),
    )
    return { members: Object.fromEntries(found.map(member => [String(member.id), member])), tracks }
  },
  access,
)

export const penaltiesReport = figures(
  `${at}/attendance-penalties`,
  async given => {
    const scope = orThisMonth(given)
    const { context } = scope
    const { db } = context
    const page = await pageOfEmployees(scope, ofLed)
    const penalties = await db
      .select({ employee_id: attendancePenalties.employee_id, slice_id: attendancePenalties.slice_id })
      .from(attendancePenalties)
      .where(and(among(attendancePenalties.employee_id, idsOf(page.data)), scope.during(attendancePenalties.day)))
    const slices = await db
      .select({ id: delaySlices.id, name: delaySlices.name })
      .from(delaySlices)
      .orderBy(delaySlices.minutes_from, delaySlices.id)
    return { employees: page.data, slices, penalties, employeeMembers: { pagination: beside(page) } }
  },
  access,
)

/** What an hour of overtime is worth. Only for those who may see the employee's pay. */
const overtimeTerms: Field<{ basic_salary_amount: number; overtime_rate: number }> = (_context, rows: EmployeeRow[]) =>
  rows.map(({ basic_salary_amount, overtime_rate }) => ({ basic_salary_amount, overtime_rate }))

const overtimeEmployee = only(record(employees, { hr_employee_settings_instance: overtimeTerms }), [
  'id',
  'name',
  'hr_employee_settings_instance',
])

export const overtimeReport = report(
  `${at}/employee-overtime`,
  given => {
    const { scope, span } = ofMonth(given)
    return sql<{
      id: number
      day: string
      employee_id: number
      shift_id: number | null
      checkout_delay_minutes: number
    }>`
      select id, day, employee_id, shift_id, checkout_delay_minutes from ${attendances}
      where ${between(attendances.day, span.first, span.last)} and checkout_delay_minutes > 0
        and ${whose(scope, ofOwn)(attendances.employee_id) ?? sql`true`}`
  },
  {
    ...access,
    sort: ['day', 'id'],
    ungrouped: true,
    filled: true,
    fields: {
      employee: one('employee_id', () => overtimeEmployee),
      shift: one('shift_id', () => shiftRecord),
    },
  },
)

const weekendDepartment: Field<{ department: { weekend_days: string[] } | null }> = async (context, rows) =>
  (await one('department_id', () => shortDepartment)(context, rows)).map(department => ({ department }))

const attendingEmployee = only(record(employees, { hr_employee_settings_instance: weekendDepartment }), [
  'id',
  'name',
  'hr_employee_settings_instance',
])

type Shown = Pick<
  HrAttendance,
  | 'id'
  | 'employee_id'
  | 'shift_id'
  | 'checkin_at'
  | 'checkout_at'
  | 'shift_starts_at'
  | 'shift_ends_at'
  | 'checkin_delay_minutes'
  | 'checkin_early_minutes'
  | 'checkout_early_minutes'
  | 'checkout_delay_minutes'
  | 'in_seconds'
>

/**
 * Who came to work on these days, by the company's clock. There are hundreds of rows, so they have only the fields that
 * the grid and its dialog show.
 */
const attended = async (scope: ReportScope, { first, last }: DaySpan, employee_ids: unknown[]) => {
  const there = { ...scope.context, timeZone: await clockOf(scope.context) }
  const found = await scope.rows(
    sql<Shown>`
      select id, employee_id, shift_id, checkin_at, checkout_at, shift_starts_at, shift_ends_at,
        checkin_delay_minutes, checkin_early_minutes, checkout_early_minutes, checkout_delay_minutes,
        coalesce(floor(extract(epoch from checkout_at - checkin_at)), 0)::int as in_seconds
      from ${attendances}
      where ${among(attendances.employee_id, employee_ids)} and ${during(attendances.checkin_at, [first, last], there)}
      order by checkin_at, id`,
  )
  const shifts = await one('shift_id', () => shiftRecord)(scope.context, found)
  return found.map((row, index) => ({ ...row, shift: shifts[index] }))
}

export const attendanceReport = figures(
  `${at}/employee-attendances`,
  async given => {
    const { scope, span } = ofMonth(given)
    const { context } = scope
    const page = await pageOfEmployees(scope, ofLed)
    const ids = idsOf(page.data)
    const found = await attendingEmployee.select(context, among(employees.id, ids))
    const byId = new Map(found.map(employee => [employee.id, employee]))
    const missed = await executedAbsences(context, span, among(absences.employee_id, ids))
    const { isDayOff } = await workCalendar(context, span, ids as number[])
    const days = daysBetween(span.first, span.last)
    return {
      employees: {
        ...page,
        data: page.data.map(({ id }) => ({ ...byId.get(id)!, days_off: days.filter(day => isDayOff(id, day)) })),
      },
      // A night shift belongs to the day before, but the grid shows when somebody came.
      attendances: await attended(scope, span, ids),
      holidays: (await holidaysIn(context, span)).map(({ id, title, starts_at, ends_at }) => ({
        id,
        title,
        starts_at,
        ends_at,
      })),
      absences: missed,
    }
  },
  access,
)

/** What employees earned and what penalties they paid, for the months that lie in the period. */
const paidIn = async (scope: ReportScope, who: ReturnType<typeof whose>) =>
  scope.keyed(
    sql<{ employee_id: number; earned: number; penalties: number }>`
      select employee_id, sum(final_salary) as earned, sum(penalty_total_amount + delay_penalty_amount) as penalties
      from ${employeeSalaries}
      where ${scope.during(employeeSalaries.month)} and ${who(employeeSalaries.employee_id) ?? sql`true`} group by 1`,
    'employee_id',
  )

const performanceOf = async (scope: ReportScope, who: ReturnType<typeof whose>) => {
  const paid = await paidIn(scope, who)
  const delays = await scope.map<number>(
    sql`
      select employee_id as key, sum(checkin_delay_minutes) as value from ${attendances}
      where ${scope.during(attendances.day)} and ${who(attendances.employee_id) ?? sql`true`} group by 1`,
  )
  const missed = await missedDays(scope.context, spanOf(scope), who)
  return (id: number) => {
    const { unpermitted_days, vacation_days } = missed(id)
    const recordedVacations: Record<string, { total: number }> = {}
    let totalRecordedVacations = 0
    for (const [kind, total] of Object.entries(vacation_days)) {
      recordedVacations[`paid_vacation_${kind}`] = { total }
      totalRecordedVacations += total
    }
    return {
      totalFinalSalary: paid[id]?.earned ?? 0,
      recordedVacations,
      salaryPenalties: paid[id]?.penalties ?? 0,
      totalAbsenceDays: unpermitted_days,
      totalRecordedVacations,
      totalAttendanceDelayMinutes: delays[id] ?? 0,
    }
  }
}

const reported = only(
  record(employees, {
    title: (_context, rows: EmployeeRow[]) => rows.map(row => row.job_title),
    member: one('member_id', () => shortMember),
  }),
  ['id', 'name', 'title', 'member'],
)

export const performanceReport = figures(
  `${at}/employee-performance`,
  async given => {
    const scope = orThisMonth(given)
    const { context } = scope
    // Somebody who cannot choose an employee means himself.
    const wanted = asId(context.query.employee_id)
    const [employee] = await reported.select(
      context,
      wanted
        ? and(eq(employees.id, wanted), ofOwn(context, employees.member_id))
        : eq(employees.member_id, context.member!.id),
    )
    if (!employee) return { employee: null }
    return { employee, ...(await performanceOf(scope, column => eq(column, employee.id)))(employee.id) }
  },
  access,
)

export const performancesReport = figures(
  `${at}/employees-performance`,
  async given => {
    const scope = orThisMonth(given)
    const { context } = scope
    // The maps contain all employees, because the last line adds them up.
    const everybody = await scope.sorted(employeesFor(scope, ofOwn), byName)
    const part = paging(context)
    const shown = everybody.slice(part.offset, part.offset + part.per_page)
    const { data, ...pagination } = paged(shown, everybody.length, part)
    const figuresOf = await performanceOf(scope, whose(scope, ofOwn))
    const found = everybody.map(({ id }) => figuresOf(id))
    const map = <V>(read: (given: (typeof found)[number]) => V) => {
      const byEmployee: Record<string, V> = {}
      for (const [index, { id }] of everybody.entries()) byEmployee[id] = read(found[index])
      return byEmployee
    }
    return {
      employeeMembers: { data, pagination },
      totalFinalSalary: map(entry => entry.totalFinalSalary),
      recordedVacations: map(entry => entry.recordedVacations),
      salaryPenalties: map(entry => entry.salaryPenalties),
      totalAbsenceDays: map(entry => ({ total: entry.totalAbsenceDays })),
      totalAttendanceDelayMinutes: map(entry => entry.totalAttendanceDelayMinutes),
      totalRecordedVacations: map(entry => ({ total: entry.totalRecordedVacations })),
    }
  },
  access,
)

type Totals<Names extends string> = { [K in `total_${Names}`]: number }

const salaryFields = [...salaryAmountFields, 'final_salary'] as const
type SalaryTotals = Totals<(typeof salaryFields)[number]>

const totalsOfSalaries = sql.join(
  salaryFields.map(name => sql`coalesce(sum(${employeeSalaries[name]}), 0) as ${sql.identifier(`total_${name}`)}`),
  sql`, `,
)

export const overviewReport = figures(
  `${at}/overview`,
  async scope => {
    const { total_final_salary, total_penalty_total_amount, ...totals } = await scope.row(
      sql<SalaryTotals>`
        select ${totalsOfSalaries} from ${employeeSalaries}
        where ${scope.during(employeeSalaries.month)}
          and ${whose(scope, ofOwn)(employeeSalaries.employee_id) ?? sql`true`}`,
    )
    return {
      totalSalaries: { ...totals, total_final_salaries: total_final_salary },
      salaryPenalties: total_penalty_total_amount,
    }
  },
  access,
)

export const salaryStatistics = report(
  `${at}/salary-monthly-stats`,
  scope => {
    const { department_ids, job_title } = scope.context.query
    const further =
      department_ids || job_title
        ? and(
            scope.chosen(employees.department_id, 'department_ids'),
            scope.containing([employees.job_title], 'job_title'),
          )
        : undefined
    return sql<{ record_month: string } & SalaryTotals>`
      select month as record_month, ${totalsOfSalaries} from ${employeeSalaries}
      where ${scope.during(employeeSalaries.month)}
        and ${whose(scope, ofOwn, further)(employeeSalaries.employee_id) ?? sql`true`}
      group by month`
  },
  {
    ...access,
    sort: ['record_month'],
    few: true,
    rows: 'records',
    extra: (_scope, rows) => ({
      totals: Object.fromEntries(
        salaryFields.map(name => [`total_${name}`, exactSum(rows.map(row => row[`total_${name}`]))]),
      ) as SalaryTotals,
    }),
  },
)

export default [
  activityReport,
  penaltiesReport,
  overtimeReport,
  attendanceReport,
  performanceReport,
  performancesReport,
  overviewReport,
  salaryStatistics,
]
