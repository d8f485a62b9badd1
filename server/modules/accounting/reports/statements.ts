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
 * The chart in its order, or of it those that are `wanted`, with the balances at the end of the period, signed as their
 * section grows. Income and expenses are those of the period; earlier ones have become retained earnings. A tree that
 * members have begun beside the standard ones counts among assets or liabilities, so that the two sides stay equal.
 *
 * Nearly all accounts are leaves, one for each customer, so only what stands above them is followed step by step.
 */
export const statedAccounts = (scope: ReportScope, wanted = sql`true`) =>
  scope.rows(sql<StatedAccount>`
    with recursive mains as (
      select id, array[id] as lineage, code collate "C" as place, (role is null)::int as depth,
        coalesce(role, case when is_debtor then 'assets' else 'liabilities' end) as section
      from ${accounts} where parent_id is null
      union all
      select below.id, lineage || below.id, place || ' ' || below.code, depth + 1, section
      from ${accounts} below join mains on below.parent_id = mains.id where not is_branch
    ), chart as (
      select id, id as main, place, depth, section from mains
      union all
      select leaf.id, mains.id, place || ' ' || leaf.code, depth + 1, section
      from ${accounts} leaf join mains on leaf.parent_id = mains.id where is_branch
    ), closed as (
      select sum(debit - credit) as balance, case when earlier and section in ('income', 'expenses')
        then (select id from ${accounts} where role = 'retainedEarnings') else account_id end as id
      from ${turnovers(scope)} turnovers join chart on chart.id = account_id group by 2
    ), rolled as (
      select above as id, sum(balance) as balance
      from (select main, sum(balance) as balance from closed join chart using (id) group by 1) below
      join mains on mains.id = main, unnest(lineage) above group by 1
      union all
      select id, balance from closed join chart using (id) where main <> id
    ), stated as (
      select id, code, ${accountName(scope.context)} as name, section, depth, is_branch, balance is not null as booked,
        coalesce(balance, 0) * case when section in ('assets', 'expenses') then 1 else -1 end as final_balance, place
      from chart join ${accounts} using (id) left join rolled using (id)
    )
    select id, code, name, section, depth, is_branch, booked, final_balance from stated where ${wanted} order by place`)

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
    const used = await statedAccounts(scope, sql`section in ('income', 'expenses') and is_branch and booked`)
    const under = (name: Section) => used.filter(({ section }) => section === name)
    return { data: { incomeAccounts: under('income'), expenseAccounts: under('expenses') } }
  },
  forAccountants,
)
