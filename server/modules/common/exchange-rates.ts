import { valueCasts } from '@contract/values'
import { and, desc, eq, gt, lte, or } from 'drizzle-orm'
import { readOnce, type Context } from '../../core/context'
import { asBorder, asDay, now, today } from '../../core/dates'
import { get } from '../../core/endpoint'
import { record, type RecordFrom } from '../../core/record'
import { invalid, notFound, type FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { currencies } from '../central/tables'
import { filled } from '../../core/texts'
import { settingValue } from '../settings/values'
import { currencyExchangeRates as rates } from './tables'
import { texts } from './texts'

const path = 'modules/common/resources/currency-exchange-rates'
const right = 'common_modify_currency_exchange_rates'

const exchangeRateRecord = record(rates)
export type ExchangeRate = RecordFrom<typeof exchangeRateRecord>

export const isCurrency = async ({ db }: Pick<Context, 'db'>, code: string) =>
  (await readOnce(db, 'currencies', () => db.select({ code: currencies.code }).from(currencies))).some(
    currency => currency.code === code,
  )

export const usualCurrency = 'EGP'

/** Once chosen, the currency hardly ever changes, so each transaction reads it only once. */
const namedCurrency = new WeakMap<Context['db'], string>()

/** The company's own currency. */
export const baseCurrency = async ({ db }: Pick<Context, 'db'>) => {
  const named = namedCurrency.get(db) || (await settingValue<string>({ db }, 'general', 'app_currency'))
  namedCurrency.set(db, named)
  return named || usualCurrency
}

type Rate = typeof rates.$inferSelect

/** The smallest rate that the column can hold. Anything less would be stored as 0. */
const smallestRate = 1e-8

const check = async (context: Context, values: Partial<Rate>, before?: Rate) => {
  const errors: FieldErrors = {}
  const { from_currency, to_currency, rate = 0 } = { ...before, ...values }
  if (from_currency === to_currency) errors.to_currency = 'only_once'
  for (const field of ['from_currency', 'to_currency'] as const) {
    const code = values[field]
    if (code !== undefined && !(await isCurrency(context, code))) errors[field] = 'wrong'
  }
  if (rate < smallestRate) errors.rate = 'above_zero'
  return errors
}

type Asker = Pick<Context, 'db' | 'timeZone' | 'backdated'>

const between = (one: string, other: string) => and(eq(rates.from_currency, one), eq(rates.to_currency, other))

/** The newest rate between two currencies at a moment. A rate that was entered in the other direction is inverted. */
const rateInForce = async (context: Asker, from: string, to: string, when: Date | string) => {
  const named = asBorder(when, context, true)
  if (!named) throw invalid({ date: 'wrong' })
  // A document dated today gets the present rate, even if only its day is known.
  const moment = asDay(named, context) === today(context) ? now(context) : named
  const [found] = await context.db
    .select({ id: rates.id, from_currency: rates.from_currency, rate: rates.rate, starts_at: rates.starts_at })
    .from(rates)
    .where(and(or(between(from, to), between(to, from)), gt(rates.rate, 0), lte(rates.starts_at, moment)))
    .orderBy(desc(rates.starts_at), desc(rates.id))
    .limit(1)
  if (!found) return null
  const rate = found.from_currency === from ? found.rate : valueCasts.number(1 / found.rate, 8)
  return { ...found, from_currency: from, to_currency: to, rate }
}

/**
 * What one unit of a currency is worth in the company's currency, at a moment or at the end of a day ("2026-03-31"). 1
 * for the company's own currency; null if there was no rate yet.
 */
export const rateOn = async (context: Asker, currency: string, when: Date | string = new Date()) => {
  const base = await baseCurrency(context)
  return currency === base ? 1 : ((await rateInForce(context, currency, base, when))?.rate ?? null)
}

const noRate = (currency: string) => filled(texts.no_rate, { currency })

/**
 * The reason why an account cannot change to this currency: without an exchange rate its balance would be shown as
 * zero, whatever is owed.
 */
export const faultOfCurrency = async (context: Context, currency: string, before?: { currency: string | null }) => {
  if (!(await isCurrency(context, currency))) return 'wrong'
  if (!before || currency === before.currency) return
  const base = await baseCurrency(context)
  const known = or(between(currency, base), between(base, currency))
  if (currency !== base && !(await context.db.$count(rates, known))) return noRate(currency)
}

/** A typed rate may differ from that of its day by a tenth. */
const freedom = 0.1

/**
 * Whoever may not set the company's rates types none that is far from the rate of the day: a sale would be worth a
 * thousand times its price. Where no rate is known, any may be typed, and a document keeps the one it has.
 */
export const checkTypedRate = async (
  context: Context,
  { currency, currency_rate }: { currency: string; currency_rate: number },
  before?: { currency: string; currency_rate: number },
  date?: Date | string,
) => {
  if (context.can(right) || (currency === before?.currency && currency_rate === before.currency_rate)) return
  const known = await rateOn(context, currency, date)
  if (known && Math.abs(currency_rate / known - 1) > freedom)
    throw invalid({ currency_rate: filled(texts.rate_too_far, { rate: known }) })
}

/** The exchange rate to store with a document: the one that was sent, or the one it has, or the rate on its date. */
export const documentRate = async (
  context: Context,
  currency: string,
  given: number | null | undefined,
  before?: { currency: string; currency_rate: number },
  date?: Date,
) => {
  if (currency === (await baseCurrency(context))) return 1
  if (!(await isCurrency(context, currency))) throw invalid({ currency: 'wrong' })
  const known = given ?? (currency === before?.currency ? before.currency_rate : await rateOn(context, currency, date))
  if (known === null) throw invalid({ currency_rate: noRate(currency) })
  const rate = valueCasts.number(known, 8)
  if (!(rate > 0)) throw invalid({ currency_rate: 'above_zero' })
  await checkTypedRate(context, { currency, currency_rate: rate }, before, date)
  return rate
}

/**
 * Finds a stored rate by its id. For a currency code, answers the rate that is valid now or on the requested `date`.
 */
const show = async (context: Context) => {
  const { id } = context.params
  if (!/^\d+$/.test(id)) {
    const when = context.query.date || new Date()
    return { data: await rateInForce(context, id.toUpperCase(), await baseCurrency(context), when) }
  }
  const data = await exchangeRateRecord.find(context, id)
  if (!data) throw notFound()
  return { data }
}

export default [
  get(`${path}/{id}`, show),
  ...resource(path, exchangeRateRecord, {
    methods: ['list', 'create', 'update', 'delete'],
    fields: ['from_currency', 'to_currency', 'rate', 'starts_at'],
    search: ['from_currency', 'to_currency'],
    filters: ['from_currency', 'to_currency'],
    order: [desc(rates.starts_at), desc(rates.id)],
    rights: { create: right, update: right, delete: right },
    check,
  }),
]
