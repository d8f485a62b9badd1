import { and, eq, inArray } from 'drizzle-orm'
import { done } from '../../core/answers'
import { reshaped } from '../../core/asking'
import { bodySizes } from '../../core/body'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { get, post } from '../../core/endpoint'
import { changingTables, onEventOf } from '../../core/events'
import { kilometersBetween, readPoint } from '../../core/places'
import { asIds, asList } from '../../core/query'
import { linked, one, record, tie, type Field, type RecordFrom } from '../../core/record'
import { forbidden, Refusal, type FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { updateRow } from '../../core/rows'
import { opensRecords } from '../../core/visible-record'
import { attachedFiles, attachFiles } from '../files/record'
import { shortWarehouse, usualWarehouse } from '../warehouses'
import { readingRequests, repairPath, requestsPath, seenRequests } from './access'
import { askToConfirm } from './notices'
import { partsStatusOf } from './parts-status'
import { requestResource } from './requests'
import { servedItem } from './setup'
import { confirming, faultsOfParts, partLines, completeParts } from './spare-parts'
import {
  contractDevices,
  repairKinds,
  repairs,
  repairTypeTies,
  requestDevices,
  serviceRequests,
  visitCategories,
  type RepairRow,
  type RequestRow,
} from './tables'
import { texts } from './texts'

// Repairs are saved and finished here, and their parts confirmed. `requests.ts` confirms the repair itself.

export const repairing = 'afs_services_repairs'

const partsStatus: Field<string | null> = async (context, rows: RepairRow[]) => {
  const statuses = await partsStatusOf(
    context,
    rows.map(({ service_id }) => service_id),
  )
  return rows.map(({ service_id }) => statuses.get(service_id) ?? null)
}

const repairRecord = record(repairs, {
  types: linked(repairTypeTies, 'repair_id', 'type_id', () => record(repairKinds)),
  visit_category: one('visit_category_id', () => record(visitCategories)),
  warehouse: one('warehouse_id', () => shortWarehouse),
  items: partLines.field({ item: one('item_id', () => servedItem) }),
  attachments: attachedFiles(repairs),
  spare_items_status: partsStatus,
  /** A repair is saved as a whole, so an older form would remove the parts that others have added. */
  version: (_, rows: RepairRow[]) => rows.map(({ updated_at }) => updated_at),
})

export type AfsServiceRepair = RecordFrom<typeof repairRecord>
export type AfsRepairSpareItem = AfsServiceRepair['items'][number]

const requestOf = async ({ db }: Context, { service_id }: Partial<RepairRow>) =>
  (await db.select().from(serviceRequests).where(eq(serviceRequests.id, service_id!)))[0]

/** The distance from the member's position to the nearest device of the service order, in kilometers. */
const distanceTo = async ({ db }: Context, request: RequestRow, position: unknown) => {
  const here = readPoint(position)
  if (!here) return undefined
  const devices = await db.select().from(requestDevices).where(eq(requestDevices.request_id, request.id))
  const covered = request.contract_id
    ? await db.select().from(contractDevices).where(eq(contractDevices.contract_id, request.contract_id))
    : []
  const distances = devices.flatMap(({ item_id, location_coords }) => {
    const place = readPoint(location_coords ?? covered.find(device => device.item_id === item_id)?.location_coords)
    return place ? [kilometersBetween(here, place)] : []
  })
  return distances.length ? Number(Math.min(...distances).toFixed(3)) : undefined
}

const minute = 60_000

const repairResource = resource(`${requestsPath}/repair`, repairRecord, {
  methods: [],
  fields: [
    'service_id',
    'repair_type',
    'visit_category_id',
    'warehouse_id',
    'contact_phone',
    'repaired_at',
    'labor_cost',
  ],
  lines: { items: partLines },
  async complete(context, values, before, lines, former) {
    const request = await requestOf(context, { ...before, ...values })
    if (request.location_type === 'at_center') values.repair_type = 'at_center'
    const { repair_type, contact_phone, warehouse_id } = { ...before, ...values }
    if (!contact_phone?.value) values.contact_phone = null
    if (!warehouse_id) values.warehouse_id = (await usualWarehouse(context))?.id ?? null
    // The shortest distance counts, so that saving again from the office does not replace that of the visit.
    const away =
      repair_type === 'client_visit' ? await distanceTo(context, request, context.body.location_coords) : undefined
    const known = [away, before?.distance].flatMap(distance => distance ?? [])
    values.distance = repair_type === 'client_visit' && known.length ? Math.min(...known) : null
    lines.items = await completeParts(context, request, lines.items, former.items)
  },
  async check(context, values, before, lines) {
    const { service_id, repaired_at, labor_cost } = { ...before, ...values }
    const request = await requestOf(context, { service_id })
    const errors: FieldErrors = {}
    if ((labor_cost ?? 0) < 0) errors.labor_cost = 'not_negative'
    // The picker of the form has no seconds.
    const isTooEarly = repaired_at && repaired_at.getTime() < Math.floor(request.created_at.getTime() / minute) * minute
    if (isTooEarly || (repaired_at && repaired_at.getTime() > now(context).getTime() + minute))
      errors.repaired_at = texts.outside_service
    return { ...errors, ...(await faultsOfParts(context, service_id!, lines.items)) }
  },
  async saved(context, repair, body, _before, { items }, _changes, former) {
    await attachFiles(context, { type: repairs, id: repair.id }, body.attachments_ids)
    const isNew = (id?: number) => !former.items.some(part => part.id === id)
    if (!context.can(confirming) && items.some(({ id, is_confirmed }) => !is_confirmed && isNew(id)))
      await askToConfirm(context, repair.service_id)
    if (body.type_ids !== undefined)
      return tie(context, repairTypeTies, { repair_id: repair.id }, 'type_id', asIds(body.type_ids))
  },
})

changingTables.add(repairs)

/** A device that was brought to the service center in the end needs no visit. */
onEventOf(serviceRequests, async (context, { name, record, changes }) => {
  if (name !== 'updated' || !changes.location_type || record.location_type !== 'at_center') return
  const repair = await repairOf(context, record.id)
  if (repair) await updateRow(context, repairRecord, repair, { repair_type: 'at_center', distance: null })
})

opensRecords(repairs, async (context, purpose) =>
  inArray(
    repairs.service_id,
    context.db
      .select({ id: serviceRequests.id })
      .from(serviceRequests)
      .where(
        purpose === 'view' ? seenRequests(context) : and(seenRequests(context), eq(serviceRequests.repaired, false)),
      ),
  ),
)

export const repairOf = async ({ db }: Context, service_id: number) =>
  (await db.select().from(repairs).where(eq(repairs.service_id, service_id))).at(0)

/** The repair of a service order. Until one is stored, the values with which its form begins. */
export const shownRepair = async (context: Context, request: RequestRow) => {
  const stored = await repairOf(context, request.id)
  if (stored) return (await repairRecord.complete(context, [stored]))[0]
  const warehouse = (await usualWarehouse(context)) ?? null
  return {
    id: null,
    service_id: request.id,
    repair_type: request.location_type === 'at_center' ? 'at_center' : 'client_visit',
    visit_category_id: null,
    visit_category: null,
    warehouse_id: warehouse?.id ?? null,
    warehouse,
    contact_phone: request.contact_phone,
    repaired_at: null,
    labor_cost: 0,
    distance: null,
    types: [],
    items: [],
    attachments: [],
    spare_items_status: null,
    // Differs from every stored version, so that the second of two members who begin a repair is refused.
    version: 'none',
  }
}

const show = async (context: Context) => ({
  data: await shownRepair(context, await requestResource.row(context, context.params.service_id)),
})

/** The service order in the path, locked. Refuses the change if its repair has been audited. */
export const openRequest = async (context: Context) => {
  const request = await requestResource.row(context, context.params.service_id, 'update')
  if (request.repaired) throw new Refusal(409, texts.audited)
  return request
}

/** For members who may only confirm parts: takes prices and confirmations from the form, and nothing else. */
const confirmParts = async (context: Context, repair: RepairRow) => {
  const { items, version } = context.body
  const stored = await partLines.stored(context, repair.id)
  const sent = await partLines.read(context, 'items', items, stored)
  const confirmed = stored.map(part => {
    const { price, is_confirmed, confirmation_type } = sent.find(({ id }) => id === part.id) ?? part
    return { ...part, price, is_confirmed, confirmation_type }
  })
  return repairResource.update(context, repair.id, { items: confirmed, version })
}

const save = async (context: Context) => {
  const request = await openRequest(context)
  const stored = await repairOf(context, request.id)
  if (!context.can(repairing)) {
    if (!stored) throw forbidden()
    return done(context, 'updated', await confirmParts(context, stored))
  }
  const sent = reshaped(context.body, { service_id: request.id })
  if (stored) {
    const saved = await repairResource.update(context, stored.id, sent)
    // For those who may not confirm parts, every confirmed one stays, on a note or not.
    const mayRemove = sent.items !== undefined && context.can(confirming)
    const stay = mayRemove && saved.items.length > asList(sent.items).length
    return done(context, stay ? texts.parts_stay : 'updated', saved)
  }
  const { repair_type, warehouse_id, contact_phone } = await shownRepair(context, request)
  // The version is only for the case that somebody else has begun the repair in the meantime.
  const begun = reshaped(sent, ({ version: _, ...given }) => ({ repair_type, warehouse_id, contact_phone, ...given }))
  return done(context, 'updated', await repairResource.create(context, begun))
}

export default [
  get(repairPath, show, { can: readingRequests }),
  post(repairPath, save, {
    can: [repairing, confirming],
    largestBody: bodySizes.upload,
    longerLists: { items: 1000 },
  }),
]
