/*
 * Runs both ways of splitting an amount over the same request, with a few fields changed per row,
 * and compares due dates and amounts as short texts. A last test checks what remains for a further
 * plan.
 */
import dayjs from 'dayjs'
import { expect, test } from 'vitest'
import { documentPlan, localPlan, restOfPlan, type PlanRequest, type PlanTerms } from './installments'

/**
 * The 31st shows where months are counted from. `documentPlan` moves to 02-28 first and then stays
 * on the 28th, while `localPlan` counts from 01-31 and returns to 03-31.
 */
const request: PlanRequest = { amount: 100, period: 'manual', count: 3, first: '2026-01-31T10:00', each: {} }
const year = { startsAt: '2026-01-01', endsAt: '2026-12-31' }

// In the quarterly row, the year has 3 whole quarters. The first date waits 1 + 3 months, and 200
// gives parts of 66.66 with 66.68 first. The yearly row has no whole year, so no rows.
test.each<[typeof localPlan, Partial<PlanRequest>, PlanTerms, string[]]>([
  [documentPlan, {}, {}, ['02-28 33.34', '03-28 33.33', '04-28 33.33']],
  [documentPlan, { count: 2, amount: 0.58 }, { isPrePaid: true }, ['01-31 0.29', '02-28 0.29']],
  [documentPlan, { period: 'quarterly', amount: 200 }, year, ['05-31 66.68', '08-31 66.66', '11-30 66.66']],
  [documentPlan, { period: 'yearly' }, year, []],
  [localPlan, {}, {}, ['01-31 33.33', '02-28 33.33', '03-31 33.34']],
  [localPlan, { amount: 200 }, { isPrePaid: true }, ['02-28 66.67', '03-28 66.67', '04-28 66.66']],
  [localPlan, { amount: 0 }, {}, []],
])('%o of %j under %j', (plan, asked, terms, expected) => {
  const rows = plan({ ...request, ...asked }, terms)
  expect(rows.map(({ pay_at, amount }) => `${dayjs(pay_at).format('MM-DD')} ${amount}`)).toEqual(expected)
})

// The plan is reversed to show that the last installment is found by date, not by position.
test('a further plan takes what is left, from a month after the last installment', () => {
  const plan = localPlan(request, {}).reverse()
  const startsAt = dayjs('2026-04-30T10:00').toISOString()
  expect(restOfPlan(plan, { totalAmount: 150.1 })).toMatchObject({ totalAmount: 50.1, startsAt })
  expect(restOfPlan(plan, { totalAmount: 90 }).totalAmount).toBe(0)
})
