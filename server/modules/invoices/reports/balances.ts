/*
 * Shows what customers owe by the journals, once as a list of accounts and once as the statement
 * of one customer. For the list, byAccount gives ids and sums, and the report's fields then build
 * on each other: party loads the customer, own needs the currency in party, and the small pickers
 * read from both. The statement first checks whether the customer may be opened at all, then takes
 * lines and opening balance from the books.
 */
import { modelClass } from '@contract/models'
import { exactSum } from '@contract/values'
import { and, eq, sql, type SQL } from 'drizzle-orm'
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
import { existingAccount, statementOf, sumsByAccount, totalsOf, type Totals } from '../../books'
import { accounts, journalLines } from '../../books/tables'
import { ofCustomer } from '../../customers'
import { customers } from '../../customers/tables'
import { byLedMembers, withinFilters } from '../../team/access'
import { amountColumn, forReaders } from './frame'

// These balances come from the journals, so they include opening balances and entries by hand. An account counts for
// the member who looks after the customer.

const isSeen = (scope: ReportScope) => sql`${scope.member(customers.member_id)} and ${scope.filtered(customers)}`

/** All amounts are in the company's currency. */
interface Balance {
  account_id: number
  debit: number
  credit: number
  /**
   * Debits less credits: 500 and 200 give 300 owed, and a customer with money to his credit is
   * below zero.
   */
  base_amount: number
}

/**
 * The branch condition goes into the inner sum, as single journal lines are out of reach after it.
 * Both joins are inner, so accounts of anything but a customer drop out. No period is passed on to
 * the sums.
 */
const byAccount = (scope: ReportScope) => {
  const sums = sql`sum(currency_debit) as debit, sum(currency_credit) as credit`
  return sql<Balance>`
    select account_id, debit, credit, debit - credit as base_amount
    from ${sumsByAccount(sums, scope.branch(journalLines.branch_id))} sides
    join ${accounts} on ${accounts.id} = account_id and targetable_type = ${modelClass.customer}
    join ${customers} on ${customers.id} = targetable_id
    where ${isSeen(scope)} and ${ofCustomer(scope)}`
}

interface Party {
  /**
   * The currency is null for an account without its own, and inOwnCurrency then keeps the
   * company's sums.
   */
  targetable: { id: number; company_name: string; currency: string | null; user: { name: string } | null }
  updated_at: string
}

/**
 * Loads the customers of all rows with one query. The result is keyed by account id and then put
 * in the order of the rows, because fields answer by position.
 */
const partiesOf = async (context: Context, rows: Balance[]) => {
  const scope = reportScope(context, [])
  const found = await scope.keyed(
    sql<Party & { id: number }>`
      select ${accounts.id}, jsonb_build_object(
          'id', ${customers.id}, 'company_name', company_name, 'currency', ${accounts.currency}, 'user',
          case when ${users.id} is not null then jsonb_build_object('name', ${userName}) end) as targetable,
        (select max(created_at) from ${journalLines} where account_id = ${accounts.id} and ${scope.branch(journalLines.branch_id)}) as updated_at
      from ${accounts} join ${customers} on ${customers.id} = targetable_id left join ${users} on ${users.id} = ${customers.user_id}
      where ${among(
        accounts.id,
        rows.map(({ account_id }) => account_id),
      )}`,
    'id',
  )
  return rows.map(({ account_id }): Party => found[account_id])
}

/** The totals of each account in the currency of its customer. */
const inOwnCurrency = async (context: Context, rows: Balance[], records: { party: Party }[]) => {
  // The records run parallel to the rows, so the same index gives the party of a row. Accounts
  // without a currency are left out and take the fallback below.
  const ids = rows.filter((_, index) => records[index].party.targetable.currency).map(({ account_id }) => account_id)
  const found = await context.db.select().from(accounts).where(among(accounts.id, ids))
  const totals = await totalsOf(context, found, inWorkingBranch(context, journalLines.branch_id))
  // The accounts come back in no certain order. Totals are matched to them by index here, and to
  // the rows by id afterwards.
  const byId = new Map(found.map(({ id }, index) => [id, totals[index]]))
  return rows.map(({ account_id, debit, credit, base_amount }): Totals => {
    return byId.get(account_id) ?? { total_debit: debit, total_credit: credit, total_amount: base_amount }
  })
}

const targetable = (_context: Context, _rows: Balance[], records: { party: Party }[]) =>
  records.map(({ party }) => party.targetable)
const updatedAt = (_context: Context, _rows: Balance[], records: { party: Party }[]) =>
  records.map(({ party }) => party.updated_at)
const own = (side: keyof Totals) => (_context: Context, _rows: Balance[], records: { own: Totals }[]) =>
  records.map(record => record.own[side])

export const balances = report('modules/invoices/reports/balances', byAccount, {
  ...forReaders,
  rows: 'records',
  sort: ['base_amount', 'account_id'],
  fields: {
    party: partiesOf,
    targetable,
    updated_at: updatedAt,
    own: inOwnCurrency,
    total_credit: own('total_credit'),
    total_debit: own('total_debit'),
    total_amount: own('total_amount'),
  },
  sums: ['debit', 'credit', 'base_amount'],
  // The totals add up the company's currency, not the figures shown in the rows. An account in
  // another currency may show 100 while its 5000 in the company's currency go in here.
  extra: (_scope, _rows, _shown, { debit, credit, base_amount }) => ({
    totals: { total_debit: debit, total_credit: credit, total_amount: base_amount } satisfies Totals,
  }),
  sheet: [
    { key: 'targetable', label: 'customer' },
    amountColumn('total_credit', 'credit'),
    amountColumn('total_debit', 'debit'),
    amountColumn('total_amount', 'balance'),
    { key: 'targetable.currency', label: 'currency' },
    { key: 'updated_at' },
  ],
})

/**
 * A customer that the member may not open counts as not found. One that he may open, but that the
 * report's own scope leaves out or that has no account, gets an empty statement instead of an
 * error.
 */
const statement = async (scope: ReportScope, page: Part = paging(scope.context)) => {
  const { context } = scope
  const id = asId(context.params.customer)
  const passes = (where?: SQL) => context.db.$count(customers, and(eq(customers.id, id!), where))
  const led = byLedMembers(context, customers.member_id, keysToSeeAll('invoices'))
  if (!id || !(await passes(and(led, withinFilters(context, customers))))) throw notFound()
  const account = (await passes(isSeen(scope))) && (await existingAccount(context, { type: modelClass.customer, id }))
  if (!account) return { startBalance: 0, transactions: paged([], 0, page) }

  // The first condition picks the lines that make up the balance, the second limits the list to
  // the period.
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
      // Runs along with the rows, so they have to be in order: from 100, a debit of 50 gives 150,
      // and a credit of 30 after it gives 120.
      let balance = startBalance
      return {
        columns: [
          { key: 'date' },
          { key: 'journal.notes', label: 'transaction' },
          ...(['debit', 'credit', 'balance'] as const).map(key => amountColumn(key, key)),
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
