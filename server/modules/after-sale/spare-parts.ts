/*
 * Handles the spare parts of a repair from the form to the delivery note. Parts that were sent are
 * completed with prices, confirmations and the counter reading of their last change, and are
 * checked against the devices stored for the service order. Confirmed quantities are compared with
 * stock movements to find what is still to be delivered, which also decides whether a confirmed
 * part can be removed. The stock module gets the confirmed parts through a registered source, and
 * one endpoint gives the form the last reading for a single part.
 */
import { coversOn, wearReading } from '@contract/after-sale'
import { modelClass } from '@contract/models'
import { exactSum } from '@contract/values'
import { and, asc, eq, inArray, lt, max } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { today } from '../../core/dates'
import { get } from '../../core/endpoint'
import { linesOf } from '../../core/lines'
import { asId } from '../../core/query'
import { invalid, Refusal, type FieldErrors } from '../../core/refusal'
import { items } from '../items/tables'
import { defineStockSource, movedFor, processedQuantities, texts as stockTexts } from '../stock'
import { readingRequests, repairPath } from './access'
import { requestResource } from './requests'
import {
  consumptionCosts,
  readings,
  repairs,
  requestDevices,
  serviceContracts,
  serviceRequests,
  spareParts,
  type RequestRow,
  type SparePart,
} from './tables'
import { texts } from './texts'

// The spare parts of a repair: who may choose, price and confirm them.

/** The right to confirm spare parts, and to set their prices. */
export const confirming = 'afs_services_repair_spare_items_confirm'

export const partLines = linesOf(spareParts, 'repair_id', {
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
  // A quantity of 0 passes while the part is unconfirmed, but a confirmed part needs more. The
  // upper limit is exclusive: 999,999,999 passes and 1e9 does not. Quantity and price are checked
  // separately, so both faults can be reported at once.
  check(_context, { quantity, price, is_confirmed }) {
    const errors: FieldErrors = {}
    if (quantity < 0 || quantity >= 1e9) errors.quantity = 'wrong'
    else if (is_confirmed && !quantity) errors.quantity = 'above_zero'
    if (price < 0) errors.price = 'not_negative'
    return errors
  },
})

type PartLine = Awaited<ReturnType<typeof partLines.read>>[number]

/**
 * For each part, the counter reading at which the same part was last changed in the same unit. It is the reading of the
 * counter that shows the wear of the part today, or 0 if there is none.
 */
const readingsAtLastChange = async (
  { db }: Context,
  service_id: number,
  parts: Pick<PartLine, 'item_id' | 'unit_code' | 'prefix'>[],
) => {
  // Parts without a unit code have no history to look up, so they drop out here and end with 0.
  const units = parts.flatMap(({ unit_code }) => unit_code || [])
  // The result has one number for each part, in the same order, because callers read it by index.
  if (!units.length) return parts.map(() => 0)
  // Finds the latest earlier service order that changed each item in each unit. Only confirmed
  // parts count, and the order itself is left out. With changes in orders 12, 30 and 45, a call
  // for order 40 gets 30.
  const changes = await db
    .select({ item_id: spareParts.item_id, unit_code: spareParts.unit_code, service_id: max(repairs.service_id) })
    .from(spareParts)
    .innerJoin(repairs, eq(repairs.id, spareParts.repair_id))
    .where(
      and(inArray(spareParts.unit_code, units), eq(spareParts.is_confirmed, true), lt(repairs.service_id, service_id)),
    )
    .groupBy(spareParts.item_id, spareParts.unit_code)
  const services = [service_id, ...changes.map(change => change.service_id)]
  // One query fetches both today's readings and those at the earlier changes. Sorting by id makes
  // the choice stable where several rows match.
  const shown = await db
    .select()
    .from(readings)
    .where(and(among(readings.request_id, services), inArray(readings.unit_code, units)))
    .orderBy(asc(readings.id))
  const shownToday = shown.filter(({ request_id }) => request_id === service_id)
  const prefixes = new Map((await db.select().from(consumptionCosts)).map(({ id, prefix }) => [id, prefix]))

  return parts.map(({ item_id, unit_code, prefix }) => {
    // The counter is chosen from today's readings, then looked up in the earlier order. If that
    // order read 15000 on the same counter and unit, the result is 15000. Without an earlier
    // change or a counter nothing matches, since stored readings have both ids, and the result is
    // 0.
    const counter = wearReading(shownToday, unit_code, prefix, id => prefixes.get(id))
    const change = changes.find(change => change.item_id === item_id && change.unit_code === unit_code)
    const reading = shown.find(
      row =>
        row.request_id === change?.service_id &&
        row.unit_code === unit_code &&
        row.consumption_id === counter?.consumption_id,
    )
    return reading?.amount ?? 0
  })
}

/** The service order to which delivery notes of its parts refer. */
export const referenceTo = (id: number) => ({ type: modelClass.afsServiceRequest, id })

/** The confirmed parts that are not yet on a delivery note, each with the quantity that is missing there. */
export const openParts = async <Part extends Pick<PartLine, 'item_id' | 'quantity' | 'is_confirmed'>>(
  context: Context,
  service_id: number,
  parts: Part[],
) => {
  const confirmed = parts.filter(({ is_confirmed }) => is_confirmed)
  // `moved` runs parallel to `confirmed`, so both must keep the same order. A part of 5 with 2
  // moved stays open with 3. One with 5 or more moved is dropped.
  const moved = processedQuantities(confirmed, await movedFor(context, [referenceTo(service_id)]))
  return confirmed.flatMap((part, index) => {
    const quantity = exactSum([part.quantity, -moved[index]])
    return quantity > 0 ? [{ part, quantity }] : []
  })
}

const coversParts = async (context: Context, { contract_id }: RequestRow) => {
  // Without a contract there is no period that could have expired, so free parts are allowed.
  if (!contract_id) return true
  const [contract] = await context.db.select().from(serviceContracts).where(eq(serviceContracts.id, contract_id))
  return coversOn(contract, today(context))
}

/**
 * Completes the parts that a form has sent. A confirmed part stays as it is. Members who may confirm parts can still
 * remove it until it is ordered. All other members set neither prices nor confirmations.
 */
export const completeParts = async (context: Context, request: RequestRow, sent: PartLine[], former: SparePart[]) => {
  const mayConfirm = context.can(confirming)
  const ids = sent.map(({ item_id }) => item_id)
  const catalog = new Map(
    (await context.db.select().from(items).where(among(items.id, ids))).map(item => [item.id, item]),
  )
  const lastReadings = await readingsAtLastChange(context, request.id, sent)
  const isCovered = await coversParts(context, request)
  const completed = sent.map((line, index): PartLine => {
    const known = former.find(({ id }) => id === line.id)
    // The stored row replaces whatever was sent for it, and skips the checks below. A part
    // confirmed as free thus stays so after the contract has expired.
    if (known?.is_confirmed) return { ...known }
    const item = catalog.get(line.item_id)!
    if (item.is_service) throw invalid({ [`items.${index}.item_id`]: stockTexts.service })
    const isConfirmed = mayConfirm && line.is_confirmed
    const isFree = isConfirmed && line.confirmation_type === 'free'
    if (isFree && !isCovered) throw new Refusal(409, texts.expired)
    // Used for members who may not set prices. A part stored at 80 keeps 80 even if the catalog
    // now says 95, but choosing another item takes that item's catalog price.
    const usualPrice = known?.item_id === line.item_id ? known.price : item.price
    // Values that depend on confirmation are set anew each time: an unconfirmed part loses its
    // type and member, and a confirmed one without a type is charged. The price of a free part is
    // 0, whatever was sent.
    return {
      ...line,
      price: isFree ? 0 : mayConfirm ? line.price : usualPrice,
      is_confirmed: isConfirmed,
      confirmation_type: isConfirmed ? (line.confirmation_type ?? 'charged') : null,
      confirm_member_id: isConfirmed ? context.member!.id : null,
      pervious_consumption_amount: lastReadings[index],
    }
  })

  const removed = former.filter(line => line.is_confirmed && !sent.some(({ id }) => id === line.id))
  if (!removed.length) return completed
  // Uses the former lines, because the removed parts are no longer among those sent.
  const open = await openParts(context, request.id, former)
  // A part counts as ordered as soon as some of it has moved. With 4 of 4 open it can still go,
  // with 3 of 4 open it cannot.
  const isOrdered = ({ id, quantity }: SparePart) =>
    !open.some(({ part, quantity: left }) => part.id === id && left === quantity)
  // Parts that must not be removed are put back at the end of the list instead of causing an
  // error.
  return [...completed, ...removed.filter(line => !mayConfirm || isOrdered(line))]
}

/** A part goes into a unit of the service order. Confirmed parts are not checked again. */
export const faultsOfParts = async ({ db }: Context, service_id: number, parts: PartLine[]) => {
  const errors: FieldErrors = {}
  // Reads the stored devices, so changes to the devices of the order must be saved before this
  // runs.
  const devices = await db.select().from(requestDevices).where(eq(requestDevices.request_id, service_id))
  parts.forEach(({ is_confirmed, service_device_id, unit_code }, index) => {
    const device = devices.find(({ id }) => id === service_device_id)
    if (is_confirmed) return
    // An unknown device is reported alone, without a second fault for its unit. A unit code
    // without a device is wrong too, as there is no list that could contain it.
    if (service_device_id && !device) errors[`items.${index}.service_device_id`] = 'missing_record'
    else if (unit_code && !device?.device_unit_codes.includes(unit_code)) errors[`items.${index}.unit_code`] = 'wrong'
  })
  return errors
}

// Registered when this module is loaded. `request` is read only if there are parts, and their
// repair refers to an existing service order.
defineStockSource(modelClass.afsServiceRequest, async ({ db }, id) => {
  const [request] = await db.select().from(serviceRequests).where(eq(serviceRequests.id, id))
  const parts = await db
    .select({ id: spareParts.id, item_id: spareParts.item_id, quantity: spareParts.quantity, price: spareParts.price })
    .from(spareParts)
    .innerJoin(repairs, eq(repairs.id, spareParts.repair_id))
    .where(and(eq(repairs.service_id, id), eq(spareParts.is_confirmed, true)))
    .orderBy(asc(spareParts.position), asc(spareParts.id))
  return parts.length ? { moves: 'delivery_note', party_id: request.serviceable_id, lines: parts } : undefined
})

/** The form asks for it when a part is chosen. */
const lastReading = async (context: Context) => {
  const request = await requestResource.row(context, context.params.service_id)
  const { prefix, unit_code } = context.query
  const part = {
    item_id: asId(context.params.item_id) ?? 0,
    unit_code: unit_code ? String(unit_code) : null,
    prefix: prefix ? String(prefix) : null,
  }
  // A query without `unit_code` yields 0, as the lookup then returns before it reads any table.
  const [amount] = await readingsAtLastChange(context, request.id, [part])
  return { data: { amount } }
}

export default [get(`${repairPath}/consumption/{item_id}`, lastReading, { can: readingRequests })]
