/*
 * Builds the field definitions of the employee form from a few small helpers. Each helper takes a
 * key, derives the label `hr.<key>` from it unless another label is given, and sets the options
 * its kind of field needs. The group functions return titled sections, while the payroll functions
 * return bare lists of amounts without a title. Everything exported is a function, so each call
 * makes new field objects, and the empty default list of `job_tasks` is not shared between forms.
 */
import {
  drivingLicenses,
  educationalQualifications,
  enlistmentStatuses,
  jobLevels,
  maritalStatuses,
  nationalIdTypes,
} from '@contract/employees'
import { choiceField, type CrudFormField, type FormFields } from '@/components/form/fields'
import MemberSelect from '@/components/select/MemberSelect.vue'
import { required } from '@vuelidate/validators'
import HrBranchSelect from '../organization/HrBranchSelect.vue'
import HrDepartmentTreeSelect from '../organization/HrDepartmentTreeSelect.vue'
import type { HrEmployeeSettings } from './store'
import TextsInput from './TextsInput.vue'

// The fields of an employee's form, in groups.

interface FieldGroup {
  /** Message key. */
  title: string
  /**
   * `member` is added to the type because the select in `workGroup` uses it as its key, next to
   * `idAs: 'member_id'`.
   */
  fields: FormFields<HrEmployeeSettings & { member: unknown }>
}

/**
 * Passing `undefined` as the label selects the default, which is how callers reach `more` without
 * naming a label.
 */
const text = <Name extends string>(
  key: Name,
  label = `hr.${key}`,
  more?: Partial<CrudFormField<Name>>,
): CrudFormField<Name> => ({
  key,
  label,
  ...more,
})
const day = <Name extends string>(key: Name, label = `hr.${key}`): CrudFormField<Name> => ({
  key,
  label,
  type: 'date',
  date: { format: 'dd/MM/yyyy' },
})
/**
 * Values become both option values and message keys. With the ending `_license`, a value `x` is
 * stored as `x` but labelled by `hr.x_license`.
 */
const choice = <Name extends string>(key: Name, values: readonly string[], ending = '') =>
  choiceField(
    key,
    `hr.${key}`,
    values.map(value => ({ value, label: `hr.${value}${ending}` })),
    { clearable: true },
  )
/**
 * `more` is spread last, so it can replace the default of 0: `children_number` starts as null and
 * the payroll rates start at 1, while both keep the minimum of 0.
 */
const amount = <Name extends string>(key: Name, more?: Partial<CrudFormField<Name>>): CrudFormField<Name> => ({
  key,
  label: `hr.${key}`,
  type: 'number',
  min: 0,
  defaultValue: 0,
  ...more,
})
/**
 * Keeps codes, phone and account numbers running left to right, also where the interface runs
 * right to left.
 */
const left = { dir: 'ltr' } as const

export const workGroup = (): FieldGroup => ({
  title: 'hr.work',
  fields: [
    text('name', 'shared.name', { rules: { required } }),
    text('code', 'shared.code', left),
    {
      key: 'member',
      idAs: 'member_id',
      label: 'hr.login_account',
      control: MemberSelect,
      attributes: { clearable: true },
    },
    { key: 'department_id', label: 'hr.department', control: HrDepartmentTreeSelect },
    {
      key: 'branch',
      idAs: 'branch_id',
      label: 'shared.branch',
      control: HrBranchSelect,
      attributes: { clearable: true },
    },
    text('job_title'),
    choice('job_level', jobLevels),
    { key: 'job_tasks', label: 'hr.job_tasks', control: TextsInput, defaultValue: [], grid: { md: 8 } },
    day('hire_date'),
    day('leave_date'),
    day('rehire_date'),
    text('leave_reason', undefined, { grid: { md: 8 } }),
    amount('yearly_remaining_vacations'),
  ],
})

export const personGroup = (): FieldGroup => ({
  title: 'hr.personal_data',
  fields: [
    day('birthday', 'shared.birthday'),
    text('nationality'),
    choice('marital_status', maritalStatuses),
    amount('children_number', { defaultValue: null }),
    choice('national_id_type', nationalIdTypes),
    text('national_id', 'shared.national_id', left),
    text('passport_number', undefined, left),
    choice('enlistment_status', enlistmentStatuses),
    choice('driving_license', drivingLicenses, '_license'),
    choice('educational_qualification', educationalQualifications, '_degree'),
    text('phone_number', 'shared.phone_number', left),
    text('home_address', undefined, { grid: { md: 8 } }),
  ],
})

/** Only for users who may see pay. */
export const payGroups = (): FieldGroup[] => [
  {
    title: 'hr.further_pay',
    fields: [
      ...(['commission_amount', 'bonus_amount', 'reward_amount', 'incentives_amount'] as const).map(key => amount(key)),
      amount('penalty_total_amount'),
      amount('yearly_increase'),
    ],
  },
  {
    title: 'hr.salary_account',
    fields: [
      text('bank_name'),
      text('bank_branch'),
      text('bank_account', undefined, left),
      text('bank_iban', undefined, left),
    ],
  },
]

/**
 * The arrow function passes on the key alone. Given directly to `map`, `amount` would get the
 * index as its `more`.
 */
export const payrollEarnings = () =>
  (['basic_salary_amount', 'transportation_allowance_amount', 'call_allowance_amount'] as const).map(key => amount(key))
export const payrollDeductions = () => [
  ...(['tax_amount', 'social_insurance_amount'] as const).map(key => amount(key)),
  amount('loan_amount', { hint: 'hr.monthly_loan_tip' }),
]
export const payrollRates = () =>
  (['overtime_rate', 'holidays_hours_rate'] as const).map(key => amount(key, { defaultValue: 1 }))
