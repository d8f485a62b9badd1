import { isExpiredOn, wearReading } from '@contract/after-sale'
import { modelClass } from '@contract/models'
import { exactSum } from '@contract/values'
import { and, asc, desc, eq, inArray, lt } from 'drizzle-orm'
import { done } from '../../core/answers'
import { bodySizes } from '../../core/body'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { now, today } from '../../core/dates'
import { get, post } from '../../core/endpoint'
import { changingTables } from '../../core/events'
import { linesOf } from '../../core/lines'
import { kilometersBetween, readPoint } from '../../core/places'
import { asId, asIds } from '../../core/query'
import { linked, one, record, tie, type Field, type RecordFrom } from '../../core/record'
import { forbidden, invalid, Refusal, type FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { filled } from '../../core/texts'
import { opensRecords } from '../../core/visible-record'
import { attachedFiles, attachFiles } from '../files/record'
import { items } from '../items/tables'
import { defineStockSource, movedFor, moveStock, processedQuantities } from '../stock'
import { stockTransactions, type Note } from '../stock/tables'
import { texts as stockTexts } from '../stock/texts'
import { shortWarehouse, usualWarehouse } from '../warehouses'
import { tellWarehouse } from '../warehouses/notices'
import { makeNote } from '../warehouses/transactions'
import { readingRequests, requestsPath, seenRequests } from './access'
import { askToConfirm } from './notices'
import { partsStatusOf } from './parts-status'
import { ofRequest, requestResource } from './requests'
import { servedItem } from './setup'
import {
  consumptionCosts,
  contractDevices,
  readings,
  repairKinds,
  repairs,
  repairTypeTies,
  requestDevices,
  serviceContracts,
  serviceRequests,
  spareParts,
  visitCategories,
  type RepairRow,
  type RequestRow,
  type SparePart,
} from './tables'
import { texts } from './texts'

const confirming = 'afs_services_repair_spare_items_confirm'
const repairing = 'afs_services_repairs'

type Part = Omit<SparePart, 'id'> & { id?: number }

const partLines = linesOf(spareParts, 'repair_id', {
  fields: [
    'service_device_id',
    'unit_code',
    'prefix',
    'item_id',
    'quantity',
    'price',
    'is_confirmed',
    'confirmation_type',
  ],
  naming: 'item_id',
  check(_context, { quantity, price, is_confirmed }) {
    const errors: FieldErrors = {}
    if (quantity < 0 || quantity >= 1e9) errors.quantity = 'wrong'
    else if (is_confirmed && !quantity) errors.quantity = 'above_zero'
    if (price < 0) errors.price = 'not_negative'
    return errors
  },
})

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
  /** It is saved whole: whoever saves an older one would drop the parts that others have added. */
  version: (_, rows: RepairRow[]) => rows.map(({ updated_at }) => updated_at),
})

export type AfsServiceRepair = RecordFrom<typeof repairRecord>
export type AfsRepairSpareItem = AfsServiceRepair['items'][number]

const requestOf = async ({ db }: Context, { service_id }: Partial<RepairRow>) =>
  (await db.select().from(serviceRequests).where(eq(serviceRequests.id, service_id!)))[0]

const hasExpired = async (context: Context, { contract_id }: RequestRow) => {
  if (!contract_id) return false
  const [contract] = await context.db.select().from(serviceContracts).where(eq(serviceContracts.id, contract_id))
  return isExpiredOn(contract, today(context))
}

/** The reading at which this part was last changed in this unit, of the counter that tells its wear today. */
const lastChange = async (
  { db }: Context,
  service_id: number,
  { item_id, unit_code, prefix }: Pick<Part, 'item_id' | 'unit_code' | 'prefix'>,
) => {
  if (!unit_code) return 0
  const ofRequest = (id: number) =>
    db
      .select()
      .from(readings)
      .where(and(eq(readings.request_id, id), eq(readings.unit_code, unit_code)))
      .orderBy(asc(readings.id))
  const shown = await ofRequest(service_id)
  const counters = prefix && shown.length ? await db.select().from(consumptionCosts) : []
  const prefixOf = (id: number) => counters.find(counter => counter.id === id)?.prefix
  const counter = wearReading(shown, unit_code, prefix, prefixOf)
  if (!counter) return 0
  const [earlier] = await db
    .select({ id: repairs.service_id })
    .from(spareParts)
    .innerJoin(repairs, eq(repairs.id, spareParts.repair_id))
    .where(
      and(
        eq(spareParts.unit_code, unit_code),
        eq(spareParts.item_id, item_id),
        eq(spareParts.is_confirmed, true),
        lt(repairs.service_id, service_id),
      ),
    )
    .orderBy(desc(repairs.service_id))
    .limit(1)
  if (!earlier) return 0
  return (await ofRequest(earlier.id)).find(row => row.consumption_id === counter.consumption_id)?.amount ?? 0
}

const reference = (id: number) => ({ type: modelClass.afsServiceRequest, id })

/** Confirmed parts that no note has yet. */
const openParts = async (context: Context, service_id: number, parts: Part[]) => {
  const confirmed = parts.filter(({ is_confirmed }) => is_confirmed)
  const moved = processedQuantities(confirmed, await movedFor(context, [reference(service_id)]))
  return confirmed.flatMap((part, index) => {
    const quantity = exactSum([part.quantity, -moved[index]])
    return quantity > 0 ? [{ part, quantity }] : []
  })
}

/**
 * The parts as they may be saved. What is confirmed stays as it is; only who may confirm takes it back, until it is ordered.
 * Others name neither prices nor confirmations.
 */
const settleParts = async (context: Context, request: RequestRow, sent: Part[], stored: Part[], isSent: boolean) => {
  const mayConfirm = context.can(confirming)
  const ids = sent.map(({ item_id }) => item_id)
  const catalog = new Map(
    (await context.db.select().from(items).where(among(items.id, ids))).map(item => [item.id, item]),
  )
  const settled: Part[] = []
  for (const [index, line] of sent.entries()) {
    const known = stored.find(({ id }) => id && id === line.id)
    if (known?.is_confirmed) {
      settled.push(known)
      continue
    }
    const item = catalog.get(line.item_id)!
    if (item.is_service) throw invalid({ [`items.${index}.item_id`]: stockTexts.service })
    const isConfirmed = mayConfirm && line.is_confirmed
    const isFree = isConfirmed && line.confirmation_type === 'free'
    if (isFree && (await hasExpired(context, request))) throw new Refusal(409, texts.expired)
    const standing = known?.item_id === line.item_id ? known.price : item.price
    settled.push({
      ...line,
      price: isFree ? 0 : mayConfirm ? line.price : standing,
      is_confirmed: isConfirmed,
      confirmation_type: isConfirmed ? (line.confirmation_type ?? 'charged') : null,
      confirm_member_id: isConfirmed ? context.member!.id : null,
      pervious_consumption_amount: await lastChange(context, request.id, line),
    })
  }
  const missing = stored.filter(line => line.is_confirmed && !sent.some(({ id }) => id === line.id))
  if (!missing.length) return settled
  const open = await openParts(context, request.id, stored)
  const isUnordered = (line: Part) =>
    open.some(({ part, quantity }) => part.id === line.id && quantity === line.quantity)
  return [...settled, ...missing.filter(line => !(mayConfirm && isSent && isUnordered(line)))]
}

const faultsOfParts = async ({ db }: Context, service_id: number, parts: Part[]) => {
  const errors: FieldErrors = {}
  const devices = await db.select().from(requestDevices).where(eq(requestDevices.request_id, service_id))
  parts.forEach(({ is_confirmed, service_device_id, unit_code }, index) => {
    const device = devices.find(({ id }) => id === service_device_id)
    if (is_confirmed) return
    if (service_device_id && !device) errors[`items.${index}.service_device_id`] = 'missing_record'
    else if (unit_code && !device?.device_unit_codes.includes(unit_code)) errors[`items.${index}.unit_code`] = 'wrong'
  })
  return errors
}

/** How far the nearest device of the service order is from here. */
const distanceTo = async ({ db }: Context, request: RequestRow, given: unknown) => {
  const here = readPoint(given)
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
  async complete(context, values, before, lines) {
    const request = await requestOf(context, { ...before, ...values })
    if (request.location_type === 'at_center') values.repair_type = 'at_center'
    const { repair_type, contact_phone, warehouse_id } = { ...before, ...values }
    if (!contact_phone?.value) values.contact_phone = null
    if (!warehouse_id) values.warehouse_id = (await usualWarehouse(context))?.id ?? null
    // Later saves from the office do not move a technician away from where he has been.
    const away =
      repair_type === 'client_visit' ? await distanceTo(context, request, context.body.location_coords) : undefined
    const known = [away, before?.distance ?? undefined].flatMap(distance => distance ?? [])
    values.distance = repair_type === 'client_visit' && known.length ? Math.min(...known) : null
    const stored = before ? await partLines.stored(context, before.id) : []
    lines.items = (await settleParts(
      context,
      request,
      lines.items,
      stored,
      context.body.items !== undefined,
    )) as typeof lines.items
  },
  async check(context, values, before, lines) {
    const { service_id, repaired_at, labor_cost } = { ...before, ...values }
    const request = await requestOf(context, { service_id })
    const errors: FieldErrors = {}
    if ((labor_cost ?? 0) < 0) errors.labor_cost = 'not_negative'
    // Pickers know no seconds.
    const isTooEarly = repaired_at && repaired_at.getTime() < Math.floor(request.created_at.getTime() / minute) * minute
    if (isTooEarly || (repaired_at && repaired_at.getTime() > now(context).getTime() + minute))
      errors.repaired_at = texts.outside_service
    return { ...errors, ...(await faultsOfParts(context, service_id!, lines.items)) }
  },
  async saved(context, repair, body, _before, _lines, changes) {
    await attachFiles(context, { type: repairs, id: repair.id }, body.attachments_ids)
    const waits = (change: unknown) => !(change as Partial<Part> | null)?.is_confirmed
    const isNew = Object.entries(changes).some(
      ([name, [was, is]]) => /^items\.\d+$/.test(name) && !was && is && waits(is),
    )
    if (isNew && !context.can(confirming)) await askToConfirm(context, repair.service_id)
    if (body.type_ids !== undefined)
      return tie(context, repairTypeTies, { repair_id: repair.id }, 'type_id', asIds(body.type_ids))
  },
})

changingTables.add(repairs)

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

defineStockSource(modelClass.afsServiceRequest, async (context, id) => {
  const { db } = context
  const [request] = await db.select().from(serviceRequests).where(eq(serviceRequests.id, id))
  const parts = await db
    .select({ item_id: spareParts.item_id, quantity: spareParts.quantity, price: spareParts.price })
    .from(spareParts)
    .innerJoin(repairs, eq(repairs.id, spareParts.repair_id))
    .where(and(eq(repairs.service_id, id), eq(spareParts.is_confirmed, true)))
    .orderBy(asc(spareParts.position), asc(spareParts.id))
  return parts.length ? { moves: 'delivery_note', party_id: request.serviceable_id, lines: parts } : undefined
})

const repairOf = async ({ db }: Context, service_id: number) =>
  (await db.select().from(repairs).where(eq(repairs.service_id, service_id))).at(0)

const shown = async (context: Context, request: RequestRow) => {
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
    // Whoever opens it now is no longer the first once somebody has saved it.
    version: 'none',
  }
}

const show = async (context: Context) => ({
  data: await shown(context, await requestResource.row(context, context.params.service_id)),
})

/** The service order that the path names, held, unless its repair has been audited. */
const openRequest = async (context: Context) => {
  const request = await requestResource.row(context, context.params.service_id, 'update')
  if (request.repaired) throw new Refusal(409, texts.audited)
  return request
}

/** What a repair begins with, where its first save says nothing else. */
const begunWith = async (context: Context, request: RequestRow) => {
  const { repair_type, warehouse_id, contact_phone } = await shown(context, request)
  return { repair_type, warehouse_id, contact_phone }
}

/** The parts as stored, with the prices and confirmations that were sent. */
const confirmedParts = async (context: Context, repair: RepairRow) => {
  const stored = await partLines.stored(context, repair.id)
  const sent = await partLines.read(context, 'items', context.body.items, stored)
  return stored.map(part => {
    const { price, is_confirmed, confirmation_type } = sent.find(({ id }) => id === part.id) ?? part
    return { ...part, price, is_confirmed, confirmation_type }
  })
}

const save = async (context: Context) => {
  const request = await openRequest(context)
  const { body } = context
  const stored = await repairOf(context, request.id)
  // Who only confirms parts changes nothing else of a repair.
  if (!context.can(repairing)) {
    if (!stored) throw forbidden()
    const sent = { items: await confirmedParts(context, stored), version: body.version }
    return done(context, 'updated', await repairResource.update({ ...context, body: sent }, stored.id, sent))
  }
  const sent = { ...(!stored && (await begunWith(context, request))), ...body, service_id: request.id }
  const saving = { ...context, body: sent }
  const saved = stored
    ? await repairResource.update(saving, stored.id, sent)
    : await repairResource.create(saving, sent)
  return done(context, 'updated', saved)
}

const consumption = async (context: Context) => {
  const request = await requestResource.row(context, context.params.service_id)
  const { prefix, unit_code } = context.query
  const part = {
    item_id: asId(context.params.item_id) ?? 0,
    unit_code: unit_code ? String(unit_code) : null,
    prefix: prefix ? String(prefix) : null,
  }
  return { data: { amount: await lastChange(context, request.id, part) } }
}

/** Asks the storekeeper for the confirmed parts, by a note that holds them until he hands them out. */
const order = async (context: Context) => {
  const request = await openRequest(context)
  const repair = await repairOf(context, request.id)
  const status = (await partsStatusOf(context, [request.id])).get(request.id)
  if (!repair || !(status === 'confirmed' || status === 'denied')) throw new Refusal(409, texts.nothing_to_order)
  const warehouse_id = repair.warehouse_id ?? (await usualWarehouse(context))?.id
  if (!warehouse_id) throw invalid({ warehouse_id: 'required' })
  const open = await openParts(context, request.id, await partLines.stored(context, repair.id))
  const note = await moveStock(context, {
    type: 'delivery_note',
    warehouse_id,
    reference: reference(request.id),
    state: 'pending',
    lines: open.map(({ part: { item_id }, quantity }) => ({ item_id, quantity })),
  })
  await tellWarehouse(context, warehouse_id, () => filled(texts.parts_ordered, { number: request.id }), {
    modal: 'WsmTransactionNotification',
    context: note.id,
  })
  return done(context, 'updated', await shown(context, request))
}

/** Completes what the storekeeper has yet to hand out, for who may do so in that warehouse. */
const receive = async (context: Context) => {
  const request = await openRequest(context)
  const pending: Note[] = await context.db
    .select()
    .from(stockTransactions)
    .where(and(ofRequest(request.id), eq(stockTransactions.state, 'pending')))
    .orderBy(asc(stockTransactions.id))
  if (!pending.length) throw new Refusal(409, texts.nothing_to_receive)
  for (const note of pending)
    await makeNote(context, { type: note.type, warehouse_id: note.warehouse_id, state: 'completed' }, note)
  return done(context, 'updated', await shown(context, request))
}

const single = `${requestsPath}/repair/{service_id}`
const may = { can: repairing } as const

export default [
  get(single, show, { can: readingRequests }),
  post(single, save, { can: [repairing, confirming], largestBody: bodySizes.upload, longerLists: { items: 1000 } }),
  get(`${single}/consumption/{item_id}`, consumption, { can: readingRequests }),
  post(`${single}/order-parts`, order, may),
  post(`${single}/receive-parts`, receive, may),
]
