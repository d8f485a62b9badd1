import { attendanceMinutes, delayPenalties, minutesBetween, type DaySpan } from '@contract/attendance'
import { groupsOf } from '@contract/groups'
import { roundMoney } from '@contract/money'
import { dailyWage } from '@contract/salaries'
import { momentOn } from '@contract/time-zones'
import { and, asc, between, eq, gte, lte, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { daysOfMonth } from '../people'
import { baseCurrency } from '../common/exchange-rates'
import { attendanceOrders, employees, employeeSalaries } from '../people/tables'
import { clockOf, workCalendar } from './calendar'
import { activeSlices } from './delay-slices'
import { ruleNames } from './former-rules'
import { attendancePenalties, attendances, delaySlices, type AttendanceRow } from './tables'

const minuteFields = [
  'checkin_delay_minutes',
  'checkin_early_minutes',
  'checkout_early_minutes',
  'checkout_delay_minutes',
] as const

/** Uses one statement for any number of rows. */
const storeMinutes = async ({ db }: Context, changed: AttendanceRow[]) => {
  if (!changed.length) return
  const values = JSON.stringify(
    changed.map(row => Object.fromEntries((['id', ...minuteFields] as const).map(name => [name, row[name]]))),
  )
  const assignments = minuteFields.map(name => sql`${sql.identifier(name)} = changed.${sql.identifier(name)}`)
  const columns = minuteFields.map(name => sql`${sql.identifier(name)} int`)
  await db.execute(sql`
    update ${attendances} set ${sql.join(assignments, sql`, `)}
    from jsonb_to_recordset(${values}::jsonb) as changed(id int, ${sql.join(columns, sql`, `)})
    where ${attendances.id} = changed.id`)
}

/**
 * Until when each employee was allowed to come later: the end of an executed request that covers the start of his
 * shift.
 */
const excusesIn = async (context: Context, { first, last }: DaySpan, employee_ids?: readonly number[]) => {
  const timeZone = await clockOf(context)
  const orders = await context.db
    .select()
    .from(attendanceOrders)
    .where(
      and(
        eq(attendanceOrders.type, 'delay'),
        eq(attendanceOrders.apply_status, 'approved'),
        lte(attendanceOrders.starts_at, momentOn(last, 2880, timeZone)),
        gte(attendanceOrders.ends_at, momentOn(first, 0, timeZone)),
        employee_ids && among(attendanceOrders.employee_id, employee_ids),
      ),
    )
  return ({ employee_id, shift_starts_at }: AttendanceRow) =>
    orders
      .filter(order => order.employee_id === employee_id)
      .filter(order => order.starts_at <= shift_starts_at! && order.ends_at >= shift_starts_at!)
      .reduce((latest, { ends_at }) => (ends_at > latest ? ends_at : latest), shift_starts_at!)
}

type Penalty = typeof attendancePenalties.$inferInsert

/** Stores what these attendances cost. The penalties of others stay. */
const storePenalties = async ({ db }: Context, judged: readonly number[], due: Penalty[]) => {
  const stored = await db.select().from(attendancePenalties).where(among(attendancePenalties.attendance_id, judged))
  const byAttendance = new Map(stored.map(penalty => [penalty.attendance_id, penalty]))
  const terms = ['slice_id', 'repeats', 'penalty_amount', 'day'] as const
  // A penalty keeps its amount, so a later raise does not change it. The exception is a penalty of nothing, which was
  // worked out before there was any pay.
  const isKnown = (penalty: Penalty) => {
    const known = byAttendance.get(penalty.attendance_id)
    return (
      known &&
      (known.penalty_amount || !penalty.penalty_amount) &&
      (['slice_id', 'repeats', 'day'] as const).every(name => known[name] === penalty[name])
    )
  }
  const kept = new Set(due.filter(isKnown).map(({ attendance_id }) => attendance_id))
  const gone = stored.filter(({ attendance_id }) => !kept.has(attendance_id))
  if (gone.length)
    await db.delete(attendancePenalties).where(
      among(
        attendancePenalties.id,
        gone.map(({ id }) => id),
      ),
    )
  const added = due.filter(({ attendance_id }) => !kept.has(attendance_id))
  for (let start = 0; start < added.length; start += 1000)
    await db
      .insert(attendancePenalties)
      .values(added.slice(start, start + 1000))
      // A new holiday and a check-in may update the same month at the same time.
      .onConflictDoUpdate({
        target: [attendancePenalties.tenant_id, attendancePenalties.attendance_id],
        set: Object.fromEntries(terms.map(name => [name, sql`excluded.${sql.identifier(name)}`])),
      })
}

/** The pay by which an employee has already had his salary for the month of a day; undefined if he hasn't. */
const paidMonths = async ({ db }: Context, { first, last }: DaySpan, employee_ids: readonly number[]) => {
  const rows = await db
    .select({
      employee_id: employeeSalaries.employee_id,
      month: employeeSalaries.month,
      settled: employeeSalaries.settled,
    })
    .from(employeeSalaries)
    .where(and(between(employeeSalaries.month, first, last), among(employeeSalaries.employee_id, employee_ids)))
  const paid = new Map(
    rows.map(({ employee_id, month, settled }) => {
      const name = month.slice(0, 7)
      return [`${employee_id} ${name}`, settled[name]?.basic ?? 0]
    }),
  )
  return ({ employee_id, day }: AttendanceRow) => paid.get(`${employee_id} ${day.slice(0, 7)}`)
}

/** The slices that grade a lateness, by its day. */
const slicesByDay = async (
  context: Context,
  ruleOn: <T>(day: string, rule: string, present: T, employee_id: number) => T,
) => {
  const present = await activeSlices(context)
  return ({ day, employee_id }: AttendanceRow) => ruleOn(day, ruleNames.delays, present, employee_id)
}

/**
 * Works out again, for whole months, how far attendances differ from their shifts and what each lateness costs. An
 * attendance added before others turns these into further repetitions. Without `employee_ids`, it does so for all
 * employees. A month that was paid stays as it is, except for attendances that have changed themselves.
 */
export const renewMonths = async (
  context: Context,
  period: DaySpan,
  employee_ids?: readonly number[],
  hasChanged: (row: AttendanceRow) => boolean = () => false,
) => {
  const span = { first: daysOfMonth(period.first)[0], last: daysOfMonth(period.last)[1] }
  const { db } = context
  const rows = await db
    .select()
    .from(attendances)
    .where(
      and(
        between(attendances.day, span.first, span.last),
        employee_ids && among(attendances.employee_id, employee_ids),
      ),
    )
    .orderBy(asc(attendances.employee_id), asc(attendances.checkin_at), asc(attendances.id))
  if (!rows.length) return
  const concerned = [...new Set(rows.map(({ employee_id }) => employee_id))]
  const paidBy = await paidMonths(context, span, concerned)
  const judged = new Set(rows.filter(row => hasChanged(row) || paidBy(row) === undefined).map(({ id }) => id))
  if (!judged.size) return

  const calendar = await workCalendar(context, span, employee_ids)
  const begun = new Set<string>()
  const renewed = rows.map(row => {
    const occurrence = `${row.employee_id} ${row.shift_id} ${row.day}`
    const isFirst = !begun.has(occurrence)
    // Somebody who came and left before the shift began still has to come.
    if (!row.checkout_at || !row.shift_starts_at || row.checkout_at > row.shift_starts_at) begun.add(occurrence)
    const circumstances = {
      isFirst,
      isHoliday: calendar.isHoliday(row.day),
      isDayOff: calendar.isDayOff(row.employee_id, row.day),
    }
    return judged.has(row.id) ? { ...row, ...attendanceMinutes(row, circumstances) } : row
  })
  await storeMinutes(
    context,
    renewed.filter((row, index) => minuteFields.some(name => row[name] !== rows[index][name])),
  )

  const slicesOn = await slicesByDay(context, calendar.ruleOn)
  const late = renewed.filter(({ checkin_delay_minutes }) => checkin_delay_minutes > 0)
  const isGraded = late.some(row => slicesOn(row).length)
  const excusedUntil = isGraded ? await excusesIn(context, span, employee_ids) : undefined
  const wages = new Map(
    late.length
      ? (
          await db
            .select({ id: employees.id, basic: employees.basic_salary_amount })
            .from(employees)
            .where(among(employees.id, concerned))
        ).map(({ id, basic }) => [id, basic])
      : [],
  )
  const currency = await baseCurrency(context)
  // Some days are still judged by slices that have been deleted.
  const known = new Set(isGraded ? (await db.select({ id: delaySlices.id }).from(delaySlices)).map(({ id }) => id) : [])
  const months = groupsOf(late, ({ employee_id, day }) => `${employee_id} ${day.slice(0, 7)}`)
  const due = [...months.values()].flatMap(month => {
    if (!excusedUntil) return []
    const delays = month.map(row => ({
      minutes: minutesBetween(excusedUntil(row), row.checkin_at),
      slices: slicesOn(row),
    }))
    return delayPenalties(delays).flatMap((penalty, index): Penalty[] => {
      const row = month[index]
      const { id, employee_id, day, checkin_at } = row
      if (!penalty || !judged.has(id)) return []
      const { repeats, days } = penalty
      const slice_id = known.has(penalty.slice_id) ? penalty.slice_id : null
      const penalty_amount = roundMoney(days * dailyWage(paidBy(row) ?? wages.get(employee_id)), currency)
      return [{ employee_id, attendance_id: id, slice_id, day, repeats, penalty_amount, created_at: checkin_at }]
    })
  })
  await storePenalties(context, [...judged], due)
}
