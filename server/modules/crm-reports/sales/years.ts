/*
 * Sets sales, payments and other amounts side by side by month or quarter, each figure from its
 * own query.
 */
import { isTruthy } from '@contract/values'
import { sql, type SQL } from 'drizzle-orm'
import { orThisYear } from '../../../core/report-scope'
import { crmFigures } from '../frame'
import { measures, type Measure } from '../measures'
import { totals } from '../totals'

const monthNumber = ({ month }: Record<string, SQL>) => sql<number>`right(${month}, 2)::int`

export const yearlySalesStatistics = crmFigures('yearly-sales-statistics', async asked => {
  // Without a single year, the March of several years would be added up, because the groups carry
  // only the month number.
  const scope = orThisYear(asked)
  const byMonth = <Name extends string>(figures: Record<Name, Measure>) =>
    scope.rows(
      sql`${totals(scope, { month: monthNumber }, figures)} order by month` as SQL<Record<Name | 'month', number>>,
    )
  return {
    costs: await byMonth({ amount: measures.customerCost }),
    sales: await byMonth({ total_sales: measures.sales }),
    collection: await byMonth({ total_collection: measures.collection }),
  }
})

/** Keys such as "2026-3" stand for the third month or the third quarter. */
export const monthlySalesCompare = crmFigures('monthly-sales-compare', async scope => {
  const months = isTruthy(scope.context.query.is_quarter) ? 3 : 1
  // Integer division makes the quarters: month 3 gives (3 - 1) / 3 + 1 = 1 and month 4 gives 2.
  // With 1 as divisor the month stays itself, so '2024-03' becomes '2024-3'.
  const period = (fact: Record<string, SQL>) =>
    sql<string>`left(${fact.month}, 4) || '-' || ((${monthNumber(fact)} - 1) / ${months}::int + 1)`
  const byPeriod = <Name extends string>(figures: Record<Name, Measure>) =>
    scope.keyed(totals(scope, { period }, figures), 'period')
  return {
    targets: await byPeriod({ total: measures.salesGoal }),
    sales: await byPeriod({ total: measures.sales, total_tax: measures.tax }),
    collection: await byPeriod({ total: measures.collection }),
    expenses: await byPeriod({ total: measures.expenses }),
  }
})
