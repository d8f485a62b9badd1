import { modelClass } from '@contract/models'
import { and, asc, eq, gt, inArray, lt, max, ne, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import { takeTurns, type Context } from '../../core/context'
import { paymentStatus, returned } from '../invoices/sums'
import { invoices } from '../invoices/tables'
import { readings, requestDevices, serviceRequests } from './tables'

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
  contract_id: number | null
  type: string
  item_id: number
  unit_code: string
  consumption_id: number
  amount: number
}

/** All that the counters of these units have shown, the oldest first. Who has left a row at 0 has read nothing. */
export const shownBy = async ({ db }: Context, units: string[], before?: number): Promise<Shown[]> =>
  units.length
    ? db
        .select({
          request_id: readings.request_id,
          contract_id: serviceRequests.contract_id,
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
            gt(readings.amount, 0),
            before ? lt(readings.request_id, before) : undefined,
          ),
        )
        .orderBy(asc(readings.request_id), asc(readings.id))
    : []

export type CounterOf = Pick<Shown, 'item_id' | 'unit_code' | 'consumption_id'>

const keyOf = ({ item_id, unit_code, consumption_id }: CounterOf) => `${item_id} ${consumption_id} ${unit_code}`

/** Finds what one counter of one unit has shown. */
export const byCounter = (all: Shown[]) => {
  const found = new Map<string, Shown[]>()
  for (const one of all) {
    const own = found.get(keyOf(one))
    if (own) own.push(one)
    else found.set(keyOf(one), [one])
  }
  return (counter: CounterOf) => found.get(keyOf(counter)) ?? []
}

/**
 * What a unit has used on one counter since its contract was last charged for it: before the first time since an
 * installation or another contract.
 */
export const usedUnder = (contract: number, charged: number, shown: Shown[]) => {
  const own = shown.filter(({ contract_id }) => contract_id === contract)
  const latest = own.at(-1)
  if (!latest) return 0
  const begins = ({ request_id, contract_id, type }: Shown) =>
    request_id <= latest.request_id && (type === 'installation' || (contract_id && contract_id !== contract))
  const start = own.findLast(({ request_id }) => request_id <= charged) ?? shown.findLast(begins)
  return Math.max(0, latest.amount - (start?.amount ?? 0))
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
