import type { HrEmployee, HrEmployeeSettings, ShortEmployee } from '@server/modules/people/employees'
import type { AttendanceShift } from '@server/modules/people/shifts'
import type { AnyRecord, Id } from '@/core/crud'
import { collection, storePart } from '@/core/store'

export type { AttendanceShift, HrEmployee, HrEmployeeSettings, ShortEmployee }

export const employeesPart = storePart(
  {
    employees: collection<HrEmployee>(),
    attendance_shifts: collection<AttendanceShift>(),
  },
  ({ employees }) => ({
    importEmployees: (file: Blob) => employees.importFile(file),
    /** With a `month_date`, the answer includes that month's figures for the salary. */
    getEmployeeSettings: (id: Id, params?: AnyRecord) => employees.read<HrEmployeeSettings>(`/${id}/settings`, params),
    /** Without an id, it creates the employee. His card in the list is updated. */
    storeEmployeeSettings: (id: Id | undefined, settings: AnyRecord) =>
      employees.at(id ? `/${id}/settings` : '/settings').store(settings),
  }),
)
