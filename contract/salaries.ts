import { roundMoney, sumMoney } from './money'
import { exactSum, numberOrZero } from './values'

// Works out a month's pay. Form, payslip, server, export and reports all use it.

export const salaryAdditionFields = [
  'commission_amount',
  'transportation_allowance_amount',
  'call_allowance_amount',
  'bonus_amount',
  'reward_amount',
  'incentives_amount',
  'work_nature_allowance_amount',
  'travel_allowance_amount',
  'overtime_amount',
] as const

export const salaryDeductionFields = [
  'tax_amount',
  'social_insurance_amount',
  'penalty_total_amount',
  'loan_amount',
  'delay_penalty_amount',
  'hire_month_sub',
] as const

/** All amounts that HR can enter. The last three show how insurance and tax were worked out, and belong to no total. */
export const salaryAmountFields = [
  'basic_salary_amount',
  ...salaryAdditionFields,
  ...salaryDeductionFields,
  'insurance_wage',
  'insurance_company_share',
  'tax_base',
] as const

type Amounts = object

const amountsOf = (record: Amounts, fields: readonly string[], prefix: string) =>
  fields.map(field => numberOrZero((record as Record<string, unknown>)[prefix + field]))

/** With a prefix, it also adds up the totals of many salaries, such as "total_commission_amount". */
export const sumSalaryAdditions = (record: Amounts, fields: readonly string[] = salaryAdditionFields, prefix = '') =>
  exactSum(amountsOf(record, fields, prefix))

export const sumSalaryDeductions = (record: Amounts, fields: readonly string[] = salaryDeductionFields, prefix = '') =>
  exactSum(amountsOf(record, fields, prefix))

export const salaryEarnings = (record: Amounts, fields?: readonly string[], prefix = '') =>
  exactSum([...amountsOf(record, ['basic_salary_amount'], prefix), sumSalaryAdditions(record, fields, prefix)])

export const netSalary = (
  record: Amounts,
  additions?: readonly string[],
  deductions?: readonly string[],
  prefix?: string,
) => exactSum([salaryEarnings(record, additions, prefix), -sumSalaryDeductions(record, deductions, prefix)])

/** A month always counts as thirty days of eight hours. */
export const dailyWage = (basic: unknown) => numberOrZero(basic) / 30
const hourlyWage = (basic: unknown) => dailyWage(basic) / 8

/** Without a rate, an overtime hour is paid like any other. */
const rateOf = (rate: unknown) => (rate === undefined || rate === null ? 1 : numberOrZero(rate))

export const overtimePay = (minutes: unknown, basic: unknown, rate: unknown, currency?: string) =>
  roundMoney((numberOrZero(minutes) / 60) * hourlyWage(basic) * rateOf(rate), currency)

export const holidayPay = (seconds: unknown, basic: unknown, rate: unknown, currency?: string) =>
  roundMoney((numberOrZero(seconds) / 3600) * hourlyWage(basic) * rateOf(rate), currency)

interface Employment {
  hire_date?: string | null
  leave_date?: string | null
  rehire_date?: string | null
}

/**
 * Whether somebody works for the company on a day, as "2026-05-11". Nobody enters when somebody left who has come back in
 * the meantime and left again, so the month of his return then tells it.
 */
export const isEmployedOn = ({ hire_date: hired, leave_date: left, rehire_date: back }: Employment, day: string) => {
  if (hired && day < hired) return false
  if (back && day < back) return left && left <= back ? day <= left : day.slice(0, 7) < back.slice(0, 7)
  return !left || day <= left || Boolean(back && left <= back)
}

const daysEmployed = (employment: Employment, month: string) => {
  const last = new Date(Date.UTC(Number(month.slice(0, 4)), Number(month.slice(5, 7)), 0)).getUTCDate()
  return Array.from({ length: last }, (_, index) =>
    isEmployedOn(employment, `${month.slice(0, 7)}-${String(index + 1).padStart(2, '0')}`),
  )
}

/** Whether somebody has worked for the company on any day of a month. */
export const isEmployedIn = (employment: Employment, month: string) => daysEmployed(employment, month).includes(true)

/**
 * How many of the thirty days of a month nobody pays, because somebody came or left in its course. Who left is paid his
 * days; who came is not paid those before.
 */
export const daysMissing = (employment: Employment, month: string) => {
  const days = daysEmployed(employment, month)
  const worked = days.filter(Boolean).length
  return days.at(-1) ? days.length - worked : Math.max(0, 30 - worked)
}

export const insuranceShare = (wage: unknown, percent: unknown, currency?: string) =>
  roundMoney((numberOrZero(wage) / 100) * numberOrZero(percent), currency)

/** The yearly amount that is taxed if all months are like this one. */
export const yearlyTaxBase = (record: Amounts & { social_insurance_amount?: unknown }, exemption: unknown) =>
  exactSum([salaryEarnings(record) * 12, numberOrZero(record.social_insurance_amount) * -12, -numberOrZero(exemption)])

interface TaxSlice {
  start_amount: number
  end_amount: number
  percentage: number
}

const byStart = <Slice extends TaxSlice>(slices: readonly Slice[]) =>
  [...slices].sort((a, b) => a.start_amount - b.start_amount)

/** The lower limit of a tax bracket. People write "40,001 to 55,000", but mean everything above 40,000. */
const beginOf = ({ start_amount }: TaxSlice, former?: TaxSlice) =>
  start_amount === (former?.end_amount ?? 0) + 1 ? start_amount - 1 : start_amount

/** The index of a bracket that ends before it begins, or that overlaps another one. */
export const faultySlice = <Slice extends TaxSlice>(slices: readonly Slice[]) => {
  const ordered = byStart(slices)
  const faulty = ordered.find(
    (slice, index) =>
      slice.start_amount < 0 ||
      slice.end_amount <= slice.start_amount ||
      slice.start_amount < (ordered[index - 1]?.end_amount ?? 0),
  )
  return faulty && slices.indexOf(faulty)
}

/**
 * One month's part of the tax on a yearly amount. Earnings above the last bracket have the same rate as that bracket.
 */
export const monthlyTax = (base: number, slices: readonly TaxSlice[], currency?: string) => {
  const ordered = byStart(slices)
  const yearly = ordered.map((slice, index) => {
    const end = index === ordered.length - 1 ? base : Math.min(base, slice.end_amount)
    return (Math.max(0, end - beginOf(slice, ordered[index - 1])) * slice.percentage) / 100
  })
  return roundMoney(exactSum(yearly) / 12, currency)
}

/** How much of a loan has been paid back. */
export const loanCollection = (payments: readonly { status?: string; amount?: unknown }[], currency?: string) =>
  sumMoney(
    payments.filter(({ status }) => status === 'completed').map(({ amount }) => numberOrZero(amount)),
    currency,
  )
