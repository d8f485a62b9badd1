import type { payFields } from '@contract/employees'
import { finderOf, named, repeats, spreadsheetImport } from '../../core/import'
import { employeeResource } from './employees'
import { hrPath } from './organization'
import { departments, employees, hrBranches } from './tables'

const personal = [
  'name',
  'code',
  'job_title',
  'hire_date',
  'birthday',
  'nationality',
  'national_id',
  'passport_number',
  'phone_number',
  'home_address',
] as const
const paid = [
  'basic_salary_amount',
  'bank_name',
  'bank_account',
  'bank_iban',
] as const satisfies readonly (typeof payFields)[number][]

/** Departments and branches are found by name. As in the form, only somebody with the right can change pay. */
export default spreadsheetImport(`${hrPath}/employees/import`, {
  can: 'team_create_members',
  required: ['name'],
  optional: [...personal.slice(1), 'department', 'branch', ...paid],
  async reader({ db }) {
    const departmentNamed = finderOf(await db.select().from(departments))
    const branchNamed = finderOf(await db.select().from(hrBranches), ({ name, code }) => [name, code])
    const isTaken = repeats((await db.select({ code: employees.code }).from(employees)).map(({ code }) => code))
    return (cells, wrong) => {
      if (cells.code && isTaken(cells.code)) wrong.code = 'taken'
      return {
        ...cells,
        department_id: named(cells, 'department', departmentNamed, wrong)?.id,
        branch_id: named(cells, 'branch', branchNamed, wrong)?.id,
      }
    }
  },
  into: employeeResource,
})
