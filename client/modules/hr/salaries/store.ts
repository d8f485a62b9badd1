/*
 * Describes the salary collections of the HR store and the actions on top of them. All of these
 * actions work on `employee_salaries`, and `useHrStore` joins this part with those of the other
 * folders.
 */
import type { HrEmployeePenalty } from '@server/modules/people/penalties'
import type { HrEmployeeSalary } from '@server/modules/people/salaries'
import type { HrSalaryItem, HrSalaryTaxGroup } from '@server/modules/people/salary-items'
import type { AnyRecord, Id } from '@/core/crud'
import { collection, storePart } from '@/core/store'

export type { HrEmployeePenalty, HrEmployeeSalary, HrSalaryItem, HrSalaryTaxGroup }

export const salariesPart = storePart(
  {
    employee_salaries: collection<HrEmployeeSalary>(),
    salary_items: collection<HrSalaryItem>(),
    salary_tax_groups: collection<HrSalaryTaxGroup>(),
    employee_penalties: collection<HrEmployeePenalty>(),
  },
  ({ employee_salaries: salaries }) => ({
    /** Always asks the server, since others may have changed the salary meanwhile. */
    getEmployeeSalary: (id?: Id | null, params: AnyRecord = {}) => salaries.get(id, params, { forceFetch: true }),
    exportEmployeeSalaries: (params: AnyRecord) => salaries.exportFile(params),
    // The tax comes from the server rather than being computed here. Null is a possible answer and
    // differs from a tax of 0.
    getCalcSalaryTax: (tax_base: number) => salaries.read<number | null>('/calc-tax', { tax_base }),
  }),
)
