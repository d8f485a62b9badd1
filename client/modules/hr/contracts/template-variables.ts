import { valueKey } from '@/components/custom-fields/definition'
import { formatDate, formatMoney } from '@/core/format'
import { inEachLanguage, localName } from '@/core/i18n'
import type { HrContract, HrContractField } from './store'

const fixed = [
  'id',
  'type',
  'created_at~~date',
  'employee.name',
  'employee.code',
  'employee.job_title',
  'employee.department.name',
  'employee.hire_date~~date',
  'employee.national_id',
  'employee.home_address',
  'employee.basic_salary_amount',
]

/** The variables for templates: the contract, its employee, and the company's own fields by their names. */
export const hrContractTemplateVariables = (fields: HrContractField[]) => [
  ...fixed,
  ...fields.map(field => `custom.${valueKey(field)}~~string~~${JSON.stringify({ label: localName(field.name) })}`),
]

/** The contract's values as words, for the tags of a template. */
export const printedContract = ({ employee, ...contract }: HrContract) => ({
  ...contract,
  type: inEachLanguage(`hr.contract_type_${contract.type}`),
  created_at: formatDate(contract.created_at),
  employee: employee && {
    ...employee,
    hire_date: formatDate(employee.hire_date),
    // Left out for users who may not see pay.
    basic_salary_amount:
      employee.basic_salary_amount === undefined ? undefined : formatMoney(employee.basic_salary_amount),
  },
})
