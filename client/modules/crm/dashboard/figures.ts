/*
 * Turns the rows of the sales statistics into the dashboard's figures and counts the days of a
 * period. Rows are picked by payment type and summed, and the tax is derived from the totals of
 * all rows.
 */
import { exactSum, sumOf } from '@contract/values'
import type { dashboard } from '@server/modules/crm-reports/dashboard'
import dayjs, { type ConfigType } from 'dayjs'
import type { AnswerOf } from '@/components/report/use-report'

export type CrmDashboardData = AnswerOf<typeof dashboard>

/** The number of days in the period. Daily averages are divided by it. At least 1, and 30 without a period. */
export const dayCount = (range?: ConfigType[] | null) =>
  range?.length ? Math.max(1, Math.abs(dayjs(range[1]).diff(range[0], 'day'))) : 30

export const salesFigures = (rows: CrmDashboardData['salesStatistics']) => {
  const of = (...types: string[]) => rows.filter(({ payment_type }) => types.includes(payment_type))
  const sales = (...types: string[]) => sumOf(of(...types), 'sales_amount')
  const cost = (...types: string[]) => sumOf(of(...types), 'total_cost')
  const [total, returned, grossProfit] = [
    sumOf(rows, 'sales_amount'),
    sumOf(rows, 'returned_amount'),
    sumOf(rows, 'profit'),
  ]
  // A row of a type that is neither `cash` nor listed here counts in the totals, but in neither
  // `cash` nor `nonCash`.
  const credit = ['installment', 'supply_order', 'bank_fund']
  // `supplyOrders` and `bankFunds` are parts of `nonCash`, so don't add them to it. Tax example:
  // sales 100, returns 10, costs 60 and profit 20 leave 10.
  return {
    total,
    returned,
    cash: sales('cash'),
    nonCash: sales(...credit),
    supplyOrders: sales('supply_order'),
    bankFunds: sales('bank_fund'),
    cashCost: cost('cash'),
    installmentCost: cost(...credit),
    /** What remains between sales, returns, costs and profit. */
    tax: exactSum([total, -returned, -sumOf(rows, 'total_cost'), -grossProfit]),
    grossProfit,
    due: sumOf(rows, 'due_amount'),
  }
}
