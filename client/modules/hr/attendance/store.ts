/*
 * Provides the attendance part of a store: collections for absences, holidays, delay slices and
 * penalties, and the actions for checking in and out. Attendances themselves have no collection
 * here. Their actions talk to /attendances directly and return the record, so callers must update
 * what they show from the answer.
 */
import type { HrAbsence } from '@server/modules/attendance/absences'
import type { HrAttendance } from '@server/modules/attendance/attendances'
import type { HrDelaySlice } from '@server/modules/attendance/delay-slices'
import type { HrHoliday } from '@server/modules/attendance/holidays'
import type { HrAttendancePenalty } from '@server/modules/attendance/penalties'
import type { AnyRecord, Id } from '@/core/crud'
import { collection, storePart } from '@/core/store'
import type { AttendanceShift } from '../employees/store'
import { decideOn } from '../orders/store'

export type { AttendanceShift, HrAbsence, HrAttendance, HrAttendancePenalty, HrDelaySlice, HrHoliday }

/**
 * The body for checking in as well as for checking out. Every field is optional for the type
 * check, so a missing employee is not noticed here.
 */
export interface HrCheckInRequest {
  employee_id?: Id
  /** The default is now. */
  attendance_at?: string
  shift_id?: Id
  customer_id?: Id
  supplier_id?: Id
  checkin_geo_latitude?: number
  checkin_geo_longitude?: number
}

export const attendancePart = storePart(
  {
    absences: collection<HrAbsence>(),
    holidays: collection<HrHoliday>(),
    delay_slices: collection<HrDelaySlice>(),
    attendances_penalties: collection<HrAttendancePenalty>({ path: '/attendances/penalties' }).named(
      'EmployeeAttendancesPenalty',
      'EmployeeAttendancesPenalties',
    ),
  },
  ({ absences }, store) => {
    // The server wraps the record in data, and this takes it out. A failed request rejects before
    // that and reaches the caller.
    const send = async <Answer>(path: string, body?: object): Promise<Answer> =>
      (await store.send<{ data: Answer }>(`/attendances/${path}`, body)).data
    return {
      approveAbsence: decideOn(absences),
      /** Returns the running attendance. Without one, the shifts that the employee can begin, the nearest first. */
      getEmployeeAttendanceInfo: (params: AnyRecord) =>
        store.read<HrAttendance | AttendanceShift[]>('/attendances/info', params),
      checkInEmployee: (body: HrCheckInRequest) => send<HrAttendance>('check-in', body),
      checkoutEmployee: (body: HrCheckInRequest) => send<HrAttendance>('check-out', body),
      // The id in the path is all that is sent. For attendance 7 the address ends in
      // /attendances/7/force-checkout.
      forceCheckoutAttendance: (id: Id) => send<HrAttendance>(`${id}/force-checkout`),
    }
  },
)
