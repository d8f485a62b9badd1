import { exactSum, numberOrZero, valueCasts } from './values'

export const schemaTypes = ['single_slide', 'add_slide'] as const
export const commissionRules = ['more_than', 'equal_more', 'less_than', 'equal_less', 'between'] as const
/** The limits of a rule are amounts, or percentages of the sales goal. */
export const commissionReferences = ['fixed', 'percent'] as const
/** The commission is an amount, or a percentage of the collected money. */
export const commissionTypes = ['sales_fixed', 'sales_percent'] as const

/** The most monthly targets that can be created at once. */
export const mostTargetMonths = 12

/** How many rows one spreadsheet of the report on target progress has. */
export const progressPartSize = 24

export const targetSheetColumns = [
  'member',
  'date',
  'call_goal',
  'call_sales_goal',
  'sales',
  'collection',
  'call_sales_commission',
] as const

export interface CommissionRule {
  rule: (typeof commissionRules)[number]
  reference: (typeof commissionReferences)[number]
  rule_from: number
  rule_to: number
  type: (typeof commissionTypes)[number]
  amount: number
}

interface CommissionedTarget {
  schema?: { type: (typeof schemaTypes)[number]; commissions?: CommissionRule[] } | null
  call_sales_goal: number
  call_sales_amounts?: { total_collection?: number | null } | null
}

/**
 * Removes tiny errors of binary fractions. Otherwise an amount that exactly reaches a limit might seem to be below it.
 */
const percent = (whole: number, percentage: number) => valueCasts.number((whole * percentage) / 100, 6)

const applies = ({ rule, reference, rule_from, rule_to }: CommissionRule, collected: number, goal: number) => {
  // Nobody reaches a part of a goal that he does not have.
  if (reference === 'percent' && !goal) return false
  const [lower, upper] = [rule_from, rule_to].map(bound => (reference === 'percent' ? percent(goal, bound) : bound))
  return {
    more_than: collected > lower,
    equal_more: collected >= lower,
    less_than: collected < lower,
    equal_less: collected <= lower,
    between: collected >= lower && collected <= upper,
  }[rule]
}

/** The commission that a target earns by its schema. NaN if no money was collected or no rule applies. */
export const computeTargetCommission = ({ schema, call_sales_goal, call_sales_amounts }: CommissionedTarget) => {
  const collected = numberOrZero(call_sales_amounts?.total_collection)
  const met = schema?.commissions?.filter(rule => applies(rule, collected, call_sales_goal))
  if (!collected || !met?.length) return NaN
  const highest = met.reduce((best, rule) => (rule.rule_from >= best.rule_from ? rule : best))
  const counted = schema!.type === 'single_slide' ? [highest] : met
  return exactSum(counted.map(({ type, amount }) => (type === 'sales_fixed' ? amount : percent(collected, amount))))
}

/** The commission by the company's method, which is "schema" or "item". */
export const commissionOf = (target: CommissionedTarget & { item_commission: number }, method: unknown) =>
  method === 'item' ? target.item_commission : computeTargetCommission(target) || 0
