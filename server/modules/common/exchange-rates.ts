import { and, desc, inArray, lte } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { get } from '../../core/endpoint'
import { record } from '../../core/record'
import { notFound, type FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { currencies } from '../central/tables'
import { settingValue } from '../settings/values'
import { currencyExchangeRates as rates } from './tables'

const path = 'modules/common/resources/currency-exchange-rates'
const right = 'common_modify_currency_exchange_rates'

const exchangeRateRecord = record(rates)

const check = async ({ db }: Context, values: Record<string, any>) => {
  const named = ['from_currency', 'to_currency'].filter(field => field in values)
  const codes = named.map(field => values[field])
  const found = codes.length ? await db.select().from(currencies).where(inArray(currencies.code, codes)) : []
  const errors: FieldErrors = {}
  for (const field of named) if (!found.some(({ code }) => code === values[field])) errors[field] = 'wrong'
  if (values.rate < 0) errors.rate = 'wrong'
  return errors
}

/**
 * What one unit of a currency is worth in the company's own now: the newest rate between the two that has begun. One
 * that was entered the other way round is turned.
 */
export const currentRate = async (context: Context, currency: string) => {
  const own = (await settingValue<string>(context, 'general', 'app_currency')) || 'EGP'
  const pair = [currency.toUpperCase(), own]
  const [found] = await context.db
    .select()
    .from(rates)
    .where(and(inArray(rates.from_currency, pair), inArray(rates.to_currency, pair), lte(rates.starts_at, new Date())))
    .orderBy(desc(rates.starts_at), desc(rates.id))
    .limit(1)
  if (!found || found.from_currency === found.to_currency) return null
  const rate = found.from_currency === own && found.rate ? Number((1 / found.rate).toPrecision(10)) : found.rate
  const [stored] = await exchangeRateRecord.complete(context, [found])
  return { ...stored, from_currency: pair[0], to_currency: own, rate }
}

const show = async (context: Context) => {
  const { id } = context.params
  if (!/^\d+$/.test(id)) return { data: await currentRate(context, id) }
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
