import { payFields } from '@contract/employees'
import { finderOf, repeats, spreadsheetImport } from '../../core/import'
import { readInput } from '../../core/input'
import { invalid } from '../../core/refusal'
import { insertAll, raiseCreated } from '../../core/rows'
import { checkAmounts, employeeRecord, mayChangePay, maySeePay } from './employees'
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
  async reader(context) {
    const { db, can } = context
    const departmentNamed = finderOf(await db.select().from(departments))
    const branchNamed = finderOf(await db.select().from(hrBranches), ({ name, code }) => [name, code])
    const codes = await db.select({ code: employees.code }).from(employees)
    const isTaken = repeats(codes.map(({ code }) => code))
    const fields = can(maySeePay) && can(mayChangePay) ? [...personal, ...paid] : personal
    return async cells => {
      const values = (await readInput(context, employees, fields, cells)) as typeof employees.$inferInsert
      const [department, branch] = [departmentNamed(cells.department), branchNamed(cells.branch)]
      if (cells.department && !department) throw invalid({ department: 'missing_record' })
      if (cells.branch && !branch) throw invalid({ branch: 'missing_record' })
      const wrong = checkAmounts(values)
      if (Object.keys(wrong).length) throw invalid(wrong)
      if (values.code && isTaken(values.code)) throw invalid({ code: 'taken' })
      return { ...values, department_id: department?.id, branch_id: branch?.id }
    }
  },
  store: async (context, read) => raiseCreated(context, employeeRecord, await insertAll(context, employees, read)),
})
