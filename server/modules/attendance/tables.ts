import { absenceTypes, vacationTypes } from '@contract/attendance'
import { modelClass } from '@contract/models'
import { integer, text } from 'drizzle-orm/pg-core'
import type { GeoPoint } from '../../core/places'
import { day, flag, json, moment, money, noon, quantity, ref, table } from '../../core/columns'
import { customers } from '../customers/tables'
import { attendanceShifts, employees, orderColumns } from '../people/tables'
import { suppliers } from '../suppliers/tables'
import { members } from '../team/tables'

const minutes = () => integer().notNull().default(0)

export const attendances = table(
  'attendances',
  {
    employee_id: ref(() => employees).notNull(),
    shift_id: ref(() => attendanceShifts),
    shift_type: text({ enum: ['in', 'out'] })
      .notNull()
      .default('in'),
    /** On which the occurrence of the shift begins, by the company's clock: a night counts for the day before. */
    day: day().notNull(),
    /** The occurrence as it was at the check-in, whatever becomes of the shift. */
    shift_starts_at: moment(),
    shift_ends_at: moment(),
    checkin_at: moment().notNull(),
    checkout_at: moment(),
    checkin_delay_minutes: minutes(),
    checkin_early_minutes: minutes(),
    checkout_early_minutes: minutes(),
    /** The overtime. */
    checkout_delay_minutes: minutes(),
    /** Whom somebody visits who works out of the company. */
    customer_id: ref(() => customers, 'set null'),
    supplier_id: ref(() => suppliers, 'set null'),
    checkin_place: json<GeoPoint>(),
    checkout_place: json<GeoPoint>(),
    /** Who has checked him out in his place. */
    force_checkout_member_id: ref(() => members, 'set null'),
  },
  { indexes: [['employee_id', 'checkin_at'], ['day', 'employee_id'], ['shift_id']] },
)

export const absences = table(
  'absences',
  {
    ...orderColumns(),
    type: text({ enum: absenceTypes }).notNull(),
    /** Of a paid leave: each kind has an allowance of its own. */
    vacation_type: text({ enum: vacationTypes }),
    absent_starts_at: day().notNull(),
    absent_ends_at: day().notNull(),
    reason: text(),
    /** Who has recorded it. */
    creator_id: ref(() => members, 'set null'),
  },
  { model: modelClass.hrAbsence, indexes: [['employee_id', 'absent_starts_at'], ['absent_ends_at']] },
)

export const holidays = table('holidays', {
  title: text().notNull(),
  starts_at: noon().notNull(),
  ends_at: noon().notNull(),
})

/** A band of lateness in minutes, both ends included. */
export const delaySlices = table('delay_slices', {
  name: text().notNull(),
  minutes_from: integer().notNull(),
  minutes_to: integer().notNull(),
  active: flag(true),
})

/** From so many repetitions in a month on, a lateness costs so many days of pay. */
export const delaySliceEntries = table(
  'delay_slice_entries',
  {
    slice_id: ref(() => delaySlices, 'cascade').notNull(),
    position: integer().notNull(),
    repeats: integer(),
    amount: quantity(),
  },
  { indexes: [['slice_id']] },
)

/** What a lateness costs. They follow from the attendances of their month, and are worked out anew with it. */
export const attendancePenalties = table(
  'attendance_penalties',
  {
    employee_id: ref(() => employees).notNull(),
    attendance_id: ref(() => attendances, 'cascade').notNull(),
    slice_id: ref(() => delaySlices, 'set null'),
    /** That of the attendance. */
    day: day().notNull(),
    repeats: integer().notNull(),
    penalty_amount: money().notNull(),
  },
  { unique: [['attendance_id']], indexes: [['day', 'employee_id'], ['employee_id', 'day'], ['slice_id']] },
)

export type AttendanceRow = typeof attendances.$inferSelect
export type AbsenceRow = typeof absences.$inferSelect
export type HolidayRow = typeof holidays.$inferSelect
