import { sumOf } from '@contract/values'
import { sql } from 'drizzle-orm'
import { figures, type ReportScope } from '../../../core/report'
import { accountName } from '../../books'
import { accounts, journalLines } from '../../books/tables'
import { bookedLines, forAccountants } from './lines'

type Section = 'assets' | 'liabilities' | 'equity' | 'income' | 'expenses'

interface StatedAccount {
  id: number
  code: string
  name: string
  section: Section
  /** 1 is directly below the root of its section. */
  depth: number
  is_branch: boolean
  /** Whether there are entries on it or on an account below it. */
  booked: boolean
  final_balance: number
}

/**
 * The chart of accounts in its order, or only the `wanted` accounts, with their balances at the end of the period. Amounts
 * are above zero on the side on which their section normally grows. Income and expenses count only for the period; earlier
 * ones have become retained earnings. A separate tree that members have started counts among assets or liabilities, so that
 * both sides stay equal.
 *
 * Nearly all accounts have no sub-accounts, such as one for each customer, so only those above them are processed step by
 * step.
 */
export const statedAccounts = (scope: ReportScope, wanted = sql`true`) => {
  const earlier = scope.before(journalLines.date)
  const balance = sql`sum(currency_debit - currency_credit)`
  return scope.rows(sql<StatedAccount>`
    with recursive mains as (
      select id, array[id] as lineage, code collate "C" as place, (role is null)::int as depth,
        coalesce(role, case when is_debtor then 'assets' else 'liabilities' end) as section
      from ${accounts} where parent_id is null
      union all
      select below.id, lineage || below.id, place || ' ' || below.code, depth + 1, section
      from ${accounts} below join mains on below.parent_id = mains.id where not is_branch
    ), booked as (
      select account_id, ${balance} as balance, ${balance} filter (where ${earlier}) as before,
        bool_or(not ${earlier}) as lately
      from ${bookedLines(scope)} where ${scope.until(journalLines.date)} group by 1
    ), chart as (
      select account.id, mains.id as main, account.id = mains.id as is_main, code, name, role, is_branch, section, lately,
        case when account.id = mains.id then place else place || ' ' || code end as place,
        case when account.id = mains.id then depth else depth + 1 end as depth,
        coalesce(balance, 0) as balance, case when section in ('income', 'expenses') then coalesce(before, 0) else 0 end as closed
      from ${accounts} account
      join mains on mains.id = case when is_branch and parent_id is not null then parent_id else account.id end
      left join booked on account_id = account.id
    ), own as (
      select *, balance - closed
        + case when role = 'retainedEarnings' then (select sum(closed) from chart) else 0 end as moved from chart
    ), rolled as (
      select above, sum(moved) as balance from (select main, sum(moved) as moved from own group by 1) below
      join mains on id = main, unnest(lineage) above group by 1
    ), stated as (
      select id, code, name, section, depth, is_branch, coalesce(lately, false) as booked, place,
        case when is_main then rolled.balance else moved end
          * case when section in ('assets', 'expenses') then 1 else -1 end as final_balance
      from own left join rolled on is_main and above = id
    )
    select id, code, ${accountName(scope.context)} as name, section, depth, is_branch, booked, final_balance
    from stated accounts where ${wanted} order by place`)
}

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
