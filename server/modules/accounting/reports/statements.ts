import { groupsOf } from '@contract/groups'
import { exactSum, sumOf } from '@contract/values'
import { inArray, sql, type SQL } from 'drizzle-orm'
import { figures, type ReportScope } from '../../../core/report'
import { accountName, withDescendants, type Role } from '../../books'
import { accounts } from '../../books/tables'
import { forAccountants, turnovers } from './lines'

/** Their balances begin anew with each period; earlier ones have become retained earnings. */
const results: Role[] = ['income', 'expenses']
const growsByDebit: Role[] = ['assets', 'expenses']

interface StatedAccount {
  id: number
  code: string
  name: string
  /** 1 directly under the root of its section. */
  depth: number
  final_balance: number
}

interface BookedAccount extends Pick<StatedAccount, 'id' | 'code' | 'name'> {
  parent_id: number | null
  role: Role | null
  is_debtor: boolean
  /** At the end of the period, above zero where it has been debited more. */
  balance: number
  /** What of it comes from before the period. */
  earlier: number
}

/** All accounts. Leaves that are not `wanted` come as one, without a name, for each main account. */
const bookedAccounts = (scope: ReportScope, wanted?: SQL) => {
  const described = sql`id, code, ${accountName(scope.context)} as name, role`
  const earlier = sql`(coalesce(debit_before, 0) - coalesce(credit_before, 0))`
  const balance = sql`(${earlier} + coalesce(debit, 0) - coalesce(credit, 0))`
  const booked = sql`${accounts} left join ${turnovers(scope)} on account_id = id`
  if (!wanted)
    return scope.rows(sql<BookedAccount>`
      select ${described}, parent_id, is_debtor, ${earlier} as earlier, ${balance} as balance from ${booked}`)
  // The names are joined afterwards, because sorting a hundred thousand accounts by them takes long.
  return scope.rows(sql<BookedAccount>`
    select described.*, parent_id, is_debtor, earlier, balance from (
      select case when not is_branch or role is not null or ${wanted} then id end as own_id, parent_id, is_debtor,
        sum(${earlier}) as earlier, sum(${balance}) as balance
      from ${booked} group by 1, 2, 3
    ) sums left join (select ${described} from ${accounts}) described on id = own_id`)
}

/**
 * The sections of the chart with the balances at the end of the period, signed as each section grows, and all accounts below
 * them in their order, or of the leaves only those that are `wanted`. A tree that members have begun beside the standard ones
 * counts among assets or liabilities, so that the two sides stay equal.
 */
export const statedSections = async (scope: ReportScope, wanted?: SQL) => {
  const below = groupsOf(await bookedAccounts(scope, wanted), ({ parent_id }) => parent_id ?? 'nothing')
  // They are stored nearly in this order, which a database does not notice.
  for (const own of below.values()) own.sort((one, other) => (one.code > other.code ? 1 : -1))
  const roots = below.get('nothing') ?? []
  const leavesOf = (account: BookedAccount): BookedAccount[] => below.get(account.id)?.flatMap(leavesOf) ?? [account]
  const retained = sumOf(roots.filter(({ role }) => results.includes(role!)).flatMap(leavesOf), 'earlier')

  const section = (name: Role) => {
    const descendants: StatedAccount[] = []
    const sign = growsByDebit.includes(name) ? 1 : -1
    const ownBalance = ({ role, balance, earlier }: BookedAccount) => {
      if (results.includes(name)) return exactSum([balance, -earlier])
      return role === 'retainedEarnings' ? exactSum([balance, retained]) : balance
    }
    const state = (account: BookedAccount, depth: number): number => {
      const { id, code, name } = account
      const stated = { id, code, name, depth, final_balance: 0 }
      if (depth) descendants.push(stated)
      const own = below.get(id)
      stated.final_balance = own ? exactSum(own.map(entry => state(entry, depth + 1))) : sign * ownBalance(account)
      return stated.final_balance
    }
    const own = roots.filter(({ role, is_debtor }) => name === (role ?? (is_debtor ? 'assets' : 'liabilities')))
    const final_balance = exactSum(own.map(root => state(root, root.role ? 0 : 1)))
    const { id, code, name: title } = own.find(({ role }) => role)!
    return { id, code, name: title, final_balance, descendants }
  }
  return {
    assets: section('assets'),
    opponents: section('liabilities'),
    cnpr: section('equity'),
    income: section('income'),
    expenses: section('expenses'),
  }
}

export const balanceSheet = figures(
  'modules/ga/reports/balance-sheet',
  async scope => ({ data: await statedSections(scope) }),
  forAccountants,
)

export const incomeStatement = figures(
  'modules/ga/reports/income-statement',
  async scope => {
    const tree = sql`${withDescendants(inArray(accounts.role, results))} tree`
    const used = await scope.rows(sql<Omit<StatedAccount, 'depth'> & { section: string }>`
      select ${accounts.id}, ${accounts.code}, ${accountName(scope.context)} as name, top.role as section,
        (coalesce(debit, 0) - coalesce(credit, 0)) * case top.role when 'income' then -1 else 1 end as final_balance
      from ${turnovers(scope, sql`account_id in (select id from ${tree})`)}
      join ${accounts} on ${accounts.id} = account_id join ${tree} on tree.id = account_id join ${accounts} top on top.id = top_id
      where debit is not null order by ${accounts.code} collate "C"`)
    const under = (section: string) => used.filter(account => account.section === section)
    return { data: { incomeAccounts: under('income'), expenseAccounts: under('expenses') } }
  },
  forAccountants,
)
