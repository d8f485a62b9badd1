/*
 * Checks the pay rules with worked figures: tax by brackets, unpaid days, months of employment,
 * and sums of salary amounts. The brackets and the three dates are shared by several cases, so
 * changing one moves many expected results. Dates and months are plain ISO text, which the code
 * compares as strings.
 */
import { expect, test } from 'vitest'
import {
  daysMissing,
  faultySlice,
  isEmployedIn,
  monthlyTax,
  netSalary,
  sumSalaryDeductions,
  yearlyTaxBase,
} from './salaries'

const slice = (start_amount: number, end_amount: number, percentage: number) => ({
  start_amount,
  end_amount,
  percentage,
})
const slices = [slice(40_001, 55_000, 10), slice(1, 40_000, 0), slice(55_001, 70_000, 15), slice(70_001, 200_000, 20)]

test('a base is taxed slice by slice, as people write them', () => {
  // The brackets are out of order on purpose, as they are sorted first. For 40,012, the second
  // begins at 40,000: 12 × 10% / 12 = 0.1. The last has no upper end, so 212,000 gives (1,500 +
  // 2,250 + 28,400) / 12 = 2679.17.
  const taxes = [0, 40_000, 40_012, 89_372.56, 212_000].map(base => monthlyTax(base, slices))
  expect(taxes).toEqual([0, 0, 0.1, 635.38, 2679.17])
  expect(monthlyTax(1200, [slice(1, 10, 10)])).toBe(10)
  expect(monthlyTax(1200, [])).toBe(0)
  expect([slices, [slice(0, 10, 1), slice(9, 20, 1)], [slice(5, 5, 1)]].map(faultySlice)).toEqual([undefined, 1, 0])
})

const [came, left, back] = ['2026-01-11', '2026-03-10', '2026-05-21']
// If the month's last day is worked, the days not worked are missing: 31 − 21 = 10. Otherwise the
// paid days are taken from thirty: 30 − 10 = 20.
test.each<[string, object, string, number]>([
  ['came on the 11th', { hire_date: came }, '2026-01', 10],
  ['came on the first', { hire_date: '2026-01-01' }, '2026-01', 0],
  ['came long ago', { hire_date: came }, '2026-02', 0],
  ['has no dates', {}, '2026-01', 0],
  ['left on the 10th', { hire_date: came, leave_date: left }, '2026-03', 20],
  ['left on the last day', { leave_date: '2026-02-28' }, '2026-02', 0],
  ['came back on the 21st', { leave_date: left, rehire_date: back }, '2026-05', 20],
  ['came back, and nobody knows when he had left', { hire_date: came, rehire_date: back }, '2026-05', 20],
  ['left and came back in one month', { leave_date: '2026-05-10', rehire_date: back }, '2026-05', 10],
  ['came back and left again', { rehire_date: left, leave_date: back }, '2026-05', 9],
])('whoever %s is paid his days', (_, employment, month, missing) => {
  expect(daysMissing(employment, `${month}-15`)).toBe(missing)
})

test('nobody is employed in months before, between and after his time', () => {
  const employed = (employment: object) =>
    ['2025-12', '2026-01', '2026-03', '2026-04', '2026-05'].filter(month => isEmployedIn(employment, month))
  expect(employed({ hire_date: came, leave_date: left })).toEqual(['2026-01', '2026-03'])
  expect(employed({ hire_date: came, leave_date: left, rehire_date: back })).toEqual(['2026-01', '2026-03', '2026-05'])
})

test('own items are in no sum, and many salaries add up like one', () => {
  const salary = { basic_salary_amount: '5000', bonus_amount: 1000, social_insurance_amount: 220.1, tax_amount: 0.2 }
  expect(netSalary({ ...salary, salary_items_values: { 1: 500 } })).toBe(5779.7)
  expect(yearlyTaxBase(salary, 0)).toBe(72_000 - 2641.2)
  // The prefix selects only the totals, so the plain loan of 1 is ignored.
  expect(sumSalaryDeductions({ total_loan_amount: 5, loan_amount: 1 }, undefined, 'total_')).toBe(5)
})
