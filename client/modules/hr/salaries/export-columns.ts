import { salaryAmountFields } from '@contract/salaries'

const named = (key: string) => ({ key, title: `hr.${key}` })

/** The columns that an export of salaries offers. Each has a text of the same name in the app's messages. */
export const exportColumns = [
  ...['employee', 'department', 'pay_period'].map(named),
  ...salaryAmountFields.map(key => named(key === 'tax_base' ? 'salary_tax_base' : key)),
  ...['total_earnings', 'salary_subs_total', 'final_salary'].map(named),
]
