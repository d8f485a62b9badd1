import { modelClass } from '@contract/models'
import { exactSum } from '@contract/values'
import { and, eq, sql } from 'drizzle-orm'
import { keysToSeeAll } from '../../../core/access'
import { paged, paging } from '../../../core/answers'
import { among } from '../../../core/columns'
import type { Context } from '../../../core/context'
import { asId } from '../../../core/query'
import { notFound } from '../../../core/refusal'
import { figures, report, type ReportScope } from '../../../core/report'
import { reportScope, type Part } from '../../../core/report-scope'
import { inWorkingBranch } from '../../../core/resource'
import { users } from '../../auth/tables'
import { userName } from '../../auth/users'
import { existingAccount, statementOf, totalsOf, type Totals } from '../../books'
import { accounts, journalLines } from '../../books/tables'
import { ofCustomer } from '../../customers/report-filters'
import { customers } from '../../customers/tables'
import { amountColumn, forReaders, momentColumn, total } from './frame'

// These balances come from the journals, so they include opening balances and entries by hand. An account counts for
// the member who looks after the customer.

const isSeen = (scope: ReportScope) => sql`${scope.member(customers.member_id)} and ${scope.filtered(customers)}`

const byAccount = (scope: ReportScope) => sql`(
  select account_id, sum(currency_debit) as debit, sum(currency_credit) as credit, max(created_at) as booked_at
  from ${journalLines}
  where ${scope.branch(journalLines.branch_id)}
    and account_id in (select id from ${accounts} where targetable_type = ${modelClass.customer})
  group by 1) sides
  join ${accounts} on ${accounts.id} = account_id join ${customers} on ${customers.id} = targetable_id
  left join ${users} on ${users.id} = ${customers.user_id}
  where ${isSeen(scope)} and ${ofCustomer(scope)}`

interface Balance {
  account_id: number
  targetable: { id: number; company_name: string; currency: string | null; user: { name: string } | null }
  /** In the company's currency. */
  base: Totals
  base_amount: number
  updated_at: string
}

/** The totals of each account, in its customer's currency. */
const inOwnCurrency = async (context: Context, rows: Balance[]) => {
  const ids = rows.filter(({ targetable }) => targetable.currency).map(({ account_id }) => account_id)
  const found = await context.db.select().from(accounts).where(among(accounts.id, ids))
  const totals = await totalsOf(context, found, inWorkingBranch(context, journalLines.branch_id))
  const byId = new Map(found.map(({ id }, index) => [id, totals[index]]))
  return rows.map(({ account_id, base }) => byId.get(account_id) ?? base)
}

const own = (side: keyof Totals) => (_context: Context, _rows: Balance[], records: { own: Totals }[]) =>
  records.map(record => record.own[side])

export const balances = report(
  'modules/invoices/reports/balances',
  scope => sql<Balance>`
    select account_id, booked_at as updated_at, debit - credit as base_amount,
      jsonb_build_object('total_debit', debit, 'total_credit', credit, 'total_amount', debit - credit) as base,
      jsonb_build_object('id', ${customers.id}, 'company_name', company_name, 'currency', ${accounts.currency}, 'user',
        case when ${users.id} is not null then jsonb_build_object('name', ${userName}) end
      ) as targetable
    from ${byAccount(scope)}`,
  {
    ...forReaders,
    rows: 'records',
    sort: ['base_amount', 'account_id'],
    fields: {
      own: inOwnCurrency,
      total_credit: own('total_credit'),
      total_debit: own('total_debit'),
      total_amount: own('total_amount'),
    },
    extra: async scope => ({
      totals: await scope.row(sql<Totals>`
        select ${total(sql`credit`)} as total_credit, ${total(sql`debit`)} as total_debit,
          ${total(sql`debit - credit`)} as total_amount
        from ${byAccount(scope)}`),
    }),
    sheet: [
      { key: 'targetable', label: 'customer' },
      amountColumn('total_credit', 'credit'),
      amountColumn('total_debit', 'debit'),
      amountColumn('total_amount', 'balance'),
      { key: 'targetable.currency', label: 'currency' },
      momentColumn('updated_at'),
    ],
  },
)

const statement = async (scope: ReportScope, page: Part = paging(scope.context)) => {
  const { context } = scope
  const id = asId(context.params.customer)
  const passes = (asked: ReportScope) => context.db.$count(customers, and(eq(customers.id, id!), isSeen(asked)))
  if (!id || !(await passes(reportScope({ ...context, query: {} }, keysToSeeAll('invoices'))))) throw notFound()
  const account = (await passes(scope)) && (await existingAccount(context, { type: modelClass.customer, id }))
  if (!account) return { startBalance: 0, transactions: paged([], 0, page) }

  const counted = scope.branch(journalLines.branch_id)
  const listed = scope.during(journalLines.date)
  const { startBalance, transactions } = await statementOf(context, account, { counted, listed, page })
  if (transactions.total) return { startBalance, transactions }
  // A period without lines still has an opening balance.
  const [before] = await totalsOf(context, [account], and(counted, scope.before(journalLines.date)))
  return { startBalance: before.total_amount, transactions }
}

export const balanceTransactions = figures(
  'modules/invoices/reports/{customer}/balance-transactions',
  scope => statement(scope),
  {
    ...forReaders,
    async sheet(scope, part) {
      const { startBalance, transactions } = await statement(scope, part)
      let balance = startBalance
      return {
        columns: [
          { key: 'date' },
          { key: 'journal.notes', label: 'transaction' },
          ...['debit', 'credit', 'balance'].map(key => amountColumn(key, key)),
          { key: 'currency_code', label: 'currency' },
        ],
        rows: transactions.data.map(line => ({
          ...line,
          balance: (balance = exactSum([balance, line.debit, -line.credit])),
        })),
      }
    },
  },
)
