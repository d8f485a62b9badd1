import { excessHint } from '@contract/after-sale'
import { eq, inArray } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { linesOf } from '../../core/lines'
import { faultsOfNegatives, Refusal, type FieldErrors } from '../../core/refusal'
import { filled } from '../../core/texts'
import { chargedOrders, holdContract } from './contract-invoices'
import { latestReadingIn, nextReadingIn, readingsOfUnits, serialNumbers } from './readings'
import { contractDevices, readings, requestDevices, serviceContracts, type RequestRow } from './tables'
import { texts } from './texts'

// The devices of a service order, with the readings of their counters.

const readingLines = linesOf(readings, 'device_id', {
  fields: ['consumption_id', 'contract_device_id', 'unit_code', 'amount', 'is_new_counter'],
  check: (_context, line) => faultsOfNegatives(line, ['amount']),
})

/** The devices of a service order. Each has the counter readings of its units. */
export const requestLines = linesOf(requestDevices, 'request_id', {
  fields: ['item_id', 'device_unit_codes', 'location_coords'],
  naming: 'item_id',
  lines: { consumption_costs: readingLines },
  complete(_context, line, sent) {
    line.device_unit_codes = serialNumbers(line.device_unit_codes)
    if (sent.consumption_costs !== undefined)
      line.consumption_costs = line.consumption_costs.filter(row => line.device_unit_codes.includes(row.unit_code))
  },
})

type Device = Awaited<ReturnType<typeof requestLines.read>>[number]
type Reading = Device['consumption_costs'][number]

/** A counter that nobody has read shows 0. */
const isBelowLast = ({ amount, previous_amount }: Reading) => amount > 0 && amount < previous_amount

const readingsOf = (devices: Device[]) => devices.flatMap(({ consumption_costs }) => consumption_costs)

/** Adds to each reading the previous one of the same counter, and a hint at what it costs. */
export const completeReadings = async (context: Context, devices: Device[], before: RequestRow | undefined) => {
  const rows = readingsOf(devices)
  if (!rows.length) return
  const units = rows.map(({ unit_code }) => unit_code)
  const previousReading = latestReadingIn(await readingsOfUnits(context, units, before?.id))
  const ids = rows.flatMap(({ contract_device_id }) => contract_device_id ?? [])
  const covered = await context.db.select().from(contractDevices).where(among(contractDevices.id, ids))
  for (const { item_id, consumption_costs } of devices)
    for (const row of consumption_costs) {
      const device = covered.find(({ id }) => id === row.contract_device_id)
      row.previous_amount = previousReading({ ...row, item_id })?.amount ?? 0
      row.is_new_counter &&= isBelowLast(row)
      row.cost = excessHint(row, device?.consumption_costs[row.consumption_id])
    }
}

/** Readings as a text, by which two lists of them can be compared. Counters that nobody has read do not count. */
const asText = (rows: Reading[]) =>
  rows
    .filter(({ amount }) => amount)
    .map(row => `${row.consumption_id} ${row.amount} ${row.is_new_counter} ${row.unit_code}`)
    .sort()
    .join()

/** Readings that an invoice has charged can be neither changed nor moved to another contract. */
export const checkCharged = async (
  context: Context,
  before: RequestRow,
  { contract_id }: Partial<RequestRow>,
  devices: Device[],
  former: Device[],
) => {
  const contracts = [...new Set([before.contract_id, contract_id])].flatMap(id => id ?? [])
  if (!contracts.length) return
  for (const id of contracts.sort((one, other) => one - other)) await holdContract(context, id)
  const charged = await chargedOrders(context, contracts)
  if (!contracts.some(id => before.id <= (charged.get(id) ?? 0))) return
  const stored = readingsOf(former)
  const isMoved = contract_id !== before.contract_id && stored.some(({ amount }) => amount)
  if (isMoved || asText(stored) !== asText(readingsOf(devices))) throw new Refusal(409, texts.charged)
}

/**
 * A service order under a contract can have only devices and counters of that contract. Those that it has already may
 * stay, also when they have been taken out of the contract since.
 */
export const faultsOfDevices = async (
  context: Context,
  request: Partial<RequestRow>,
  devices: Device[],
  before: RequestRow | undefined,
  former: Device[],
) => {
  const { db } = context
  const errors: FieldErrors = {}
  const units = readingsOf(devices).map(({ unit_code }) => unit_code)
  const nextReading = nextReadingIn(before ? await readingsOfUnits(context, units) : [], before?.id ?? 0)
  const ofCustomer = db
    .select({ id: serviceContracts.id })
    .from(serviceContracts)
    .where(eq(serviceContracts.contractable_id, request.serviceable_id!))
  const covered = await db
    .select()
    .from(contractDevices)
    .where(
      request.contract_id
        ? eq(contractDevices.contract_id, request.contract_id)
        : inArray(contractDevices.contract_id, ofCustomer),
    )
  const stored = readingsOf(former)
  devices.forEach((device, place) => {
    const ofItem = covered.filter(({ item_id }) => item_id === device.item_id)
    const kept = former.filter(
      ({ id, item_id }) =>
        before!.contract_id === request.contract_id && id === device.id && item_id === device.item_id,
    )
    const codes = [...ofItem, ...kept].flatMap(({ device_unit_codes }) => device_unit_codes)
    const isCovered = ofItem.length + kept.length > 0 && device.device_unit_codes.every(code => codes.includes(code))
    if (request.contract_id && !isCovered) errors[`devices.${place}.item_id`] = texts.not_covered

    const isGranted = ({ contract_device_id, consumption_id }: Reading) =>
      ofItem.some(({ id, consumption_costs }) => id === contract_device_id && consumption_costs[consumption_id])
    const isKept = ({ unit_code, consumption_id }: Reading) =>
      stored.some(row => row.unit_code === unit_code && row.consumption_id === consumption_id)
    if (!device.consumption_costs.every(row => isGranted(row) || isKept(row)))
      errors[`devices.${place}.consumption_costs`] = 'wrong'
    // A slip would make the next invoice charge all pages since then once more.
    device.consumption_costs.forEach((row, at) => {
      const isStored = stored.some(({ id, amount }) => id === row.id && amount === row.amount)
      if (isBelowLast(row) && !row.is_new_counter && !isStored)
        errors[`devices.${place}.consumption_costs.${at}.amount`] = filled(texts.below_last, {
          last: row.previous_amount,
        })
      const next = nextReading({ ...row, item_id: device.item_id })
      if (next && row.amount > next.amount && !isStored)
        errors[`devices.${place}.consumption_costs.${at}.amount`] = filled(texts.above_next, { next: next.amount })
    })
  })
  return errors
}
