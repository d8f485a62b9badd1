import { sumOf } from '@contract/values'
import { sql } from 'drizzle-orm'
import { figures, type ReportScope } from '../../../core/report'
import { accountName } from '../../books'
import { accounts } from '../../books/tables'
import { forAccountants, turnovers } from './lines'

type Section = 'assets' | 'liabilities' | 'equity' | 'income' | 'expenses'

interface StatedAccount {
  id: number
  code: string
  name: string
  section: Section
  /** 1 directly under the root of its section. */
  depth: number
  is_branch: boolean
  /** Whether anything has been booked on it or below it. */
  booked: boolean
  final_balance: number
}

/**
 * The whole chart in its order, with the balances at the end of the period, signed as their section grows. Income and
 * expenses are those of the period; earlier ones have become retained earnings. A tree that members have begun beside
 * the standard ones counts among assets or liabilities, so that the two sides stay equal.
 */
export const statedAccounts = (scope: ReportScope) =>
  scope.rows(sql<StatedAccount>`
    with recursive chart as (
      select id, array[id] as lineage, array[code] as place, (role is null)::int as depth,
        coalesce(role, case when is_debtor then 'assets' else 'liabilities' end) as section
      from ${accounts} where parent_id is null
      union all
      select below.id, lineage || below.id, place || below.code, depth + 1, section
      from ${accounts} below join chart on below.parent_id = chart.id
    ), closed as (
      select debit - credit as balance, case when earlier and section in ('income', 'expenses')
        then (select id from ${accounts} where role = 'retainedEarnings') else account_id end as id
      from ${turnovers(scope)} turnovers join chart on chart.id = account_id
    ), rolled as (
      select above as id, sum(balance) as balance from closed join chart using (id), unnest(lineage) above group by 1
    )
    select id, code, ${accountName(scope.context)} as name, section, depth, is_branch, balance is not null as booked,
      coalesce(balance, 0) * case when section in ('assets', 'expenses') then 1 else -1 end as final_balance
    from chart join ${accounts} using (id) left join rolled using (id) order by place`)

export const sectionOf = (chart: StatedAccount[], name: Section) => {
  const descendants = chart.filter(({ section, depth }) => section === name && depth > 0)
  const uppermost = descendants.filter(({ depth }) => depth === 1)
  const root = chart.find(({ section, depth }) => section === name && !depth)
  return { ...root!, final_balance: sumOf(uppermost, 'final_balance'), descendants }
}

export const balanceSheet = figures(
  'modules/ga/reports/balance-sheet',
  async scope => {
    const chart = await statedAccounts(scope)
    return {
      data: {
        assets: sectionOf(chart, 'assets'),
        opponents: sectionOf(chart, 'liabilities'),
        cnpr: sectionOf(chart, 'equity'),
        income: sectionOf(chart, 'income'),
        expenses: sectionOf(chart, 'expenses'),
      },
    }
  },
  forAccountants,
)

export const incomeStatement = figures(
  'modules/ga/reports/income-statement',
  async scope => {
    const used = (await statedAccounts(scope)).filter(({ is_branch, booked }) => is_branch && booked)
    const under = (name: Section) => used.filter(({ section }) => section === name)
    return { data: { incomeAccounts: under('income'), expenseAccounts: under('expenses') } }
  },
  forAccountants,
)
