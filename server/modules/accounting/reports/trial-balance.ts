import { eq, isNull, sql } from 'drizzle-orm'
import { asId } from '../../../core/query'
import { figures } from '../../../core/report'
import { accountName, withDescendants } from '../../books'
import { accounts } from '../../books/tables'
import { forAccountants, turnovers } from './lines'

interface Sides {
  total_debit: number
  total_credit: number
}

interface TrialAccount {
  id: number
  code: string
  name: string
  is_debtor: boolean
  is_branch: boolean
}

const sides = (when: string) =>
  sql.raw(`jsonb_build_object(
    'total_debit', coalesce(sum(debit${when}), 0), 'total_credit', coalesce(sum(credit${when}), 0))`)

/** One level of the chart. Each account includes everything below it. */
export const trialBalance = figures(
  'modules/ga/reports/accounts-trial-balance',
  async scope => {
    const parent = asId(scope.context.query.account_id)
    const level = parent ? eq(accounts.parent_id, parent) : isNull(accounts.parent_id)
    // Nearly all accounts are leaves, one for each customer. They are found by what they stand under.
    const tree = sql`${withDescendants(level, sql`not below.is_branch`)} tree`
    const below =
      parent && sql`account_id in (select id from ${accounts} where ${level} or parent_id in (select id from ${tree}))`
    return {
      data: {
        accounts: await scope.rows(sql<TrialAccount>`
          select id, code, ${accountName(scope.context)} as name, is_debtor, is_branch from ${accounts}
          where ${level} order by code`),
        balances: await scope.map(sql<{ key: number; value: { startBalance: Sides; finalBalance: Sides } }>`
          select top_id as key, jsonb_build_object('startBalance', ${sides('_before')}, 'finalBalance', ${sides('')}) as value
          from ${turnovers(scope, below || undefined)} join ${accounts} on accounts.id = account_id
          join ${tree} on tree.id = case when ${level} then accounts.id else parent_id end group by 1`),
      },
    }
  },
  forAccountants,
)
