import { sql, type SQLWrapper } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { onRecordEvent } from '../../core/events'
import { invalid, Refusal } from '../../core/refusal'
import { baseCurrency, rateOn, usualCurrency } from '../common/exchange-rates'
import { currencyExchangeRates } from '../common/tables'
import { settings } from '../settings/tables'
import { holdBooks } from './accounts'
import { journals } from './tables'
import { texts } from './texts'

/** The worth of a unit of a currency at a moment, in SQL. Before its first rate, that one counts. */
export const rateAt = (currency: string, base: string, moment: SQLWrapper) => sql<number | null>`(
  select case when from_currency = ${currency} then rate else round(1 / rate, 8) end from ${currencyExchangeRates}
  where (from_currency, to_currency) in ((${currency}, ${base}), (${base}, ${currency})) and rate > 0
  order by starts_at > ${moment}, abs(extract(epoch from starts_at - ${moment})), id desc limit 1)`

/** The rate of a date; without one nothing can be booked in that currency. */
export const requiredRate = async (context: Context, currency: string, date: Date) => {
  const rate = await rateOn(context, currency, date)
  if (!rate) throw invalid({ currency: texts.no_rate }, texts.no_rate)
  return rate
}

/** For what is in the company's own currency. An order may have been canceled before that was changed. */
export const ownRate = async (context: Context, currency: string) => {
  if (currency !== (await baseCurrency(context))) throw new Refusal(409, texts.former_currency)
  return 1
}

type Counter = (context: Context) => Promise<number>
const waiting: Counter[] = []

/** Counts the documents that are not booked yet, and will be in the company's own currency. */
export const keepsCurrency = (count: Counter) => void waiting.push(count)

// A company that has never named its currency has kept its books in the usual one.
onRecordEvent(async (context, { table, changes }) => {
  if (table !== settings || !changes.app_currency) return
  if ((changes.app_currency[0] || usualCurrency) === (await baseCurrency(context))) return
  await holdBooks(context)
  if (await context.db.$count(journals)) throw invalid({ app_currency: texts.currency_fixed }, texts.currency_fixed)
  for (const count of waiting)
    if (await count(context)) throw invalid({ app_currency: texts.currency_awaited }, texts.currency_awaited)
})
