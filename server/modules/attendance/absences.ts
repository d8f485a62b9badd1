import { daysBetween, type DaySpan } from '@contract/attendance'
import { modelClass } from '@contract/models'
import { sumOf } from '@contract/values'
import { and, desc, eq, gte, isNotNull, lte, ne, notInArray, type SQL } from 'drizzle-orm'
import type { Purpose } from '../../core/access'
import { among } from '../../core/columns'
import { takeTurns, type Context } from '../../core/context'
import { outside, record, type Field, type RecordFrom } from '../../core/record'
import { Refusal, type FieldErrors } from '../../core/refusal'
import { enteredBy, resource, running } from '../../core/resource'
import { isApproving } from '../approvals'
import { declinedRecords } from '../approvals/record'
import { executes, hrPath, orderKind } from '../people'
import { workCalendar } from './calendar'
import { absences, type AbsenceRow } from './tables'
import { texts } from './texts'

const path = `${hrPath}/absences`

const orders = orderKind<AbsenceRow>(absences, {
  model: modelClass.hrAbsence,
  forAll: executes,
  terms: ['type', 'vacation_type', 'absent_starts_at', 'absent_ends_at', 'reason'],
  name: ['Absence', 'غياب'],
  notice: 'HrAbsenceNotification',
})

/** Somebody without the right to execute absences can change only those that he has entered himself. */
const changeable = (context: Context) =>
  and(orders.scope(context, 'update'), context.can(executes) ? undefined : eq(absences.creator_id, context.member!.id))

const scope = (context: Context, purpose: Purpose) =>
  purpose === 'view' ? orders.scope(context, purpose) : changeable(context)

/** Absences that neither an approver nor HR has declined. */
const standing = (context: Context) =>
  and(ne(absences.apply_status, 'declined'), notInArray(absences.id, declinedRecords(context, modelClass.hrAbsence)))

type Absent = Pick<AbsenceRow, 'employee_id' | 'absent_starts_at' | 'absent_ends_at'>

const spanOf = ({ absent_starts_at: first, absent_ends_at: last }: Absent): DaySpan => ({ first, last })

const around = (rows: Absent[]): DaySpan => ({
  first: rows.map(({ absent_starts_at }) => absent_starts_at).reduce((a, b) => (a < b ? a : b)),
  last: rows.map(({ absent_ends_at }) => absent_ends_at).reduce((a, b) => (a > b ? a : b)),
})

const employeesOf = (rows: Absent[]) => [...new Set(rows.map(({ employee_id }) => employee_id))]

const calendarFor = (context: Context, rows: Absent[], span: DaySpan) => {
  const away = employeesOf(rows)
  // For many employees it is faster to read the weekends of all than to name each one.
  return workCalendar(context, span, away.length > 100 ? undefined : away)
}

/** For each absence, the days on which the employee would have worked. */
const countDays = async (context: Context, rows: Absent[]) => {
  if (!rows.length) return []
  const calendar = await calendarFor(context, rows, around(rows))
  return rows.map(row => calendar.countWorkingDays(row.employee_id, spanOf(row)))
}

const totalDays: Field<number> = (context, rows: AbsenceRow[]) => countDays(context, rows)

/** The part of an absence that lies in a year. Leave over New Year takes days of two years. */
const withinYear = <Row extends Absent>(row: Row, year: string): Row => ({
  ...row,
  absent_starts_at: row.absent_starts_at < `${year}-01-01` ? `${year}-01-01` : row.absent_starts_at,
  absent_ends_at: row.absent_ends_at > `${year}-12-31` ? `${year}-12-31` : row.absent_ends_at,
})

const yearOf = ({ absent_starts_at }: Absent) => absent_starts_at.slice(0, 4)

/** The days that count for the year in which the absence begins. */
const daysOfFirstYear: Field<number> = (context, rows: AbsenceRow[]) =>
  countDays(
    context,
    rows.map(row => withinYear(row, yearOf(row))),
  )

/** The days of this employee's earlier leaves of the same kind, within the year in which this leave begins. */
const previousDays: Field<number | null> = async (context, rows: AbsenceRow[]) => {
  const leaves = rows.filter(({ vacation_type }) => vacation_type)
  if (!leaves.length) return rows.map(() => null)
  const { first, last } = around(leaves)
  const others = await context.db
    .select()
    .from(absences)
    .where(
      and(
        among(absences.employee_id, employeesOf(leaves)),
        isNotNull(absences.vacation_type),
        gte(absences.absent_ends_at, `${first.slice(0, 4)}-01-01`),
        lte(absences.absent_starts_at, last),
        standing(context),
      ),
    )
  const taken = new Map<string, { leave: AbsenceRow; days: number }[]>()
  for (const year of new Set(leaves.map(yearOf))) {
    const parts = others
      .filter(({ absent_ends_at }) => absent_ends_at >= `${year}-01-01`)
      .map(leave => withinYear(leave, year))
    const days = await countDays(context, parts)
    taken.set(
      year,
      parts.map((leave, index) => ({ leave, days: days[index] })),
    )
  }
  return rows.map(row => {
    if (!row.vacation_type) return null
    const before = taken
      .get(yearOf(row))!
      .filter(({ leave }) => leave.id !== row.id && leave.employee_id === row.employee_id)
      .filter(({ leave }) => leave.vacation_type === row.vacation_type && leave.absent_starts_at < row.absent_starts_at)
    return sumOf(before, 'days')
  })
}

const absenceRecord = record(absences, {
  ...orders.fields,
  is_of_others: outside(absences, changeable),
  total_days: totalDays,
  total_days_of_year: daysOfFirstYear,
  total_previous_vacation_days: previousDays,
})

export type HrAbsence = RecordFrom<typeof absenceRecord>

/** Absences that count for pay and reports: they are executed and have at least one day in the period. */
export const executedAbsences = (context: Context, { first, last }: DaySpan, employee?: SQL) =>
  context.db
    .select({
      id: absences.id,
      employee_id: absences.employee_id,
      type: absences.type,
      vacation_type: absences.vacation_type,
      absent_starts_at: absences.absent_starts_at,
      absent_ends_at: absences.absent_ends_at,
    })
    .from(absences)
    .where(
      and(
        eq(absences.apply_status, 'approved'),
        lte(absences.absent_starts_at, last),
        gte(absences.absent_ends_at, first),
        employee,
      ),
    )

/** The executed absences of a period with their days in it, and whether the employee has missed work on each. */
export const daysAway = async (context: Context, span: DaySpan, employee?: SQL) => {
  const away = await executedAbsences(context, span, employee)
  if (!away.length) return []
  const { isMissed } = await calendarFor(context, away, span)
  return away.map(({ employee_id, vacation_type, absent_starts_at: first, absent_ends_at: last }) => ({
    employee_id,
    vacation_type,
    days: daysBetween(first > span.first ? first : span.first, last < span.last ? last : span.last).map(
      day => [day, isMissed(employee_id, day)] as const,
    ),
  }))
}

const longestDays = 3 * 366

/** An employee can be absent only once on the same day. */
const meetsAnother = async (context: Context, row: AbsenceRow) => {
  await takeTurns(context, `absences of employee ${row.employee_id}`)
  const others = and(
    eq(absences.employee_id, row.employee_id),
    row.id ? ne(absences.id, row.id) : undefined,
    lte(absences.absent_starts_at, row.absent_ends_at),
    gte(absences.absent_ends_at, row.absent_starts_at),
    standing(context),
  )
  return (await context.db.$count(absences, others)) > 0
}

const faultOfPeriod = async (context: Context, row: AbsenceRow): Promise<FieldErrors | undefined> => {
  const { first, last } = spanOf(row)
  if (last < first) return { absent_ends_at: 'before_start' }
  if (Date.parse(last) - Date.parse(first) > longestDays * 24 * 60 * 60_000)
    return { absent_ends_at: texts.too_long_period }
  const [days] = await countDays(context, [row])
  if (!days) return { absent_ends_at: texts.no_working_day }
  if (row.apply_status !== 'declined' && (await meetsAnother(context, row)))
    return { absent_starts_at: texts.other_absence }
}

const right = 'hr_view_absences'

const absenceResource = resource(path, absenceRecord, {
  fields: ['type', 'vacation_type', 'absent_starts_at', 'absent_ends_at', 'reason', 'apply_status', 'apply_notes'],
  filters: ['employee_id'],
  where: {
    date_range: (range, context) => running(absences.absent_starts_at, absences.absent_ends_at, range, context),
  },
  scope,
  order: [desc(absences.absent_starts_at), desc(absences.id)],
  // Whoever has to approve an absence can read it, even without the right to the page.
  rights: { create: right, update: right, delete: right },
  async complete(context, values, before) {
    enteredBy('creator_id')(context, values, before)
    await orders.complete(context, values, before)
    if ((values.type ?? before?.type) === 'unpermissioned_absence') values.vacation_type = null
    orders.beginAnew(values, before)
  },
  async check(context, values, before) {
    const row = { ...before, ...values } as AbsenceRow
    if (row.type === 'paid_vacation' && !row.vacation_type) return { vacation_type: 'required' }
    return orders.check(values, before) ?? (await faultOfPeriod(context, row))
  },
  saved: (context, absence, _body, before) => orders.saved(context, absence, before),
})

/** If somebody declined an absence and another one now covers its days, he can no longer approve the first. */
const toDecide = {
  async row(context: Context, id: unknown) {
    const row = await absenceResource.row(context, id)
    if (isApproving(context) && (await meetsAnother(context, row))) throw new Refusal(409, texts.other_absence)
    return row
  },
}

export default [...absenceResource, orders.decision(path, toDecide, absenceRecord)]
