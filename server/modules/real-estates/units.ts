import { contactFields, sliderEnds, unitExportColumns, unitFields, viewingKeys } from '@contract/real-estates'
import { isTruthy } from '@contract/values'
import { and, eq, gte, lte, or, sql } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { asking, reshaped } from '../../core/asking'
import type { Context } from '../../core/context'
import type { Endpoint } from '../../core/endpoint'
import type { SheetColumn } from '../../core/export'
import { asList, asNumber, asObject } from '../../core/query'
import type { Found } from '../../core/record'
import { invalid, Refusal } from '../../core/refusal'
import { enteredBy, equals, matches, resource, type ListFilter, type ResourceOptions } from '../../core/resource'
import { holdBooks } from '../books'
import { byOwnValues, ownFieldEndpoints, ownFieldsOf, readOwnValues } from '../common/own-fields'
import { faultOfCustomer } from '../customers'
import { attachFiles } from '../files/record'
import { inOtherApps, keepsContacts, readsContacts, unitsPath, withReadContacts } from './access'
import { claimsOn, leftOneDay, sold, standsAs } from './left'
import { shortUnitNames, unitRecord } from './record'
import { nameAreas, unitFaults } from './rules'
import { realEstateItemFields, realEstateItems as units, type UnitRow } from './tables'
import { choiceWords, saleTypes, texts } from './texts'

type Options = ResourceOptions<typeof units>

/** What is chosen up to the end of a slider has no upper limit. */
const within =
  (column: PgColumn, end: number): ListFilter =>
  range => {
    const [low, high = end] = asList(range).map(asNumber)
    return and(low ? gte(column, low) : undefined, high < end ? lte(column, high) : undefined)
  }

const sheet = unitExportColumns.map((key): SheetColumn<Found<typeof unitRecord>> => {
  if (key === 'project') return { key: 'project.name', label: 'project' }
  if (key === 'sale_type')
    return { key, states: { sale: saleTypes[0], rent: saleTypes[1] }, value: unit => (unit.is_rent ? 'rent' : 'sale') }
  return { key, states: choiceWords(key) }
})

/** A form sends back what it shows of the contacts. Who may not change them is told so, where he sends something else. */
const leaveContacts = (context: Context, values: Partial<UnitRow>, before: UnitRow) => {
  if (keepsContacts(context, before)) return
  const reads = readsContacts(context, before)
  const changed = contactFields.filter(name => {
    const shown = reads || name === 'is_public_contact_info' ? before[name] : null
    const sent = name in context.body || context.params.field === name
    return sent && (values[name] ?? null) !== shown
  })
  if (changed.length) throw invalid(Object.fromEntries(changed.map(name => [name, texts.contacts_kept])))
  for (const name of contactFields) delete values[name]
}

const complete: Options['complete'] = async (context, values, before) => {
  enteredBy('creator_id')(context, values, before)
  if (before) leaveContacts(context, values, before as UnitRow)
  if (values.stock !== undefined) {
    // No order may take one of them while their number changes.
    await holdBooks(context)
    values.stock += before ? await soldOf(context, before.id) : 0
  }
  if (before && context.body.custom === undefined) return
  const definitions = await ownFieldsOf(context, realEstateItemFields)
  const { custom, errors } = readOwnValues(context, definitions, asObject(context.body.custom), before?.custom)
  if (Object.keys(errors).length) throw invalid(errors)
  values.custom = custom
}

const soldOf = async (context: Context, id: number) => {
  const [found] = await context.db
    .select({ quantity: sold(context).mapWith(Number) })
    .from(units)
    .where(eq(units.id, id))
  return found.quantity
}

const written = unitFields.map(({ key }) => key) as (keyof UnitRow)[]

// prettier-ignore
const filters = [
  'id', 'type', 'payment_type', 'purpose', 'parent_type', 'area_name', 'rent_type', 'levels_count', 'rooms_count',
  'toilets_count', 'finishing_type', 'legal_position',
] as const

export const unitResource = resource(unitsPath, unitRecord, {
  fields: written,
  search: ['code'],
  filters,
  where: {
    project_id: (id, { query }) => (isTruthy(query.project_nostrict) ? undefined : equals(units.project_id, id)),
    code: code => matches([units.code], code),
    sale_type: type => (type === '' || type === null ? undefined : equals(units.is_rent, type)),
    price_range: within(units.price, sliderEnds.price_range),
    area_size: within(units.area_size, sliderEnds.area_size),
    availability_status: (given, context) => or(...asList(given).map(status => standsAs(context, String(status)))),
    has_stock: (wanted, context) => (isTruthy(wanted) ? sql`${leftOneDay(context)} > 0` : undefined),
    holder_name: (name, context) =>
      and(matches([units.holder_name], name), name ? withReadContacts(context) : undefined),
    custom: byOwnValues(realEstateItemFields, units.custom),
  },
  sheet,
  rangedExport: 'GET',
  postsChanges: true,
  alsoForPickers: { names: shortUnitNames, ...inOtherApps },
  rights: {
    view: viewingKeys,
    create: 'real_estates_project_items_modify',
    update: 'real_estates_project_items_modify',
    delete: 'real_estates_project_items_modify',
  },
  complete,
  check: async (context, values, before) => ({
    ...unitFaults(values),
    ...(await faultOfCustomer(context, values, before)),
    ...(before &&
      values.stock! < before.stock &&
      values.stock! < (await claimsOn(context, before.id)) && { stock: texts.more_reserved }),
  }),
  async saved(context, { id, area_name }, body) {
    await attachFiles(context, { type: units, id }, body.attachments_ids)
    await nameAreas(context, [area_name])
  },
  async remove(context, { id }) {
    await holdBooks(context)
    if (await claimsOn(context, id)) throw new Refusal(409, texts.taken)
    await context.db.delete(units).where(eq(units.id, id))
  },
})

/** The same units under the address of their project, which for a form is the one that it has chosen. */
const ofProject = (endpoint: Endpoint): Endpoint => ({
  ...endpoint,
  path: endpoint.path.replace(unitsPath, 'modules/real-estates/projects/{project_id}/items'),
  answer(context) {
    const { project_id } = context.params
    return endpoint.answer({
      ...asking(context, { project_id }),
      body: reshaped(context.body, { project_id }),
    })
  },
})

const itemFields = ownFieldEndpoints(`${unitsPath}/fields`, realEstateItemFields, {
  can: 'real_estates_modify_item_fields',
  readers: { app: inOtherApps.app },
})

export default [...unitResource, ...unitResource.served({ export: false }).map(ofProject), ...itemFields]
