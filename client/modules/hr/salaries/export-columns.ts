import { salaryAmountFields } from '@contract/salaries'

const named = (key: string) => ({ key, title: `hr.${key}` })

/** What a spreadsheet of salaries can hold, each under the app's text of that name. */
export const exportColumns = [
  ...['employee', 'department', 'pay_period'].map(named),
  ...salaryAmountFields.map(key => named(key === 'tax_base' ? 'salary_tax_base' : key)),
  ...['total_earnings', 'salary_subs_total', 'final_salary'].map(named),
]
