// Possible values of an employee's fields, in the order in which forms offer them. Their names are in `hr.json`.

export const jobLevels = ['student', 'entry', 'experienced', 'senior', 'lead', 'manager'] as const
export const nationalIdTypes = ['national_id', 'passport'] as const
export const maritalStatuses = ['single', 'married', 'divorced', 'widowed'] as const
export const enlistmentStatuses = ['completed', 'exempted', 'postponed', 'serving', 'not_required'] as const
export const drivingLicenses = ['none', 'private', 'professional', 'motorcycle'] as const
export const educationalQualifications = [
  'none',
  'primary',
  'preparatory',
  'secondary',
  'diploma',
  'bachelor',
  'master',
  'doctorate',
  'other',
] as const

export const hrContractTypes = ['permanent', 'fixed_term', 'part_time', 'training'] as const

/** What is paid and deducted each month, and the bank account. Only for members who may see pay. */
export const payFields = [
  'basic_salary_amount',
  'commission_amount',
  'transportation_allowance_amount',
  'call_allowance_amount',
  'bonus_amount',
  'reward_amount',
  'incentives_amount',
  'tax_amount',
  'social_insurance_amount',
  'penalty_total_amount',
  'loan_amount',
  'overtime_rate',
  'holidays_hours_rate',
  'yearly_increase',
  'salary_items_values',
  'bank_name',
  'bank_branch',
  'bank_account',
  'bank_iban',
] as const

export const executionStatuses = ['pending', 'approved', 'declined'] as const
export type ExecutionStatus = (typeof executionStatuses)[number]

/** The weekend of an employee's department replaces the company's. Days are numbers from "0" for Sunday. */
export const weekendDays = (department: { weekend_days: string[] } | null | undefined, ofCompany: string[]) =>
  department?.weekend_days.length ? department.weekend_days : ofCompany
