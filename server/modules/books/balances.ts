import { decimalsOf, roundMoney } from '@contract/money'
import { and, eq, inArray, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { baseCurrency } from '../common/exchange-rates'
import { withDescendants, type AccountRow } from './accounts'
import { rateAt } from './currency'
import { accounts, journalLines } from './tables'

/**
 * One side of a line in the currency of a statement. Lines in other currencies are converted at the rate of their day.
 */
export const sideIn = (side: 'debit' | 'credit', currency: string, base: string) => {
  const worth = journalLines[`currency_${side}`]
  if (currency === base) return sql<number>`${worth}`
  return sql<number>`case when ${journalLines.currency_code} = ${currency} then ${journalLines[side]}
    else round(${worth} / ${rateAt(currency, base, sql`journal_lines.date`)}, ${sql.raw(String(decimalsOf(currency)))}) end`
}

export interface Totals {
  total_debit: number
  total_credit: number
  /** Above zero on the side on which this kind of account normally grows. */
  total_amount: number
}

/**
 * The totals of accounts including all accounts below them, for the lines that a condition selects. They are in the
 * currency of the account's owner, or else in the company's.
 */
export const totalsOf = async (
  context: Context,
  rows: Pick<AccountRow, 'id' | 'currency' | 'is_debtor'>[],
  lines?: SQL,
): Promise<Totals[]> => {
  const base = await baseCurrency(context)
  const sums = new Map<number, { debit: number; credit: number }>()
  for (const currency of new Set(rows.map(row => row.currency ?? base))) {
    const ids = rows.filter(row => (row.currency ?? base) === currency).map(({ id }) => id)
    const found = await context.db
      .select({
        id: sql<number>`tree.top_id`,
        debit: sql`sum(${sideIn('debit', currency, base)})`.mapWith(Number),
        credit: sql`sum(${sideIn('credit', currency, base)})`.mapWith(Number),
      })
      .from(journalLines)
      .innerJoin(
        sql`${withDescendants(inArray(accounts.id, ids))} tree`,
        and(eq(journalLines.account_id, sql`tree.id`), lines),
      )
      .groupBy(sql`tree.top_id`)
    for (const sum of found) sums.set(sum.id, sum)
  }
  return rows.map(({ id, currency, is_debtor }) => {
    const { debit = 0, credit = 0 } = sums.get(id) ?? {}
    const total_amount = roundMoney(is_debtor ? debit - credit : credit - debit, currency ?? base)
    return { total_debit: debit, total_credit: credit, total_amount }
  })
}

/**
 * Sums over journal lines, by account. The lines are read in the order of their index, which holds their amounts in the
 * company's currency: a hash table of so many sums takes three times as long, and a server that has memory for one would build it.
 */
export const sumsByAccount = (sums: SQL, where: SQL, lines: SQLWrapper = journalLines) => sql`(
  select account_id, ${sums} from (select * from ${lines} where ${where} order by account_id) journal_lines group by 1)`
