import {
  drivingLicenses,
  educationalQualifications,
  enlistmentStatuses,
  executionStatuses,
  hrContractTypes,
  jobLevels,
  maritalStatuses,
  nationalIdTypes,
} from '@contract/employees'
import { modelClass } from '@contract/models'
import { integer, text, type PgTable } from 'drizzle-orm/pg-core'
import {
  code,
  day,
  flag,
  json,
  list,
  moment,
  money,
  noon,
  numericRate,
  quantity,
  ref,
  secret,
  table,
} from '../../core/columns'
import { ownFieldColumns } from '../common/own-fields'
import { templateColumns } from '../printing/tables'
import { members } from '../team/tables'

export const jobTitles = table('job_titles', { name: text().notNull() })

export const departments = table('departments', {
  name: text().notNull(),
  parent_department_id: ref((): PgTable => departments),
  active: flag(true),
  /** Weekdays, beginning with "0" for Sunday. They replace the company's weekend. */
  weekend_days: list(),
})

/** A place where people work. It is not a branch of the company with its own document numbers. */
export const hrBranches = table('hr_branches', {
  name: text().notNull(),
  code: text().notNull(),
  /** Latitude and longitude, separated by a comma. */
  location: text().notNull(),
})

export const attendanceShifts = table('attendance_shifts', {
  name: text().notNull(),
  /** At the company, or outside at customers and suppliers. */
  type: text({ enum: ['in', 'out'] })
    .notNull()
    .default('in'),
  /** Minutes since midnight on the company's clock, so that summer time does not move shifts. */
  starts: integer().notNull(),
  ends: integer().notNull(),
})

export const penaltyTypes = table('penalty_types', { name: text().notNull() })

/** Additional payments or deductions of the company. They are only shown and do not change any total. */
export const salaryItems = table(
  'salary_items',
  {
    name: text().notNull(),
    slug: text().notNull(),
    group: text({ enum: ['sum', 'sub'] }).notNull(),
  },
  { unique: [['slug']] },
)

/** Amounts by the id of the item. */
export type SalaryItemsValues = Record<string, number>

/** Only members who may see pay receive these columns, also in the audit log. */
const pay = () => secret(money().notNull().default(0))

export const employees = table(
  'employees',
  {
    name: text().notNull(),
    /** The member with whom he logs in, if he can. */
    member_id: ref(() => members, 'set null'),
    code: text(),
    department_id: ref(() => departments),
    branch_id: ref(() => hrBranches),
    job_title: text(),
    job_level: text({ enum: jobLevels }),
    job_tasks: list(),
    hire_date: day(),
    leave_date: day(),
    rehire_date: day(),
    leave_reason: text(),
    birthday: day(),
    nationality: text(),
    national_id_type: text({ enum: nationalIdTypes }),
    national_id: code(),
    passport_number: text(),
    marital_status: text({ enum: maritalStatuses }),
    children_number: integer(),
    enlistment_status: text({ enum: enlistmentStatuses }),
    driving_license: text({ enum: drivingLicenses }),
    educational_qualification: text({ enum: educationalQualifications }),
    home_address: text(),
    phone_number: code(),
    yearly_remaining_vacations: quantity().notNull().default(0),

    bank_name: secret(text()),
    bank_branch: secret(text()),
    bank_account: secret(code()),
    bank_iban: secret(code()),
    basic_salary_amount: pay(),
    commission_amount: pay(),
    transportation_allowance_amount: pay(),
    call_allowance_amount: pay(),
    bonus_amount: pay(),
    reward_amount: pay(),
    incentives_amount: pay(),
    tax_amount: pay(),
    social_insurance_amount: pay(),
    penalty_total_amount: pay(),
    loan_amount: pay(),
    overtime_rate: secret(numericRate().notNull().default(1)),
    holidays_hours_rate: secret(numericRate().notNull().default(1)),
    yearly_increase: pay(),
    salary_items_values: secret(json<SalaryItemsValues>().notNull().default({})),
  },
  { model: modelClass.hrEmployee, unique: [['member_id']], indexes: [['department_id']] },
)

export const employeeShifts = table(
  'employee_shifts',
  { employee_id: ref(() => employees, 'cascade').notNull(), shift_id: ref(() => attendanceShifts).notNull() },
  { unique: [['employee_id', 'shift_id']] },
)

/** A group applies to yearly earnings from its amount up to that of the next group. */
export const taxGroups = table('salary_tax_groups', { amount: money().notNull().default(0) })

export const taxSlices = table('salary_tax_slices', {
  group_id: ref(() => taxGroups, 'cascade').notNull(),
  position: integer().notNull(),
  start_amount: money().notNull(),
  end_amount: money().notNull(),
  percentage: money().notNull(),
})

/** The recorded figures that a salary was worked out from, by month, as "2026-03". */
export type Settled = Record<
  string,
  {
    overtime_minutes: number
    /** For lateness. */
    penalty_amount: number
    /** Penalties that HR has entered. */
    fines: number
    holiday_seconds: number
    /** The days of unpermitted absence: 1 if a day's pay was taken, 0 if he was free, -1 if the pay was given back. */
    absent: Record<string, number>
    /** By these the month was paid. What is found later is worth the same, also after a raise. */
    basic: number
    overtime_rate: number
  }
>

export const employeeSalaries = table(
  'employee_salaries',
  {
    employee_id: ref(() => employees).notNull(),
    /** The 15th of the month. */
    month: day().notNull(),
    basic_salary_amount: pay(),
    commission_amount: pay(),
    transportation_allowance_amount: pay(),
    call_allowance_amount: pay(),
    bonus_amount: pay(),
    reward_amount: pay(),
    incentives_amount: pay(),
    work_nature_allowance_amount: pay(),
    travel_allowance_amount: pay(),
    overtime_amount: pay(),
    tax_amount: pay(),
    social_insurance_amount: pay(),
    penalty_total_amount: pay(),
    loan_amount: pay(),
    delay_penalty_amount: pay(),
    hire_month_sub: pay(),
    insurance_wage: pay(),
    insurance_company_share: pay(),
    tax_base: pay(),
    final_salary: pay(),
    notes: text(),
    salary_items_values: secret(json<SalaryItemsValues>().notNull().default({})),
    settled: secret(json<Settled>().notNull().default({})),
  },
  { unique: [['employee_id', 'month']], indexes: [['month', 'id']] },
)

export const employeePenalties = table(
  'employee_penalties',
  {
    date: day().notNull(),
    /** Required, because a penalty without an employee would reduce nobody's pay. */
    employee_id: ref(() => employees),
    penalty_type_id: ref(() => penaltyTypes).notNull(),
    amount: money().notNull().default(0),
    /** The member who has issued it. */
    creator_id: ref(() => members, 'set null'),
  },
  { indexes: [['employee_id', 'date']] },
)

/** The columns of everything that employees can request. After the approval, HR records whether it was carried out. */
export const orderColumns = () => ({
  employee_id: ref(() => employees).notNull(),
  apply_status: text({ enum: executionStatuses }).notNull().default('pending'),
  apply_notes: text(),
})

export const attendanceOrders = table(
  'attendance_orders',
  {
    ...orderColumns(),
    type: text({ enum: ['delay', 'absence'] }).notNull(),
    starts_at: moment().notNull(),
    ends_at: moment().notNull(),
    reason: text().notNull(),
  },
  { model: modelClass.hrAttendanceOrder, indexes: [['employee_id']] },
)

export const loanOrders = table(
  'loan_orders',
  {
    ...orderColumns(),
    loan_amount: money().notNull(),
    starts_at: moment().notNull(),
    ends_at: moment().notNull(),
    notes: text(),
  },
  { model: modelClass.hrLoanOrder, indexes: [['employee_id']] },
)

/** What an employee pays back. It is deducted from his salary and is not a payment in the books. */
export const loanInstallments = table(
  'loan_installments',
  {
    loan_id: ref(() => loanOrders, 'cascade').notNull(),
    position: integer().notNull(),
    amount: money().notNull(),
    discount: money().notNull().default(0),
    pay_at: day().notNull(),
    status: text({ enum: ['pending', 'completed'] })
      .notNull()
      .default('pending'),
    notes: text(),
    /** The salary that has paid it. */
    salary_id: ref(() => employeeSalaries, 'set null'),
  },
  { indexes: [['loan_id'], ['salary_id']] },
)

export const contractFields = table('hr_contract_fields', {
  ...ownFieldColumns(['text']),
  /** Empty means that contracts of every type have the field. */
  contract_type: text({ enum: hrContractTypes }),
})

export const contractTemplates = table('hr_contract_templates', templateColumns())

export const contracts = table(
  'hr_contracts',
  {
    type: text({ enum: hrContractTypes }).notNull(),
    employee_id: ref(() => employees).notNull(),
    template_id: ref(() => contractTemplates, 'set null'),
    custom: json<Record<string, unknown>>().notNull().default({}),
  },
  { model: modelClass.hrContract, indexes: [['created_at']] },
)

export const custodyProperties = table('custody_properties', { name: text().notNull(), notes: text() })

export const employeeCustodies = table('employee_custodies', {
  employee_id: ref(() => employees).notNull(),
  property_id: ref(() => custodyProperties).notNull(),
  receive_date: noon().notNull(),
  return_date: noon(),
})

export type EmployeeRow = typeof employees.$inferSelect
export type SalaryRow = typeof employeeSalaries.$inferSelect
export type LoanRow = typeof loanOrders.$inferSelect
