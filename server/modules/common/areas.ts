/*
 * Serves the areas of a company as a resource, and imports them from a spreadsheet through that
 * same resource. An area's place is a country code with an optional state. The import resolves
 * typed names to such a place, then looks for a stored area with the same place and name to
 * update.
 */
import { carriers } from '@contract/carriers'
import { desc, inArray } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { repeats, spreadsheetImport } from '../../core/import'
import { record } from '../../core/record'
import { resource } from '../../core/resource'
import { checkPlace, countryField, isCountry, placeReader, stateField } from '../central/places'
import { countries } from '../central/tables'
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

const areaResource = resource(path, areaRecord, {
  fields: ['name', 'country_code', 'state_id'],
  carriers: carriers.areas,
  search: ['name'],
  filters: ['country_code', 'state_id'],
  where: { country_id: (given, context) => (given ? ofCountry(given, context) : undefined) },
  // An update may carry only some fields, so they are laid over the stored row. A new country
  // alone is then still compared with the state that the area already has.
  check: (context, values, before) => checkPlace(context, { ...before, ...values }),
})

/** Importing the same file twice must not double the list. A known area only gets its new names. */
const importAreas = spreadsheetImport(`${path}/import`, {
  ...carriers.areas,
  required: ['arabic_name', 'english_name', 'country', 'province'],
  async reader(context) {
    const placeOf = await placeReader(context)
    // An area has one key for each language, in lower case: Dokki in state 5 of EG gives "eg 5
    // dokki". A match in either language is enough.
    const keysOf = ({ country_code, state_id, name }: Pick<Row, 'country_code' | 'state_id' | 'name'>) =>
      [name.en, name.ar].map(text => `${country_code} ${state_id ?? ''} ${text}`.toLowerCase())
    const stored = await context.db.select().from(areas).orderBy(desc(areas.id))
    // Rows come newest first and a later entry of a Map replaces an earlier one, so of two areas
    // with the same key the oldest is used.
    const known = new Map(stored.flatMap(area => keysOf(area).map(key => [key, area] as const)))
    const isRepeated = repeats()
    return ({ arabic_name, english_name, country, province }, wrong) => {
      const name = { ar: arabic_name || english_name, en: english_name || arabic_name }
      const { country_code, state_id = null } = placeOf(country, province, wrong)
      const place = { country_code, state_id }
      const [inEnglish, inArabic] = keysOf({ ...place, name })
      const before = known.get(inEnglish) ?? known.get(inArabic)
      // A known area is counted by its id, so two rows that reach it through different languages
      // are still recognised as one.
      if (name.en && isRepeated(before ? String(before.id) : inEnglish)) return undefined
      // A language left empty in the row keeps its stored name. The name in the other language is
      // the last resort, as for a new area.
      const names = { ar: arabic_name || before?.name.ar || name.ar, en: english_name || before?.name.en || name.en }
      return { id: before?.id, ...place, name: names }
    }
  },
  into: areaResource,
})

export default [...areaResource, importAreas]
