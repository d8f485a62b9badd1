/*
 * Checks which commission rules a target meets and what they earn together. One table runs rule
 * sets against a sales goal of 10,000, and a second test sets the goal to 0. Both rely on matchers
 * that treat NaN as equal to NaN, the result when no rule applies.
 */
import { expect, test } from 'vitest'
import { computeTargetCommission, type CommissionRule } from './targets'

const rule = (given: Partial<CommissionRule>): CommissionRule => ({
  rule: 'equal_more',
  reference: 'fixed',
  rule_from: 0,
  rule_to: 0,
  type: 'sales_fixed',
  amount: 100,
  ...given,
})
const share = { reference: 'percent', type: 'sales_percent' } as const
/**
 * The highest tier is the one with the largest stored rule_from, whatever its reference, so the
 * span's 9000 outranks 80 percent.
 */
const tiers = [
  rule({ ...share, rule: 'more_than', rule_from: 50, amount: 2 }),
  rule({ ...share, rule_from: 80, amount: 3 }),
  rule({ rule: 'between', rule_from: 9000, rule_to: 12_000, amount: 500 }),
]

// Percentage bounds refer to the goal, percentage commissions to the collection: 8500 passes 5000
// and 8000, giving 3%, or 255, for the highest tier and 170 + 255 = 425 for all.
test.each([
  ['the highest tier', 'single_slide', tiers, 8500, 255],
  ['all tiers', 'add_slide', tiers, 8500, 425],
  ['the upper end of a span', 'single_slide', tiers, 12_000, 500],
  ['beyond a span', 'single_slide', tiers, 12_001, 360.03],
  ['a span in percent', 'add_slide', [rule({ ...share, rule: 'between', rule_from: 90, rule_to: 120 })], 9000, 9000],
  ['bounds as they are stored', 'single_slide', [rule({ rule_from: 6000 }), tiers[1]], 8500, 100],
  ['the later of equal tiers', 'single_slide', [rule({}), rule({ amount: 7 })], 8500, 7],
  ['a bound just reached', 'add_slide', [rule({ reference: 'percent', rule_from: 70.1 })], 7010, 100],
  ['a bound not passed', 'add_slide', tiers, 5000, NaN],
  [
    'below a bound',
    'add_slide',
    [rule({ rule: 'less_than', rule_from: 5 }), rule({ rule: 'equal_less', rule_from: 5 })],
    5,
    100,
  ],
  ['nothing collected', 'add_slide', [rule({})], 0, NaN],
] as const)('commission: %s', (_, type, rules, total_collection, expected) => {
  const schema = { type, commissions: [...rules] }
  const target = { schema, call_sales_goal: 10_000, call_sales_amounts: { total_collection } }
  expect(computeTargetCommission(target)).toBe(expected)
})

test('nobody reaches a part of a goal that he does not have', () => {
  const schema = { type: 'single_slide', commissions: tiers } as const
  const commission = (total_collection: number) =>
    computeTargetCommission({ schema: { ...schema }, call_sales_goal: 0, call_sales_amounts: { total_collection } })
  // Both percentage tiers drop out, but 10,000 still lies in the fixed span.
  expect([commission(8500), commission(10_000)]).toEqual([NaN, 500])
})
