import { inArray } from 'drizzle-orm'
import { done } from '../../core/answers'
import { transaction, type Context } from '../../core/context'
import { post } from '../../core/endpoint'
import { raise } from '../../core/events'
import { record } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { readUploadedSheet, refuseRows, type SheetRow } from '../../core/sheets'
import { checkPlace, countryField, isCountry, stateField } from '../central/places'
import { countries, states } from '../central/tables'
import { areas } from './tables'

const path = 'modules/common/resources/areas'

type Row = typeof areas.$inferSelect

export const areaRecord = record(areas, {
  locale_name: ({ locale }, rows: Row[]) => rows.map(({ name }) => name[locale]),
  country: countryField(),
  state: stateField(),
})

const ofCountry = (given: unknown, { db }: Context) =>
  inArray(areas.country_code, db.select({ code: countries.code }).from(countries).where(isCountry(given)))

const columns = ['arabic_name', 'english_name', 'country', 'province'] as const

type NewArea = typeof areas.$inferInsert

/** Countries are named by code or name, provinces by name, in either language. */
const areaReader = async ({ db }: Context) => {
  const isNamed = (given: string) => {
    const wanted = given.toLowerCase()
    return ({ name }: { name: { ar: string; en: string } }) => [name.ar, name.en.toLowerCase()].includes(wanted)
  }
  const allCountries = await db.select().from(countries)
  const allStates = await db.select().from(states)

  return ({ values }: SheetRow<(typeof columns)[number]>): { area?: NewArea; errors: FieldErrors } => {
    const [ar, en] = [values.arabic_name || values.english_name, values.english_name || values.arabic_name]
    const code = values.country.toUpperCase()
    const country = allCountries.find(entry => entry.code === code) ?? allCountries.find(isNamed(values.country))
    const named = values.province ? allStates.filter(isNamed(values.province)) : []
    const state = named.find(({ country_id }) => country_id === country?.id)
    const errors: FieldErrors = {
      ...(!en && { name: 'required' }),
      ...(!country && { country: values.country ? 'wrong' : 'required' }),
      ...(country && values.province && !state && { province: named.length ? 'other_country' : 'wrong' }),
    }
    if (Object.keys(errors).length) return { errors }
    return { errors, area: { name: { ar, en }, country_code: country!.code, state_id: state?.id } }
  }
}

const importAreas = async (context: Context) => {
  const rows = await readUploadedSheet(context, columns)
  return transaction(context, async inner => {
    const read = await areaReader(inner)
    const results = rows.map(row => ({ number: row.number, ...read(row) }))
    refuseRows(
      inner,
      results.filter(({ area }) => !area),
    )
    const stored: Row[] = []
    // A statement takes a limited number of values.
    for (let start = 0; start < results.length; start += 1000) {
      const part = results.slice(start, start + 1000).map(({ area }) => area!)
      stored.push(...(await inner.db.insert(areas).values(part).returning()))
    }
    for (const area of await areaRecord.complete(inner, stored))
      await raise(inner, { name: 'created', table: areas, record: area })
    return done(inner, 'created')
  })
}

export default [
  ...resource(path, areaRecord, {
    fields: ['name', 'country_code', 'state_id'],
    search: ['name'],
    filters: ['country_code', 'state_id'],
    where: { country_id: (given, context) => (given ? ofCountry(given, context) : undefined) },
    check: (context, values, before) => checkPlace(context, { ...before, ...values }),
  }),
  post(`${path}/import`, importAreas, { ownTransactions: true, largestBody: 10 * 2 ** 20 }),
]
