import { expect, test } from 'vitest'
import { faultySlice, hireMonthDeduction, monthlyTax, netSalary, sumSalaryDeductions, yearlyTaxBase } from './salaries'

const slice = (start_amount: number, end_amount: number, percentage: number) => ({
  start_amount,
  end_amount,
  percentage,
})
const slices = [slice(40_001, 55_000, 10), slice(1, 40_000, 0), slice(55_001, 70_000, 15), slice(70_001, 200_000, 20)]

test('a base is taxed slice by slice, as people write them', () => {
  const taxes = [0, 40_000, 40_012, 89_372.56, 212_000].map(base => monthlyTax(base, slices))
  expect(taxes).toEqual([0, 0, 0.1, 635.38, 2679.17])
  expect(monthlyTax(1200, [slice(1, 10, 10)])).toBe(10)
  expect(monthlyTax(1200, [])).toBe(0)
  expect([slices, [slice(0, 10, 1), slice(9, 20, 1)], [slice(5, 5, 1)]].map(faultySlice)).toEqual([undefined, 1, 0])
})

test('whoever came in the course of a month is paid from that day on', () => {
  const deducted = (hired: string | null, month: string) => hireMonthDeduction(hired, 3000, month)
  expect([
    deducted('2026-01-11', '2026-01-15'),
    deducted('2026-01-01', '2026-01-15'),
    deducted('2026-01-11', '2026-02-15'),
    deducted(null, '2026-01-15'),
  ]).toEqual([1000, 0, 0, 0])
})

test('own items are in no sum, and many salaries add up like one', () => {
  const salary = { basic_salary_amount: '5000', bonus_amount: 1000, social_insurance_amount: 220.1, tax_amount: 0.2 }
  expect(netSalary({ ...salary, salary_items_values: { 1: 500 } })).toBe(5779.7)
  expect(yearlyTaxBase(salary, 0)).toBe(72_000 - 2641.2)
  expect(sumSalaryDeductions({ total_loan_amount: 5, loan_amount: 1 }, undefined, 'total_')).toBe(5)
})
