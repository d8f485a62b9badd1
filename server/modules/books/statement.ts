import { roundMoney } from '@contract/money'
import { and, eq, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import { paged, paging } from '../../core/answers'
import type { Context } from '../../core/context'
import { localTime } from '../../core/dates'
import { one, record } from '../../core/record'
import { baseCurrency } from '../common/exchange-rates'
import type { AccountRow } from './accounts'
import { movesIn, sideIn, totalsOf } from './balances'
import { journalHead, withTotals } from './record'
import { journalLines } from './tables'

const transactionRecord = record(journalLines, { journal: one('journal_id', () => journalHead) })

interface Narrowing {
  /** Which lines count at all, such as those of a branch. */
  counted?: SQL
  /** Which of these are listed, such as those of a period. */
  listed?: SQL
  page?: ReturnType<typeof paging>
}

/**
 * Many documents have only a day and no time. Within a day, lines are sorted by the order in which they were entered.
 */
export const lineOrder = (context: Context, date: SQLWrapper = journalLines.date) =>
  sql`${localTime(context, date)}::date, journal_id`

/** One page of an account's lines in its owner's currency, the oldest first, with the balance before the first line. */
export const statementOf = async (context: Context, account: AccountRow, narrowing: Narrowing = {}) => {
  const { db } = context
  const { counted, listed, page = paging(context) } = narrowing
  const base = await baseCurrency(context)
  const currency = account.currency ?? base
  const where = and(eq(journalLines.account_id, account.id), counted, listed, movesIn(currency, base))
  const inCurrency = (side: 'debit' | 'credit') => sql`${sideIn(side, currency, base)}`.mapWith(Number)
  const rows = await db
    .select({
      line: journalLines,
      debit: inCurrency('debit'),
      credit: inCurrency('credit'),
    })
    .from(journalLines)
    .where(where)
    .orderBy(lineOrder(context), journalLines.id)
    .limit(page.per_page)
    .offset(page.offset)

  const first = rows[0]?.line
  const earlier =
    first &&
    sql`(${lineOrder(context)}, ${journalLines.id}) < (
      select ${lineOrder(context, sql`first.date`)}, id from journal_lines first where id = ${first.id})`
  const [balance] = await withTotals(context, [account], counted)
  const [before] = earlier ? await totalsOf(context, [account], and(counted, earlier)) : []
  const lines = rows.map(({ line, ...sides }) => ({ ...line, ...sides, currency_code: currency }))
  return {
    balance,
    startBalance: roundMoney(before?.total_amount ?? 0, currency),
    transactions: paged(await transactionRecord.complete(context, lines), await db.$count(journalLines, where), page),
  }
}
