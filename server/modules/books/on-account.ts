import { roundMoney } from '@contract/money'
import { and, desc, eq, sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { baseCurrency } from '../common/exchange-rates'
import { isWallet, type AccountRow, type Reference } from './accounts'
import { rateAt } from './currency'
import { areFollowed } from './exchange'
import { credit, type Line } from './lines'
import { journalLines, journals } from './tables'
import type { JournalKind } from './titles'

interface Received {
  source: Reference
  kind: JournalKind
  account: AccountRow
  amount: number
  currency: string
  /** The amount in the company's currency. */
  base: number
  date: Date
  /** For money that goes out. */
  isPaidOut?: boolean
  /** The currency is chosen again. */
  isAnew?: boolean
}

/** Whether foreign money plays a part on this account, so that money which names no document is booked apart there. */
export const hasOwnWorth = async (context: Context, account: AccountRow, currency: string) => {
  const base = await baseCurrency(context)
  const isForeign = currency !== base || (account.currency ?? base) !== base
  return isForeign && !isWallet(account) && (await areFollowed(context, [account])).length > 0
}

/**
 * The line for money that names no document, as a credit. It counts in the currency of its customer or supplier, at the
 * rate of its day, unless as much is owed in the currency paid. Once chosen, the currency stays.
 */
export const onAccount = async (context: Context, received: Received): Promise<Line> => {
  const { db } = context
  const { source, kind, account, amount, currency, base, date, isPaidOut, isAnew } = received
  const companys = await baseCurrency(context)
  // In the company's currency it is worth itself, and is booked like any other money.
  const line = credit(account.id, amount, { base, on_account: currency !== companys })

  const { currency_code, currency_rate } = journalLines
  const isItsOwn = and(eq(journals.source_type, source.type), eq(journals.source_id, source.id))
  const [stored] = await db
    .select({ currency: currency_code, rate: currency_rate, date: journals.date })
    .from(journalLines)
    .innerJoin(journals, eq(journals.id, journalLines.journal_id))
    .where(
      and(isItsOwn, eq(journals.kind, kind), eq(journals.currency, currency), eq(journalLines.account_id, account.id)),
    )
    .orderBy(desc(journalLines.on_account))
    .limit(1)
  const isOwedIn = async (unit: string, sum: number) => {
    const balance = sql`coalesce(sum(${journalLines.debit} - ${journalLines.credit}), 0)`.mapWith(Number)
    const [owed] = await db
      .select({ balance })
      .from(journalLines)
      .innerJoin(journals, eq(journals.id, journalLines.journal_id))
      .where(and(eq(journalLines.account_id, account.id), eq(currency_code, unit), sql`(${isItsOwn}) is not true`))
    return (isPaidOut ? -owed.balance : owed.balance) >= sum
  }
  const own = account.currency ?? currency
  // Whoever is kept in the company's currency and does not owe as much there has paid in advance for documents in the one paid.
  const countsInOwn = async () =>
    own !== currency && !(await isOwedIn(currency, amount)) && (own !== companys || (await isOwedIn(own, base)))
  const chosen = (isAnew ? undefined : stored?.currency) ?? ((await countsInOwn()) ? own : currency)
  if (chosen === currency) return line
  if (chosen === companys) return credit(account.id, base, { base, currency: chosen, on_account: true })
  const stands = stored?.currency === chosen && stored.date.getTime() === date.getTime()
  const day = sql`${date.toISOString()}::timestamptz`
  const [{ rate }] = stands
    ? [stored]
    : await db.select({ rate: sql`${rateAt(chosen, companys, day)}`.mapWith(Number) }).from(sql`(select) here`)
  // Without any rate, the whole account is kept in the company's currency.
  return rate ? { ...line, credit: roundMoney(base / rate, chosen), currency: chosen, rate, on_account: true } : line
}
