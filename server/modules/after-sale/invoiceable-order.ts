import type { Allowance } from '@contract/after-sale'
import { desc } from 'drizzle-orm'
import { among } from '../../core/columns'
import { idsOf, type Field, type Found } from '../../core/record'
import { items } from '../items/tables'
import { chargedOrders } from './contract-invoices'
import { groupByCounter, readingsOfUnits, unitsReadUnder, usedUnder, type CounterReading } from './readings'
import { consumptionCostRecord, servedItem } from './setup'
import { formerUnits, type ContractRow } from './tables'

// What the next invoice of a contract can charge for the use of its devices.

/** What a unit has used on one counter since its contract was last charged. */
interface Used {
  unit_code: string
  consumption_id: number
  /** Null if the device has been removed from the contract. */
  contract_device_id: number | null
  amount: number
  name: string
  /** What the contract grants on this counter, or granted when the unit was taken out. */
  details: Allowance
}

interface InvoiceableOrder {
  id: number
  /** The order up to which readings have been charged. The form of the invoice sends it back. */
  charged_order_id: number | null
  devices: { item_id: number; item: Found<typeof servedItem>; consumption_costs: Used[] }[]
}

interface Device {
  id: number
  item_id: number
  device_unit_codes: string[]
  consumption_costs: { id: number; details: Allowance }[]
}

/** The device of the contract to which a unit belongs. A unit that was exchanged belongs to the one under which it was read. */
const deviceOf = (devices: Device[], { item_id, unit_code, contract_device_id }: CounterReading) => {
  const ofItem = devices.filter(device => device.item_id === item_id)
  return (
    ofItem.find(({ device_unit_codes }) => device_unit_codes.includes(unit_code)) ??
    ofItem.find(({ id }) => id === contract_device_id)
  )
}

/** The newest service order with readings that can be charged, and what each unit has used until then. */
export const invoiceableOrder: Field<InvoiceableOrder | null> = async (
  context,
  contracts: ContractRow[],
  records: { devices: Device[] }[],
) => {
  const ids = idsOf(contracts) as number[]
  const charged = await chargedOrders(context, ids)
  const readings = await readingsOfUnits(context, unitsReadUnder(context, ids))
  const counters = [...groupByCounter(readings).values()]
  const takenOut = await context.db
    .select()
    .from(formerUnits)
    .where(among(formerUnits.contract_id, ids))
    .orderBy(desc(formerUnits.id))
  const counterIds = [...new Set(readings.map(({ consumption_id }) => consumption_id))]
  const named = await consumptionCostRecord.select(context, among(consumptionCostRecord.table.id, counterIds))
  const itemIds = [...new Set(readings.map(({ item_id }) => item_id))]
  const served = await servedItem.select(context, among(items.id, itemIds))

  return contracts.map((contract, place) => {
    const lastCharged = charged.get(contract.id) ?? 0
    const newest = readings.findLast(
      ({ contract_id, type, request_id }) =>
        contract_id === contract.id && type !== 'installation' && request_id > lastCharged,
    )
    if (!newest) return null

    const used = counters.flatMap(ofCounter => {
      const last = ofCounter.findLast(({ contract_id }) => contract_id === contract.id)
      if (!last) return []
      const { item_id, unit_code, consumption_id } = last
      const removals = takenOut.filter(
        unit => unit.contract_id === contract.id && unit.item_id === item_id && unit.unit_code === unit_code,
      )
      const device = deviceOf(records[place].devices, last)
      const details = device
        ? device.consumption_costs.find(({ id }) => id === consumption_id)?.details
        : removals[0]?.consumption_costs[consumption_id]
      if (!details) return []
      const orders = removals.map(({ last_order_id }) => last_order_id)
      const amount = usedUnder(contract, lastCharged, ofCounter, orders)
      const { name } = named.find(({ id }) => id === consumption_id)!
      return [{ item_id, unit_code, consumption_id, contract_device_id: device?.id ?? null, amount, name, details }]
    })
    return {
      id: newest.request_id,
      charged_order_id: charged.get(contract.id) ?? null,
      devices: served.flatMap(item => {
        const ofItem = used.filter(({ item_id }) => item_id === item.id)
        return ofItem.length ? [{ item_id: item.id, item, consumption_costs: ofItem }] : []
      }),
    }
  })
}
