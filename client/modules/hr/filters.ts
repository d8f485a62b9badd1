import { recordFilter } from '@/components/filter/catalogue'
import { useHrStore } from './store'

export const employeeFilter = () => recordFilter('employee_id', 'hr.employee', useHrStore().fetchEmployees)

/** Whoever chooses a department means those below it too. */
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
