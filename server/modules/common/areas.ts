import { inArray } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { insertAll, raiseCreated, spreadsheetImport } from '../../core/import'
import { record } from '../../core/record'
import { invalid, type FieldErrors } from '../../core/refusal'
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

const importAreas = spreadsheetImport(`${path}/import`, {
  required: ['arabic_name', 'english_name', 'country', 'province'],
  async reader(context) {
    const placeOf = await placeReader(context)
    return ({ arabic_name, english_name, country, province }) => {
      const name = { ar: arabic_name || english_name, en: english_name || arabic_name }
      const errors: FieldErrors = name.en ? {} : { name: 'required' }
      const place = placeOf(country, province, errors)
      if (Object.keys(errors).length) throw invalid(errors)
      return { name, ...place }
    }
  },
  store: async (context, read) => raiseCreated(context, areaRecord, await insertAll(context, areas, read)),
})

export default [
  ...resource(path, areaRecord, {
    fields: ['name', 'country_code', 'state_id'],
    search: ['name'],
    filters: ['country_code', 'state_id'],
    where: { country_id: (given, context) => (given ? ofCountry(given, context) : undefined) },
    check: (context, values, before) => checkPlace(context, { ...before, ...values }),
  }),
  importAreas,
]
