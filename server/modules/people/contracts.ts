/*
 * Serves employment contracts, the custom fields that a contract can have and the templates for
 * printing them, all below one path. A contract is sent with a chosen part of its employee and
 * with the id and name of its template. The values of custom fields lie in the contract's `custom`
 * column; `contractFields` describes them both for completing a contract and for filtering by
 * them.
 */
import { one, only, record, type Field, type RecordFrom, type Sent } from '../../core/record'
import { during, resource } from '../../core/resource'
import { byOwnValues, completeContractFields, ownFieldEndpoints } from '../common/own-fields'
import { attachedFiles } from '../files/record'
import { shortMember } from '../team/members'
import { templateEndpoints } from '../printing/templates'
import { hrPath, shortDepartment } from './organization'
import { aboutCaller } from './own'
import { contractFields, contracts, contractTemplates, employees, type EmployeeRow } from './tables'

const path = `${hrPath}/contracts`

const templateRecord = record(contractTemplates, { files: attachedFiles(contractTemplates) })

/**
 * Gives one entry for each row, in the same order, because the values are matched to the rows by
 * position. Without the right every entry is undefined, which JSON leaves out, so the rest of the
 * contract stays readable.
 */
const basicSalary: Field<number | undefined> = (context, rows: EmployeeRow[]) =>
  rows.map(row => (context.can('hr_view_employee_salaries') ? row.basic_salary_amount : undefined))

/** The employee's fields in a contract. */
const contractedEmployee = only(
  record(employees, {
    // The same value as `job_title`, which is sent as well.
    title: (_context, rows: EmployeeRow[]) => rows.map(({ job_title }) => job_title),
    member: one('member_id', () => shortMember),
    department: one('department_id', () => shortDepartment),
    basic_salary_amount: basicSalary,
  }),
  [
    'id',
    'name',
    'title',
    'member',
    'department',
    'code',
    'job_title',
    'hire_date',
    'national_id',
    'home_address',
    'basic_salary_amount',
  ],
)

/**
 * Uses a bare record of the templates instead of `templateRecord`, so a list of contracts does not
 * load the files of each template.
 */
const contractRecord = record(contracts, {
  employee: one('employee_id', () => contractedEmployee),
  template: one('template_id', () => only(record(contractTemplates), ['id', 'name'])),
})

export type HrContract = RecordFrom<typeof contractRecord>
export type HrContractField = Sent<typeof contractFields.$inferSelect>
export type HrContractTemplate = RecordFrom<typeof templateRecord>

const sees = 'hr_view_contracts'
const seesTemplates = 'hr_view_contract_templates'

export default [
  ...resource(path, contractRecord, {
    fields: ['employee_id', 'type', 'template_id'],
    filters: ['id', 'type', 'employee_id'],
    where: {
      // The range goes by the day on which the contract was entered, not by a date agreed in it.
      date_range: (range, context) => during(contracts.created_at, range, context),
      custom: byOwnValues(contractFields, contracts.custom),
    },
    rights: { view: sees, create: sees, update: sees, delete: 'hr_delete_contracts' },
    earnings: aboutCaller(contracts.employee_id),
    complete: completeContractFields(contractFields),
  }),
  ...ownFieldEndpoints(`${path}/fields`, contractFields, {
    can: 'hr_modify_contract_fields',
    canDelete: 'hr_delete_contracts',
    fields: ['contract_type'],
  }),
  ...templateEndpoints(`${path}/templates`, templateRecord, {
    rights: {
      view: [sees, seesTemplates],
      create: seesTemplates,
      update: seesTemplates,
      delete: 'hr_delete_templates',
    },
  }),
]
