import { and, eq, gt, or, sql, type SQLWrapper } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { onEventOf, onRecordEvent } from '../../core/events'
import { invalid, Refusal } from '../../core/refusal'
import { filled } from '../../core/texts'
import { baseCurrency, rateOn, usualCurrency } from '../common/exchange-rates'
import { currencyExchangeRates } from '../common/tables'
import { settings } from '../settings/tables'
import { holdBooks } from './accounts'
import { accounts, journals } from './tables'
import { texts } from './texts'

/** SQL for the value of one unit of a currency at a moment. Before the first rate, the first rate applies. */
export const rateAt = (currency: string, base: string, moment: SQLWrapper) => sql<number | null>`(
  select case when from_currency = ${currency} then rate else round(1 / rate, 8) end from ${currencyExchangeRates}
  where (from_currency, to_currency) in ((${currency}, ${base}), (${base}, ${currency})) and rate > 0
  order by starts_at > ${moment}, abs(extract(epoch from starts_at - ${moment})), id desc limit 1)`

/** The exchange rate on a date. Without a rate, nothing can be booked in that currency. */
export const requiredRate = async (context: Context, currency: string, date: Date) => {
  const rate = await rateOn(context, currency, date)
  if (!rate) throw invalid({ currency: texts.no_rate }, texts.no_rate)
  return rate
}

/** Whether the company knows what a currency is worth, or ever was. */
export const hasRate = async ({ db }: Pick<Context, 'db'>, currency: string) => {
  const { from_currency, to_currency, rate } = currencyExchangeRates
  const base = await baseCurrency({ db })
  if (currency === base) return true
  const pairs = or(
    and(eq(from_currency, currency), eq(to_currency, base)),
    and(eq(from_currency, base), eq(to_currency, currency)),
  )
  return (await db.$count(currencyExchangeRates, and(pairs, gt(rate, 0)))) > 0
}

/**
 * The rate for a document in the company's own currency. A document that was canceled before the company changed its
 * currency may still have the old one.
 */
export const ownRate = async (context: Context, currency: string) => {
  if (currency !== (await baseCurrency(context))) throw new Refusal(409, texts.former_currency)
  return 1
}

type Counter = (context: Context) => Promise<number>
const waiting: Counter[] = []

/**
 * Adds a function that counts documents which are not booked yet but will be, in the company's currency. While there
 * are any, that currency cannot change.
 */
export const keepsCurrency = (count: Counter) => void waiting.push(count)

// A company that has never chosen a currency has kept its books in the default one.
onRecordEvent(async (context, { table, changes }) => {
  if (table !== settings || !changes.app_currency) return
  if ((changes.app_currency[0] || usualCurrency) === (await baseCurrency(context))) return
  await holdBooks(context)
  if (await context.db.$count(journals)) throw invalid({ app_currency: texts.currency_fixed }, texts.currency_fixed)
  for (const count of waiting)
    if (await count(context)) throw invalid({ app_currency: texts.currency_awaited }, texts.currency_awaited)
})

// Without any rate, nobody could say what is owed in that currency.
onEventOf(currencyExchangeRates, async ({ db }, { name, record, changes }) => {
  if (name === 'created') return
  const { from_currency = [record.from_currency], to_currency = [record.to_currency] } = changes
  for (const currency of [from_currency[0], to_currency[0]] as string[]) {
    if (await hasRate({ db }, currency)) continue
    const inUse =
      (await db.$count(accounts, eq(accounts.currency, currency))) ||
      (await db.$count(journals, eq(journals.currency, currency)))
    if (inUse) throw new Refusal(409, filled(texts.rate_in_use, { currency }))
  }
})
