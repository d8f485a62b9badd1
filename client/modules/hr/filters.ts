import { appRegistry } from '@contract/apps'
import { fetchEveryMember, recordFilter } from '@/components/filter/catalogue'
import { useHrStore } from './store'

export const employeeFilter = () => recordFilter('employee_id', 'hr.employee', useHrStore().fetchEmployees)

/** Offers only employees who work in the app themselves. */
export const staffedEmployeeFilter = () =>
  recordFilter('employee_id', 'hr.employee', (params, options) =>
    useHrStore().fetchEmployees({ ...params, app_keys: [appRegistry.HR.key] }, options),
  )

/** Offers only members who have the app. */
export const staffFilter = (name: string) =>
  recordFilter(name, 'hr.employee', (params, options) =>
    fetchEveryMember({ ...params, app_keys: [appRegistry.HR.key] }, options),
  )

/** A chosen department includes those below it. */
export const departmentsFilter = () =>
  recordFilter('department_ids', 'hr.department', () => useHrStore().fetchDepartments({}, { dontStore: true }), {
    tree: true,
    remote: false,
    multiple: true,
    valueKey: 'id',
    labelKey: 'name',
  })

export const branchesFilter = () =>
  recordFilter('branch_ids', 'hr.branches', useHrStore().fetchBranches, { multiple: true })
