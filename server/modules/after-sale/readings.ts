import { exactSum } from '@contract/values'
import { and, asc, eq, gt, inArray, lt, or, type SQLWrapper } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { readings, requestDevices, serviceRequests, type ContractRow } from './tables'

// What the counters of devices have shown, and what was used between two readings.

/** Serial numbers as they are stored, each once. */
export const serialNumbers = (codes: unknown[]) => [...new Set(codes.map(code => String(code).trim()).filter(Boolean))]

/** What a counter of a unit showed, with the service order in which somebody read it. */
export interface CounterReading {
  request_id: number
  customer_id: number
  contract_id: number | null
  contract_device_id: number | null
  type: string
  item_id: number
  unit_code: string
  consumption_id: number
  amount: number
  is_new_counter: boolean
}

/**
 * All counter readings of these units, the oldest first. A row with 0 is no reading, because forms fill it in for
 * counters that nobody has read. Only a new machine can really show 0 when it is installed.
 */
export const readingsOfUnits = async (
  { db }: Context,
  units: string[] | SQLWrapper,
  before?: number,
): Promise<CounterReading[]> =>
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
          is_new_counter: readings.is_new_counter,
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

/** The serial numbers of all units that were ever read under these contracts. */
export const unitsReadUnder = ({ db }: Context, contracts: number[]) =>
  db
    .select({ unit_code: readings.unit_code })
    .from(readings)
    .innerJoin(serviceRequests, eq(serviceRequests.id, readings.request_id))
    .where(among(serviceRequests.contract_id, contracts))

type Counter = Pick<CounterReading, 'item_id' | 'unit_code' | 'consumption_id'>

const keyOf = ({ item_id, unit_code, consumption_id }: Counter) => `${item_id} ${consumption_id} ${unit_code}`

/** The readings of each counter of each unit. After the first reading, a 0 does not count. */
export const groupByCounter = (all: CounterReading[]) => {
  const groups = new Map<string, CounterReading[]>()
  for (const reading of all) {
    const group = groups.get(keyOf(reading))
    if (!group) groups.set(keyOf(reading), [reading])
    else if (reading.amount) group.push(reading)
  }
  return groups
}

/** Returns a function that finds the latest reading of a counter. */
export const latestReadingIn = (all: CounterReading[]) => {
  const groups = groupByCounter(all)
  return (counter: Counter) => groups.get(keyOf(counter))?.at(-1)
}

/** Returns a function that finds the reading after that of a service order, unless its counter was new. */
export const nextReadingIn = (all: CounterReading[], order: number) => {
  const groups = groupByCounter(all.filter(({ request_id, amount }) => request_id > order && amount > 0))
  return (counter: Counter) =>
    groups
      .get(keyOf(counter))
      ?.slice(0, 1)
      .find(({ is_new_counter }) => !is_new_counter)
}

/**
 * What a unit has used on one counter under its contract: the last reading minus the last one that was charged, or else
 * minus the first one.
 *
 * What others have used while the unit was away does not count: its first reading after the return is a new beginning. It
 * was away if it was read at another customer's, or taken out of the contract. So is that of a new counter. `takenOutAfter` names the service orders
 * after which it was taken out.
 */
export const usedUnder = (
  contract: Pick<ContractRow, 'id' | 'contractable_id'>,
  lastCharged: number,
  ofCounter: CounterReading[],
  takenOutAfter: number[],
) => {
  const stays: { first: number; last: number }[] = []
  let previous: CounterReading | undefined
  for (const reading of ofCounter) {
    if (reading.customer_id !== contract.contractable_id) previous = undefined
    if (reading.contract_id !== contract.id) continue
    const { request_id, amount, is_new_counter } = reading
    const begins =
      !previous || is_new_counter || takenOutAfter.some(order => order >= previous!.request_id && order < request_id)
    if (begins || request_id <= lastCharged) stays.push({ first: amount, last: amount })
    else stays.at(-1)!.last = amount
    previous = reading
  }
  return exactSum(stays.map(({ first, last }) => Math.max(0, last - first)))
}
