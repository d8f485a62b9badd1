import { and, eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { finderOf } from '../../core/import'
import { asNumber } from '../../core/query'
import type { Field } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { matches } from '../../core/resource'
import type { Locale } from '../../core/texts'
import { countries, states } from './tables'

export interface Place {
  id: number
  name: string
}

export interface Country extends Place {
  /** The two-letter code. */
  country: string
}

const placeIn = (locale: Locale) => (row: { id: number; name: { ar: string; en: string } }) => ({
  id: row.id,
  name: row.name[locale],
})

export const byName = (locale: Locale) => {
  const { compare } = new Intl.Collator(locale)
  return (a: Place, b: Place) => compare(a.name, b.name)
}

const countryIn = (locale: Locale) => (row: typeof countries.$inferSelect) => ({
  ...placeIn(locale)(row),
  country: row.code,
})

type Request = Pick<Context, 'db' | 'locale'>

/** A condition for a country by its code or its id, because screens send either. */
export const isCountry = (given: unknown) => {
  const id = asNumber(given)
  return id === undefined ? eq(countries.code, String(given).toUpperCase()) : eq(countries.id, Math.trunc(id))
}

export const statesOf = async ({ db, locale }: Request, country: unknown, search?: unknown): Promise<Place[]> => {
  const found = await db
    .select({ id: states.id, name: states.name })
    .from(states)
    .innerJoin(countries, eq(countries.id, states.country_id))
    .where(and(isCountry(country), matches([states.name], search)))
  return found.map(placeIn(locale)).sort(byName(locale))
}

const readPlaces = async (db: Context['db']) => {
  const provinces = await db.select().from(states)
  return {
    countries: new Map((await db.select().from(countries)).map(row => [row.code, row])),
    states: new Map(provinces.map(row => [row.id, row])),
    /** The ids of the countries that have provinces. */
    divided: new Set(provinces.map(({ country_id }) => country_id)),
  }
}

/** Only a start of the server changes these places, and every customer has some, so they are kept in memory. */
const known = new WeakMap<Context['database'], Awaited<ReturnType<typeof readPlaces>>>()

const knownPlaces = async ({ db, database }: Context) =>
  known.get(database) ?? known.set(database, await readPlaces(db)).get(database)!

/** Hong Kong, for example, has no provinces, so no form may ask for one there. */
export const allCountries = async (context: Context) => {
  const { countries, divided } = await knownPlaces(context)
  const told = countryIn(context.locale)
  return [...countries.values()]
    .map(row => ({ ...told(row), has_states: divided.has(row.id) }))
    .sort(byName(context.locale))
}

/** The country whose code is in a column, with its name in the caller's language. */
export const countryField =
  (column = 'country_code'): Field<Country | null> =>
  async (context, rows) => {
    const { countries } = await knownPlaces(context)
    const told = countryIn(context.locale)
    return rows.map(row => {
      const found = countries.get(row[column])
      return found ? told(found) : null
    })
  }

export const stateField =
  (column = 'state_id'): Field<Place | null> =>
  async (context, rows) => {
    const { states } = await knownPlaces(context)
    const told = placeIn(context.locale)
    return rows.map(row => {
      const found = states.get(row[column])
      return found ? told(found) : null
    })
  }

/**
 * A province must belong to the country that was sent with it. Where it is `needed`, it can be missing only if the
 * country has none.
 */
export const checkPlace = async (
  context: Context,
  { country_code, state_id }: { country_code?: string | null; state_id?: number | null },
  { needed = false } = {},
): Promise<FieldErrors> => {
  const places = await knownPlaces(context)
  const country = places.countries.get(country_code ?? '')
  if (!country) return { country_code: 'missing_record' }
  if (needed && !state_id && places.divided.has(country.id)) return { state_id: 'required' }
  const state = places.states.get(state_id ?? 0)
  return state && state.country_id !== country.id ? { state_id: 'other_country' } : {}
}

/** Finds places for spreadsheets: countries by code or name, provinces by name. Mistakes are added to `errors`. */
export const placeReader = async ({ db }: Request) => {
  const countryNamed = finderOf(await db.select().from(countries), ({ code, name }) => [code, name])
  const provinces = await db.select().from(states)
  const provinceNamed = finderOf(provinces)
  const lower = (text: string) => text.trim().toLowerCase()
  const all = new Set(provinces.flatMap(({ name }) => [name.en, name.ar].map(lower)))

  return (country: string, province: string, errors: FieldErrors) => {
    const found = countryNamed(country)
    const state = found && provinceNamed(province, ({ country_id }) => country_id === found.id)
    if (!found) errors.country = country ? 'wrong' : 'required'
    else if (province && !state) errors.province = all.has(lower(province)) ? 'other_country' : 'wrong'
    return { country_code: found?.code ?? '', state_id: state?.id }
  }
}
