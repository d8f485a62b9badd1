/*
 * Lists the penalties for lateness, newest day first, and offers no way to write them. The rows
 * come from renewMonths, which stores and replaces them whenever a month is worked out again.
 */
import { desc, inArray } from 'drizzle-orm'
import { asIds } from '../../core/query'
import { one, record, type RecordFrom } from '../../core/record'
import { during, resource } from '../../core/resource'
import { hrPath, shortEmployee } from '../people'
import { employees } from '../people/tables'
import { shortSlice } from './delay-slices'
import { attendancePenalties } from './tables'

/**
 * The slice_id is null where the slice that graded the day has been deleted since.
 */
const penaltyRecord = record(attendancePenalties, {
  employee: one('employee_id', () => shortEmployee),
  penalty_slice: one('slice_id', () => shortSlice),
})

export type HrAttendancePenalty = RecordFrom<typeof penaltyRecord>

/**
 * Without a usable id the member filter adds no condition; a member who is no employee gets an
 * empty list.
 */
export default resource(`${hrPath}/attendances/penalties`, penaltyRecord, {
  methods: ['list'],
  fields: [],
  where: {
    // The page's filter sends ids of members.
    employee_id: (ids, { db }) =>
      asIds(ids).length
        ? inArray(
            attendancePenalties.employee_id,
            db
              .select({ id: employees.id })
              .from(employees)
              .where(inArray(employees.member_id, asIds(ids))),
          )
        : undefined,
    // Filters by the day of the attendance.
    date_range: (range, context) => during(attendancePenalties.day, range, context),
  },
  order: [desc(attendancePenalties.day), desc(attendancePenalties.id)],
  rights: { view: 'hr_view_employees_attendance_penalties' },
})
