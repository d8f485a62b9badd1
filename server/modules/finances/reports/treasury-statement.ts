/*
 * Builds the statement of one treasury, both as a page of lines and as a sheet with a running
 * balance. The query names the treasury, its account is looked up, and the account's lines are
 * split by date into those before the period and those within it. The totals of both parts and the
 * page of lines come from the books, and the notes of the source documents are added afterwards.
 * The sheet uses the same statement and only works out the balance after each line.
 */
import { modelClass } from '@contract/models'
import { decimalsOf } from '@contract/money'
import { exactSum } from '@contract/values'
import { and, eq, inArray, not, or } from 'drizzle-orm'
import { paging } from '../../../core/answers'
import type { Context } from '../../../core/context'
import { record } from '../../../core/record'
import { figures, type ReportScope } from '../../../core/report'
import type { Part } from '../../../core/report-scope'
import { fieldLabel } from '../../../core/texts'
import { statementOf, totalsOf } from '../../books'
import { journalLines, treasuries } from '../../books/tables'
import { expenses, payments, revenues } from '../../payments/tables'
import { askedAccount, forTreasurers, isOpening } from './wallets'

const noted = { [modelClass.gfRevenue]: revenues, [modelClass.gfExpense]: expenses, [modelClass.gfPayment]: payments }

type Sourced = { journal: { source_type: string | null; source_id: number | null } | null }

/** Adds the notes that members have written on the revenue, expense or payment of each line. */
const withSources = async <Line extends Sourced>({ db }: Context, lines: Line[]) => {
  // Keyed by type and id together, because a revenue and an expense can have the same id.
  const sources = new Map<string, { notes: string | null }>()
  for (const [type, table] of Object.entries(noted)) {
    const ids = lines.flatMap(({ journal }) => (journal?.source_type === type ? [journal.source_id!] : []))
    // Without lines of this type there is nothing to look up, so the query is saved.
    if (!ids.length) continue
    const found = await db.select({ id: table.id, notes: table.notes }).from(table).where(inArray(table.id, ids))
    for (const source of found) sources.set(`${type} ${source.id}`, source)
  }
  // The order of the lines stays as it was, which the running balance of the sheet depends on. A
  // line from another source, such as an opening balance, gets null as its source.
  return lines.map(line => {
    const journal = line.journal as NonNullable<Line['journal']>
    return {
      ...line,
      journal: { ...journal, source: sources.get(`${journal.source_type} ${journal.source_id}`) ?? null },
    }
  })
}

const statement = async (scope: ReportScope, page: Part) => {
  const { context } = scope
  const account = await askedAccount(scope, modelClass.treasury, 'treasury_id')
  const [before, listed] = [scope.before(journalLines.date), scope.during(journalLines.date)]
  const { balance, startBalance, transactions } = await statementOf(context, account, { listed, page })
  const [earlier] = await totalsOf(context, [account], before)
  const [finalBalanceStatement] = await totalsOf(context, [account], listed)

  // If there is no balance before the period, the page subtracts the opening balance from the period's debits. So this
  // is true only if those debits contain it.
  const outside = or(before, and(isOpening, not(scope.until(journalLines.date))))
  // For a treasury opened on 1 February, the opening line is outside January, so the count is 1
  // and the start is '0.00'. From 1 January to 2 March nothing is outside, so the count is 0 and
  // the start is null.
  const hasStart = await context.db.$count(journalLines, and(eq(journalLines.account_id, account.id), outside))
  // A page without lines has no start balance of its own, so the total before the period stands in
  // for it.
  return {
    transactions: {
      startBalance: transactions.data.length ? startBalance : earlier.total_amount,
      transactions: { ...transactions, data: await withSources(context, transactions.data) },
    },
    account: balance,
    finalBalanceStatement,
    finalStartBalance: hasStart ? earlier.total_amount.toFixed(decimalsOf(account.currency)) : null,
    treasury: (await record(treasuries).find(context, account.targetable_id))!,
  }
}

export const treasuryStatement = figures(
  'modules/general-finances/reports/treasury-statement',
  scope => statement(scope, paging(scope.context)),
  {
    ...forTreasurers,
    async sheet(scope, part) {
      const { startBalance, transactions } = (await statement(scope, part)).transactions
      // Each line depends on the balance left by the one before: 1200.10 with a credit of 1200.10
      // gives 0, and a debit of 70 then gives 70.
      let balance = startBalance
      const lines = transactions.data.map(line => {
        balance = exactSum([balance, line.debit, -line.credit])
        return { ...line, transaction: line.journal.notes, balance }
      })
      // This first row has no id, date or amounts of its own. It shows the balance from which the
      // rows below continue.
      const opening = { transaction: fieldLabel(scope.context.locale, 'balance_before'), balance: startBalance }
      return {
        columns: [
          { key: 'id' },
          { key: 'date' },
          { key: 'transaction' },
          { key: 'debit', amount: true },
          { key: 'credit', amount: true },
          { key: 'balance', amount: true },
          { key: 'journal.source.notes', label: 'statement' },
        ],
        rows: [opening, ...lines],
      }
    },
  },
)
