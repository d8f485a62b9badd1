import { modelClass } from '@contract/models'
import { exactSum } from '@contract/values'
import { and, asc, eq, gt, inArray, lt, max, ne, or, sql, type SQLWrapper } from 'drizzle-orm'
import { among } from '../../core/columns'
import { takeTurns, type Context } from '../../core/context'
import { paymentStatus, returned } from '../invoices/sums'
import { invoices } from '../invoices/tables'
import { readings, requestDevices, serviceRequests, type ContractRow } from './tables'

/** Whoever changes counters and whoever charges them wait for each other. */
export const holdContract = (context: Context, id: number) => takeTurns(context, `service contract ${id}`)

/** Drafts too: whoever has begun one is about to publish it. */
export const standing = and(eq(invoices.type, 'invoices'), eq(invoices.is_canceled, false))!

/** Of an invoice that is canceled or wholly returned, the counters are open again. */
export const charges = and(standing, sql`not (${returned} > 0 and ${returned} >= ${invoices.currency_total})`)

export const invoicesOf = (contracts: number[]) =>
  and(eq(invoices.targetable_type, modelClass.afsServiceContract), among(invoices.targetable_id, contracts))

/** For each contract the service order up to which all of its counters have been charged. */
export const chargedOrders = async ({ db }: Context, contracts: number[]) => {
  const found = await db
    .select({ contract: invoices.targetable_id, order: max(invoices.service_order_id) })
    .from(invoices)
    .where(and(invoicesOf(contracts), charges))
    .groupBy(invoices.targetable_id)
  return new Map(found.map(({ contract, order }) => [contract, order ?? 0]))
}

export const isCharging = async ({ db }: Context, invoice: number) =>
  (await db.$count(invoices, and(eq(invoices.id, invoice), charges))) > 0

/** What a counter of a unit has shown in one service order. */
export interface Shown {
  request_id: number
  customer_id: number
  contract_id: number | null
  contract_device_id: number | null
  type: string
  item_id: number
  unit_code: string
  consumption_id: number
  amount: number
}

/**
 * All that the counters of these units have shown, the oldest first. Who has left a row at 0 has read nothing, but for
 * the installation of a new machine.
 */
export const shownBy = async ({ db }: Context, units: string[] | SQLWrapper, before?: number): Promise<Shown[]> =>
  Array.isArray(units) && !units.length
    ? []
    : db
        .select({
          request_id: readings.request_id,
          customer_id: serviceRequests.serviceable_id,
          contract_id: serviceRequests.contract_id,
          contract_device_id: readings.contract_device_id,
          type: serviceRequests.type,
          item_id: requestDevices.item_id,
          unit_code: readings.unit_code,
          consumption_id: readings.consumption_id,
          amount: readings.amount,
        })
        .from(readings)
        .innerJoin(serviceRequests, eq(serviceRequests.id, readings.request_id))
        .innerJoin(requestDevices, eq(requestDevices.id, readings.device_id))
        .where(
          and(
            inArray(readings.unit_code, units),
            or(gt(readings.amount, 0), eq(serviceRequests.type, 'installation')),
            before ? lt(readings.request_id, before) : undefined,
          ),
        )
        .orderBy(asc(readings.request_id), asc(readings.id))

/** The serial numbers of all units that have been read under these contracts, also of those that were taken out. */
export const unitsReadUnder = ({ db }: Context, contracts: number[]) =>
  db
    .select({ unit_code: readings.unit_code })
    .from(readings)
    .innerJoin(serviceRequests, eq(serviceRequests.id, readings.request_id))
    .where(among(serviceRequests.contract_id, contracts))

export type CounterOf = Pick<Shown, 'item_id' | 'unit_code' | 'consumption_id'>

const keyOf = ({ item_id, unit_code, consumption_id }: CounterOf) => `${item_id} ${consumption_id} ${unit_code}`

/** What each counter of each unit has shown. */
export const countersOf = (all: Shown[]) => {
  const found = new Map<string, Shown[]>()
  for (const one of all) {
    const own = found.get(keyOf(one))
    if (!own) found.set(keyOf(one), [one])
    else if (one.amount) own.push(one)
  }
  return found
}

/** Finds what one counter of one unit has shown. */
export const byCounter = (all: Shown[]) => {
  const found = countersOf(all)
  return (counter: CounterOf) => found.get(keyOf(counter)) ?? []
}

/**
 * What a unit has used on one counter under its contract since that was last charged: the last reading less the first. A
 * unit that was away begins anew: it was taken out after one of the service orders `left`, or read at another customer's.
 */
export const usedUnder = (
  contract: Pick<ContractRow, 'id' | 'contractable_id'>,
  charged: number,
  shown: Shown[],
  left: number[],
) => {
  const stays: { first: number; last: number }[] = []
  let before: Shown | undefined
  for (const one of shown) {
    if (one.customer_id !== contract.contractable_id) before = undefined
    if (one.contract_id !== contract.id) continue
    const isNew = !before || left.some(order => order >= before!.request_id && order < one.request_id)
    if (isNew || one.request_id <= charged) stays.push({ first: one.amount, last: one.amount })
    else stays.at(-1)!.last = one.amount
    before = one
  }
  return exactSum(stays.map(({ first, last }) => Math.max(0, last - first)))
}

/** Another invoice of the contract that is not paid up, or not even published. */
export const hasOpenInvoice = async ({ db }: Context, contract: number, but = 0) =>
  (await db.$count(
    invoices,
    and(
      invoicesOf([contract]),
      standing,
      ne(invoices.id, but),
      sql`(${invoices.is_draft} or ${paymentStatus} <> 'paid')`,
    ),
  )) > 0
