/*
 * Serves attendance shifts, whose start and end are stored as minutes since midnight on the
 * company's clock but sent and received as full moments. On reading, the record turns the minutes
 * into moments of the current day. On writing, the sent moments are turned back into minutes, and
 * a check reports times that are absent or unreadable.
 */
import { momentOn, onClock } from '@contract/time-zones'
import { asking } from '../../core/asking'
import type { Context } from '../../core/context'
import type { Endpoint } from '../../core/endpoint'
import { companyTimeZone, now } from '../../core/dates'
import { asDate, asObject } from '../../core/query'
import { record, withheld, type Field, type RecordFrom } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { hrPath } from './organization'
import { attendanceShifts } from './tables'

export type ShiftRow = typeof attendanceShifts.$inferSelect

/** Screens expect a time of day as a moment of today. */
const asOfToday =
  (column: 'starts' | 'ends'): Field<Date> =>
  async (context, rows: ShiftRow[]) => {
    const timeZone = await companyTimeZone()(context)
    // The day is taken on the company's clock, because near midnight UTC may already have another
    // date.
    const { day } = onClock(now(context), timeZone)
    return rows.map(row => momentOn(day, row[column], timeZone))
  }

export const shiftRecord = record(attendanceShifts, {
  start: asOfToday('starts'),
  end: asOfToday('ends'),
  starts: withheld,
  ends: withheld,
})

export type AttendanceShift = RecordFrom<typeof shiftRecord>

/** The moments that requests send, and the columns in which their time of day is stored. */
const times = [['start', 'starts'] as const, ['end', 'ends'] as const]

const readTimes = async (context: Context, values: Partial<ShiftRow>) => {
  const timeZone = await companyTimeZone()(context)
  for (const [field, column] of times) {
    // Only the time of day survives: any date at 09:30 company time is stored as 570. A time that
    // was not sent leaves its column untouched.
    const moment = asDate(context.body[field])
    if (moment) values[column] = onClock(moment, timeZone).minutes
  }
}

const faultsOfTimes = ({ body }: Context, _values: unknown, before?: ShiftRow): FieldErrors => {
  // An update may leave a time out, because the stored row has one. An empty value without a date
  // is "required", and any other unreadable one is "wrong".
  const missing = times.filter(([field]) => !asDate(body[field]) && !(before && body[field] === undefined))
  return Object.fromEntries(missing.map(([field]) => [field, body[field] ? 'wrong' : 'required']))
}

const right = 'hr_view_attendance_shifts'

const shifts = resource(`${hrPath}/attendance-shifts`, shiftRecord, {
  fields: ['name', 'type'],
  search: ['name'],
  rights: { create: right, update: right, delete: right },
  complete: readTimes,
  check: faultsOfTimes,
})

/** This list's page sends its query inside `params`. */
const unwrapped = (list: Endpoint): Endpoint => ({
  ...list,
  answer: context => list.answer(asking(context, asObject(context.query.params))),
})

export default shifts.served({ list: unwrapped })
