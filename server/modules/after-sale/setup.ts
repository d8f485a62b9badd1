/*
 * Builds the endpoints of five short lists: counters, coverage types, faults, repair kinds and
 * visit categories. Each list pairs a record, which gives the shape of a row, with a resource
 * under the requests or the contracts path. The default export spreads these resources into one
 * flat array. The exported types are derived from the same records, so a change to a record
 * changes its type too.
 */
import { asc, eq, sql } from 'drizzle-orm'
import { asIds } from '../../core/query'
import { linked, only, record, tie, type RecordFrom } from '../../core/record'
import { Refusal } from '../../core/refusal'
import { resource } from '../../core/resource'
import { plainOf } from '../../core/search'
import { itemCategoryRecord } from '../items'
import { items } from '../items/tables'
import { contractsPath, requestsPath } from './access'
import {
  consumptionCosts,
  contractDevices,
  coverageCategories,
  coverageTypes,
  faults,
  repairKinds,
  visitCategories,
} from './tables'

// The short lists for the pickers in contracts and service orders. Every member of the app can read them.

const changing = 'afs_modify_resources'
const rights = { create: changing, update: changing, delete: changing } as const

/** Pickers offer only what is enabled. */
const inPickers = { enabled: true, per_page: 300 }

export const consumptionCostRecord = record(consumptionCosts)

/** A device or spare part inside other records. */
export const servedItem = only(record(items), ['id', 'name', 'code', 'price', 'lifetime'])

const costResource = resource(`${requestsPath}/consumption-costs`, consumptionCostRecord, {
  fields: ['name', 'unit', 'prefix', 'enabled'],
  search: ['name'],
  filters: ['enabled'],
  inPickers,
  order: [plainOf(consumptionCosts.name), asc(consumptionCosts.id)],
  rights,
  // Contract devices hold counters as keys of a JSON object, which a foreign key cannot guard, so
  // this check has to come before the delete. JSON keys are text, hence the cast: counter 7 is in
  // use if some device has the key "7", whatever it grants there.
  async remove({ db }, { id }) {
    if (await db.$count(contractDevices, sql`jsonb_exists(${contractDevices.consumption_costs}, ${String(id)}::text)`))
      throw new Refusal(409, 'in_use')
    await db.delete(consumptionCosts).where(eq(consumptionCosts.id, id))
  },
})

export const coverageTypeRecord = record(coverageTypes, {
  categories: linked(coverageCategories, 'coverage_type_id', 'category_id', () => itemCategoryRecord),
})

const coverageResource = resource(`${contractsPath}/coverage-types`, coverageTypeRecord, {
  fields: ['name', 'enabled'],
  search: ['name'],
  filters: ['enabled'],
  inPickers,
  order: [plainOf(coverageTypes.name), asc(coverageTypes.id)],
  rights,
  // Categories live in a table of their own, so they are tied once the coverage type has an id.
  // Input without `categories_ids` leaves the present ties alone.
  async saved(context, { id }, { categories_ids }) {
    if (categories_ids !== undefined)
      return tie(context, coverageCategories, { coverage_type_id: id }, 'category_id', asIds(categories_ids))
  },
})

/**
 * Shared by three lists. The bare `name` in the order names no table, so it fits each of them.
 */
const named = { fields: ['name' as const], search: ['name' as const], order: [plainOf(sql`name`)], rights }
const [faultRecord, repairKindRecord, visitCategoryRecord] = [
  record(faults),
  record(repairKinds),
  record(visitCategories),
]

export type AfsFault = RecordFrom<typeof faultRecord>
export type AfsServiceType = RecordFrom<typeof repairKindRecord>
export type AfsVisitCategory = RecordFrom<typeof visitCategoryRecord>
export type AfsConsumptionCost = RecordFrom<typeof consumptionCostRecord>
export type AfsCoverageType = RecordFrom<typeof coverageTypeRecord>

export default [
  ...costResource,
  ...coverageResource,
  ...resource(`${requestsPath}/faults`, faultRecord, named),
  ...resource(`${requestsPath}/types`, repairKindRecord, named),
  ...resource(`${requestsPath}/visit-categories`, visitCategoryRecord, named),
]
