import { minorUnits } from '@contract/money'
import { and, eq, ne, not, sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { rateAt } from './currency'
import { isDifference } from './exchange-journals'
import { nothing, together, worthBeside, type Money } from './foreign-worth'
import { fromMinor } from './lines'
import { journalLines, journals } from './tables'

/**
 * Finds out what lines in other currencies count in the account's own, from a moment on. They are converted at the rate of
 * their day, and what they settle counts as much as it did before. So a pound that was owed and paid leaves nothing, and a
 * day that is over stays as it was. Returns false if there is no rate by which to convert them.
 */
export const countInAccount = async (
  { db }: Context,
  { id, currency }: { id: number; currency: string },
  since: Date,
  base: string,
) => {
  const moment = sql`${since.toISOString()}::timestamptz`
  const { currency_code: code, account_amount: counted, date } = journalLines
  const others = and(eq(journalLines.account_id, id), ne(code, currency))
  const amount = sql`${journalLines.debit} - ${journalLines.credit}`
  const earlier = await db
    .select({
      code,
      amount: sql`sum(${amount})`.mapWith(Number),
      worth: sql`coalesce(sum(${counted}), 0)`.mapWith(Number),
    })
    .from(journalLines)
    .where(and(others, sql`${date} < ${moment}`))
    .groupBy(code)
  const lines = await db
    .select({
      id: journalLines.id,
      code,
      counted,
      amount: sql`${amount}`.mapWith(Number),
      worth: sql<string | null>`(${journalLines.currency_debit} - ${journalLines.currency_credit})
        / ${rateAt(currency, base, date)}`,
    })
    .from(journalLines)
    .innerJoin(journals, eq(journals.id, journalLines.journal_id))
    .where(and(others, sql`${date} >= ${moment}`, not(isDifference)))
    .orderBy(date, journals.id, journalLines.id)

  const inMinor = (code: string, { amount, worth }: Money): Money => ({
    amount: minorUnits(amount, code),
    worth: minorUnits(worth, currency),
  })
  const held = new Map(earlier.map(row => [row.code, inMinor(row.code, row)]))
  const changed = []
  for (const line of lines) {
    if (line.worth === null) return false
    const before = held.get(line.code) ?? nothing
    const move = inMinor(line.code, { amount: line.amount, worth: Number(line.worth) })
    const worth = worthBeside(before, move)
    held.set(line.code, together(before, { ...move, worth }))
    const now = fromMinor(worth, currency)
    if (now !== line.counted) changed.push({ id: line.id, now })
  }
  if (changed.length)
    await db
      .update(journalLines)
      .set({ account_amount: sql`given.now` })
      .from(sql`jsonb_to_recordset(${JSON.stringify(changed)}::text::jsonb) given (id int, now numeric)`)
      .where(eq(journalLines.id, sql`given.id`))
  return true
}
