/*
 * Answers the requests with which employees check in and out, and with which somebody else's
 * attendance is ended for him. A request that writes settles whose attendance is meant, takes
 * turns under a key with the employee's id, settles the time and then writes one row. Nothing is
 * held in memory: an attendance is open while `checkout_at` is empty and `openUntil` has not been
 * reached. After the write the month is renewed, the record is read again and an event is raised,
 * in that order.
 */
import { checkoutOverdue, dayBeside, distanceTo, occurrenceFor, openUntil } from '@contract/attendance'
import { onClock } from '@contract/time-zones'
import { and, asc, desc, eq, gt, lte } from 'drizzle-orm'
import { done } from '../../core/answers'
import { takeTurns, type Context } from '../../core/context'
import { now } from '../../core/dates'
import { get, post } from '../../core/endpoint'
import { raise } from '../../core/events'
import { readInput } from '../../core/input'
import { kilometersBetween, nearEnough, readPoint, type GeoPoint } from '../../core/places'
import { asDate, asId } from '../../core/query'
import { one, only, record, withheld, type Field, type RecordFrom } from '../../core/record'
import { forbidden, invalid, notFound, Refusal } from '../../core/refusal'
import { faultOfCustomer, shortCustomer } from '../customers'
import { hrPath, isHimself, mayChangePay, shiftRecord, shortEmployee, texts as peopleTexts } from '../people'
import { attendanceShifts, employees, employeeShifts, hrBranches, type EmployeeRow } from '../people/tables'
import { settingValue } from '../settings/values'
import { findVisibleSupplier, shortSupplier } from '../suppliers'
import { shortMember } from '../team/members'
import { clockOf, isPlausibleDate } from './calendar'
import { rulesSince } from './former-rules'
import { renewMonths } from './renewal'
import { attendances, type AttendanceRow } from './tables'
import { texts } from './texts'

const path = `${hrPath}/attendances`

/** This right allows checking others in and out, and choosing the time. */
const mayChoose = 'hr_checkin_employee_attendance'

/**
 * Whole seconds between check-in and check-out, rounded down: 08:00:00.000 to 08:01:30.900 gives
 * 90. An attendance that is still open counts 0, not the time so far.
 */
const inSeconds: Field<number> = (_context, rows: AttendanceRow[]) =>
  rows.map(({ checkin_at, checkout_at }) =>
    checkout_at ? Math.floor((checkout_at.getTime() - checkin_at.getTime()) / 1000) : 0,
  )

/** The places are stored, but nobody receives them. */
const places = { checkin_place: withheld, checkout_place: withheld }

const attendanceRecord = record(attendances, {
  ...places,
  employee: one('employee_id', () => shortEmployee),
  shift: one('shift_id', () => shiftRecord),
  customer: one('customer_id', () => only(shortCustomer, ['id', 'company_name'])),
  supplier: one('supplier_id', () => only(shortSupplier, ['id', 'name'])),
  in_seconds: inSeconds,
  force_checkout_member: one('force_checkout_member_id', () => shortMember),
})

export type HrAttendance = RecordFrom<typeof attendanceRecord>

/** The employee that is meant: the caller himself if he names nobody. */
const wantedEmployee = async ({ db, member, can }: Context, given: unknown): Promise<EmployeeRow | undefined> => {
  const [own] = await db.select().from(employees).where(eq(employees.member_id, member!.id))
  if (given === undefined || given === null || given === '' || asId(given) === own?.id) return own
  if (!can(mayChoose)) throw forbidden()
  const [other] = await db
    .select()
    .from(employees)
    .where(eq(employees.id, asId(given) ?? 0))
  if (!other) throw invalid({ employee_id: 'missing_record' })
  return other
}

/** The shifts that are assigned to him, the nearest first. Each day has the hours that the shift had then. */
const offeredShifts = async (context: Context, employee_id: number, at: Date) => {
  const rows = await context.db
    .select({ shift: attendanceShifts })
    .from(employeeShifts)
    .innerJoin(attendanceShifts, eq(attendanceShifts.id, employeeShifts.shift_id))
    .where(eq(employeeShifts.employee_id, employee_id))
    .orderBy(asc(attendanceShifts.id))
  const timeZone = await clockOf(context)
  // Loading starts one day before `at` on the company's clock, so that the hours of a shift that
  // began the previous evening can be asked for as well: for a moment on 10 May, from 9 May on.
  const { hoursOn } = await rulesSince(context, dayBeside(onClock(at, timeZone).day, -1))
  // Shifts that are equally far away are ordered by how close their start is to `at`, before or
  // after it: at 08:50 a start at 09:00 (10 minutes) goes before one at 08:00 (50 minutes). If
  // that is equal too, the stable sort keeps the order by id.
  return rows
    .map(({ shift }) => ({ shift, occurrence: occurrenceFor(day => hoursOn(shift, day), at, timeZone) }))
    .map(found => ({
      ...found,
      away: distanceTo(found.occurrence, at),
      sinceStart: Math.abs(at.getTime() - found.occurrence.starts_at.getTime()),
    }))
    .sort((a, b) => a.away - b.away || a.sinceStart - b.sinceStart)
}

/** The latest attendance that had begun by then. It has ended all earlier ones. */
const latestAt = async (context: Context, employee_id: number, at: Date) => {
  const [row] = await context.db
    .select()
    .from(attendances)
    .where(and(eq(attendances.employee_id, employee_id), lte(attendances.checkin_at, at)))
    .orderBy(desc(attendances.checkin_at), desc(attendances.id))
    .limit(1)
  // `isRunning` needs a missing check-out and a moment strictly before `openUntil`. A row whose
  // check-out lies after `at` is not running either, so `checkIn` tests for that case itself.
  // Without an earlier row the result is undefined.
  return row && { row, isRunning: !row.checkout_at && at < openUntil(row) }
}

const runningAt = async (context: Context, employee_id: number, at: Date) => {
  const latest = await latestAt(context, employee_id, at)
  return latest?.isRunning ? latest.row : undefined
}

/** The chosen time if the caller may choose one; otherwise now. Nobody chooses his own. */
const wantedTime = async (context: Context, employee: EmployeeRow) => {
  const { attendance_at } = context.body
  if (attendance_at === undefined || attendance_at === null || attendance_at === '') return now(context)
  if (!context.can(mayChoose)) throw forbidden()
  if (await isHimself(context, employee.id)) throw new Refusal(403, texts.own_time)
  const chosen = asDate(attendance_at)
  if (!chosen || !isPlausibleDate(chosen)) throw invalid({ attendance_at: 'wrong' })
  return chosen
}

/**
 * An employee with a branch is measured against that branch alone: the company's coordinates from
 * the settings are not tried even if the branch yields no point.
 */
const workplaceOf = async (context: Context, { branch_id }: EmployeeRow) => {
  if (branch_id) {
    const [branch] = await context.db.select().from(hrBranches).where(eq(hrBranches.id, branch_id))
    return readPoint(branch.location)
  }
  const [lat, lng] = [
    await settingValue(context, 'human-resources', 'checkin_geo_latitude'),
    await settingValue(context, 'human-resources', 'checkin_geo_longitude'),
  ]
  return readPoint({ lat, lng })
}

/**
 * The place from which the request comes. Somebody who works at the company must be there, if the company requires it.
 */
const placeOf = async (context: Context, employee: EmployeeRow, type: 'in' | 'out'): Promise<GeoPoint | null> => {
  const { body, member } = context
  const place = readPoint({ lat: body.checkin_geo_latitude, lng: body.checkin_geo_longitude })
  if (!(await settingValue<boolean>(context, 'human-resources', 'location_strict'))) return place ?? null
  if (!place) throw invalid({ checkin_geo_latitude: texts.needs_place }, texts.needs_place)
  // `type` is the kind of shift, not the direction: `checkOut` passes the stored `shift_type` too.
  // A field shift, or a request made for somebody else, needs a point but is not compared with the
  // workplace.
  if (type === 'out' || employee.member_id !== member!.id) return place
  const workplace = await workplaceOf(context, employee)
  if (workplace && kilometersBetween(workplace, place) > nearEnough) throw new Refusal(422, texts.not_at_work)
  return place
}

/** The customer whom somebody visits in a field shift. */
const targetOf = async (context: Context, type: 'in' | 'out') => {
  if (type === 'in') return {}
  const target = await readInput(context, attendances, ['customer_id', 'supplier_id'], context.body, { partial: true })
  const { customer_id, supplier_id } = target as Partial<AttendanceRow>
  if (!customer_id && !supplier_id) throw invalid({ customer_id: texts.needs_target }, texts.needs_target)
  const faults = await faultOfCustomer(context, { customer_id })
  if (supplier_id && !(await findVisibleSupplier(context, supplier_id))) faults.supplier_id = 'missing_record'
  if (Object.keys(faults).length) throw invalid(faults)
  return { customer_id, supplier_id }
}

const find = async (context: Context, id: number) => (await attendanceRecord.find(context, id))!

/**
 * `data` has three shapes: an empty list if there is no employee, the one running attendance, or
 * the list of shifts to choose from, nearest first.
 */
const info = async (context: Context) => {
  const employee = await wantedEmployee(context, context.query.employee_id)
  if (!employee) return { data: [] }
  const at = now(context)
  const running = await runningAt(context, employee.id, at)
  if (running) return { data: await find(context, running.id) }
  const offered = await offeredShifts(context, employee.id, at)
  return {
    data: await shiftRecord.complete(
      context,
      offered.map(({ shift }) => shift),
    ),
  }
}

/**
 * Check-in and check-out both start here. Turns must be taken before either reads the latest
 * attendance, or two requests could both find nothing open. `forceCheckOut` uses the same key.
 */
const subject = async (context: Context) => {
  const employee = await wantedEmployee(context, context.body.employee_id)
  if (!employee) throw invalid({ employee_id: peopleTexts.no_employee }, peopleTexts.no_employee)
  // Pressing the button twice must create only one attendance.
  await takeTurns(context, `attendance of employee ${employee.id}`)
  return employee
}

export const checkIn = async (context: Context) => {
  const { db, body } = context
  const employee = await subject(context)
  const at = await wantedTime(context, employee)
  if (at > now(context)) throw invalid({ attendance_at: texts.lies_ahead }, texts.lies_ahead)
  const latest = await latestAt(context, employee.id, at)
  // A repeated check-in answers with the open attendance and neither inserts a row nor raises an
  // event.
  if (latest?.isRunning) return { data: await find(context, latest.row.id) }
  // A back-dated check-in must not fall inside a finished attendance: with 08:00 to 16:00
  // recorded, 12:00 is refused and 16:00 passes.
  if (latest?.row.checkout_at && latest.row.checkout_at > at) throw new Refusal(409, texts.already_recorded)

  const offered = await offeredShifts(context, employee.id, at)
  const chosen = offered.find(({ shift }) => shift.id === asId(body.shift_id))
  // A choice is required as soon as a shift is assigned to him, and an id outside his own shifts
  // counts as none. Somebody without assigned shifts is recorded without a shift.
  if (offered.length && !chosen) throw invalid({ shift_id: texts.choose_shift }, texts.choose_shift)
  const shift_type = chosen?.shift.type ?? 'in'
  // `placeOf` and `targetOf` are awaited while the values are built, so their refusals come before
  // the insert. The day is that of the shift's occurrence; the calendar day of the check-in serves
  // if there is no shift.
  const [{ id, day }] = await db
    .insert(attendances)
    .values({
      employee_id: employee.id,
      shift_id: chosen?.shift.id,
      shift_type,
      day: chosen?.occurrence.day ?? onClock(at, await clockOf(context)).day,
      shift_starts_at: chosen?.occurrence.starts_at,
      shift_ends_at: chosen?.occurrence.ends_at,
      checkin_at: at,
      checkin_place: await placeOf(context, employee, shift_type),
      ...(await targetOf(context, shift_type)),
    })
    .returning()
  // Renewal comes before the record is read, so the event and the answer carry what is stored
  // afterwards. The condition singles out the new row.
  await renewMonths(context, { first: day, last: day }, [employee.id], row => row.id === id)
  const data = await find(context, id)
  await raise(context, { name: 'checked_in', table: attendances, record: data })
  return { data }
}

/**
 * Used by the ordinary and the forced check-out, which raise the same event. The month that is
 * renewed follows the stored `day`, even if the check-out falls on a later date.
 */
const close = async (context: Context, { id, employee_id, day }: AttendanceRow, values: Partial<AttendanceRow>) => {
  await context.db.update(attendances).set(values).where(eq(attendances.id, id))
  await renewMonths(context, { first: day, last: day }, [employee_id], row => row.id === id)
  const data = await find(context, id)
  await raise(context, { name: 'checked_out', table: attendances, record: data })
  return data
}

/** The attendance that a check-out ends, and the time of its end. */
const endOf = async (context: Context, employee: EmployeeRow) => {
  const { id: employee_id } = employee
  const chosen = await wantedTime(context, employee)
  // Read after the chosen time, which can be this very moment.
  const present = now(context)
  if (chosen > present) throw invalid({ attendance_at: texts.lies_ahead }, texts.lies_ahead)
  // Looked up at the chosen time, not at the present one, so a check-out can be entered afterwards
  // for an attendance that is no longer open now. The end must lie strictly after the check-in.
  const running = await runningAt(context, employee_id, chosen)
  if (running && chosen > running.checkin_at) return { row: running, checkout_at: chosen }
  // The form still sends the time that was chosen for the check-in. At the check-out it has no meaning.
  const current = await runningAt(context, employee_id, present)
  // With a check-in at 08:00, nothing else open and the present at 16:00, a chosen 15:30 was taken
  // above, while 07:55 or 08:00 leads here and the attendance ends at 16:00.
  if (current && chosen <= current.checkin_at) return { row: current, checkout_at: present }
  throw new Refusal(409, texts.not_checked_in)
}

export const checkOut = async (context: Context) => {
  const employee = await subject(context)
  const { row, checkout_at } = await endOf(context, employee)
  const checkout_place = await placeOf(context, employee, row.shift_type)
  return done(context, texts.checked_out, await close(context, row, { checkout_at, checkout_place }))
}

/** Now, or the end of the shift if the time for checking out is over: nobody is paid for having forgotten it. */
const forcedEnd = async (context: Context, row: AttendanceRow) => {
  const present = now(context)
  const [next] = await context.db
    .select()
    .from(attendances)
    .where(and(eq(attendances.employee_id, row.employee_id), gt(attendances.checkin_at, row.checkin_at)))
    .orderBy(asc(attendances.checkin_at))
    .limit(1)
  const isForgotten = checkoutOverdue(
    row,
    present,
    await settingValue(context, 'human-resources', 'shift_checkin_limit'),
  )
  if (!next && !isForgotten && (await runningAt(context, row.employee_id, present))?.id === row.id) return present
  // If there is no planned end, or he came after it, the attendance ends where it began and has
  // length zero. A check-in at 08:00 with a planned end of 17:00 ends at 17:00, or at 16:00 if the
  // next check-in was then.
  const end = row.shift_ends_at && row.shift_ends_at > row.checkin_at ? row.shift_ends_at : row.checkin_at
  return next && next.checkin_at < end ? next.checkin_at : end
}

const forceCheckOut = async (context: Context) => {
  const { db, params, member } = context
  const named = eq(attendances.id, asId(params.id) ?? 0)
  const [found] = await db.select().from(attendances).where(named)
  if (!found) throw notFound()
  await takeTurns(context, `attendance of employee ${found.employee_id}`)
  // Read again, because the attendance may have been closed while this request waited its turn.
  // The first reading was needed for the employee's id in the key.
  const [row] = await db.select().from(attendances).where(named)
  if (row.checkout_at) throw new Refusal(409, texts.is_closed)
  if (await isHimself(context, row.employee_id)) throw new Refusal(403, texts.own_time)
  const values = { checkout_at: await forcedEnd(context, row), force_checkout_member_id: member!.id }
  return { data: await close(context, row, values) }
}

/**
 * The forced check-out names its right here; the other three routes ask for `mayChoose` inside,
 * when another employee or a time is given.
 */
export default [
  get(`${path}/info`, info),
  post(`${path}/check-in`, checkIn),
  post(`${path}/check-out`, checkOut),
  post(`${path}/{id}/force-checkout`, forceCheckOut, { can: mayChangePay }),
]
