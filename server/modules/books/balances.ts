import { roundMoney } from '@contract/money'
import { and, eq, inArray, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { baseCurrency } from '../common/exchange-rates'
import { withDescendants, type AccountRow } from './accounts'
import { accounts, journalLines } from './tables'

type Side = 'debit' | 'credit'

/** One side of a line in the currency of a statement, which is that of the account or the company's. */
export const sideIn = (side: Side, currency: string, base: string) => {
  const { currency_code, account_amount } = journalLines
  if (currency === base) return sql<number>`${journalLines[`currency_${side}`]}`
  const counted = side === 'debit' ? sql`${account_amount}` : sql`-${account_amount}`
  return sql<number>`(case when ${currency_code} = ${currency} then ${journalLines[side]} else greatest(${counted}, 0) end)`
}

/**
 * Leaves out lines that correct only what an account is worth in the company's currency, where a statement is in another
 * one.
 */
export const movesIn = (currency: string, base: string) =>
  currency === base
    ? undefined
    : sql`(${journalLines.currency_code} <> ${currency} or ${journalLines.debit} + ${journalLines.credit} > 0)`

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
    const sumOf = (side: Side) => sql`sum(${sideIn(side, currency, base)})`.mapWith(Number)
    const ids = rows.filter(row => (row.currency ?? base) === currency).map(({ id }) => id)
    const found = await context.db
      .select({
        id: sql<number>`tree.top_id`,
        debit: sumOf('debit'),
        credit: sumOf('credit'),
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
    const [total_debit, balance] = [debit, debit - credit].map(amount => roundMoney(amount, currency ?? base))
    const total_credit = roundMoney(total_debit - balance, currency ?? base)
    return { total_debit, total_credit, total_amount: is_debtor ? balance : -balance }
  })
}

/**
 * Sums over journal lines, by account. The lines are read in the order of their index, which holds their amounts in the
 * company's currency: a hash table of so many sums takes three times as long, and a server that has memory for one would build it.
 */
export const sumsByAccount = (sums: SQL, where: SQL, lines: SQLWrapper = journalLines) => sql`(
  select account_id, ${sums} from (select * from ${lines} where ${where} order by account_id) journal_lines group by 1)`
