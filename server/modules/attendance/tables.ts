import { absenceTypes, vacationTypes } from '@contract/attendance'
import { modelClass } from '@contract/models'
import { integer, text } from 'drizzle-orm/pg-core'
import type { GeoPoint } from '../../core/places'
import { anyValue, day, flag, json, moment, money, noon, quantity, ref, table } from '../../core/columns'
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
    /** The day on which the shift begins, by the company's clock. So a night shift counts for the day before. */
    day: day().notNull(),
    /** The hours that the shift had on that day. */
    shift_starts_at: moment(),
    shift_ends_at: moment(),
    checkin_at: moment().notNull(),
    checkout_at: moment(),
    checkin_delay_minutes: minutes(),
    checkin_early_minutes: minutes(),
    checkout_early_minutes: minutes(),
    /** The minutes of overtime. */
    checkout_delay_minutes: minutes(),
    /** The customer whom an employee visits in a field shift. */
    customer_id: ref(() => customers, 'set null'),
    supplier_id: ref(() => suppliers, 'set null'),
    checkin_place: json<GeoPoint>(),
    checkout_place: json<GeoPoint>(),
    /** The member who has checked him out. */
    force_checkout_member_id: ref(() => members, 'set null'),
  },
  { indexes: [['employee_id', 'checkin_at'], ['day', 'employee_id'], ['shift_id']] },
)

export const absences = table(
  'absences',
  {
    ...orderColumns(),
    type: text({ enum: absenceTypes }).notNull(),
    /** Only for paid leave. Each kind of leave has its own allowance. */
    vacation_type: text({ enum: vacationTypes }),
    absent_starts_at: day().notNull(),
    absent_ends_at: day().notNull(),
    reason: text(),
    /** The member who has entered it. */
    creator_id: ref(() => members, 'set null'),
  },
  { model: modelClass.hrAbsence, indexes: [['employee_id', 'absent_starts_at'], ['absent_ends_at']] },
)

export const holidays = table('holidays', {
  title: text().notNull(),
  starts_at: noon().notNull(),
  ends_at: noon().notNull(),
})

/** A range of minutes of lateness, including both ends. */
export const delaySlices = table('delay_slices', {
  name: text().notNull(),
  minutes_from: integer().notNull(),
  minutes_to: integer().notNull(),
  active: flag(true),
})

/** After this number of repetitions in a month, each lateness costs this many days of pay. */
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

/** What each lateness costs. It depends on all attendances of the month, and is worked out again with them. */
export const attendancePenalties = table(
  'attendance_penalties',
  {
    employee_id: ref(() => employees).notNull(),
    attendance_id: ref(() => attendances, 'cascade').notNull(),
    slice_id: ref(() => delaySlices, 'set null'),
    /** The day of the attendance. */
    day: day().notNull(),
    repeats: integer().notNull(),
    penalty_amount: money().notNull(),
  },
  { unique: [['attendance_id']], indexes: [['day', 'employee_id'], ['employee_id', 'day'], ['slice_id']] },
)

/** What a rule has said until the day on which it was changed. */
export const formerRules = table(
  'former_attendance_rules',
  {
    rule: text().notNull(),
    /** The first day on which it no longer held. */
    until: day().notNull(),
    value: anyValue(),
  },
  { unique: [['rule', 'until']], indexes: [['until']] },
)

export type AttendanceRow = typeof attendances.$inferSelect
export type AbsenceRow = typeof absences.$inferSelect
export type HolidayRow = typeof holidays.$inferSelect
