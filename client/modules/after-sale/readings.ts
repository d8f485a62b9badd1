import { excessHint } from '@contract/after-sale'
import type { AfsCodedDevice, AfsServiceContract } from './store'

// The counter readings of a service order, as its form has them.

export interface ReadingRow {
  unit_code: string
  consumption_id: number
  contract_device_id: number | null
  amount: number | null
  previous_amount: number
  is_new_counter?: boolean
  cost: number
}

/** A counter never runs backwards, so such a reading is a slip, or that of a new counter. */
export const isBelowLast = ({ amount, previous_amount }: ReadingRow) => Boolean(amount && amount < previous_amount)

export interface ServiceLine {
  id?: number
  item_id: number | null
  item: { id: number; name: string; code?: string | null } | null
  device_unit_codes: string[]
  location_coords: string | null
  consumption_costs: ReadingRow[]
}

type Contract = Pick<AfsServiceContract, 'devices'> | null | undefined

export const contractDeviceOf = (contract: Contract, item_id?: number | null) =>
  contract?.devices.find(device => device.item_id === item_id)

/** One row for each unit and counter of the device. Existing readings stay. */
export const readingRows = (contract: Contract, line: Pick<ServiceLine, 'item_id'> & Partial<ServiceLine>) => {
  const { device_unit_codes: codes = [], consumption_costs: known = [] } = line
  const device = contractDeviceOf(contract, line.item_id)
  const rows = known.filter(({ unit_code }) => codes.includes(unit_code))
  for (const unit_code of codes)
    for (const { details } of device?.consumption_costs ?? []) {
      const { consumption_cost_id: consumption_id, contract_device_id } = details
      const isCounter = (row: { unit_code: string; consumption_id: number }) =>
        row.unit_code === unit_code && row.consumption_id === consumption_id
      if (rows.some(isCounter)) continue
      const previous_amount = device!.latest_readings.find(isCounter)?.amount ?? 0
      rows.push({ unit_code, consumption_id, contract_device_id, amount: 0, previous_amount, cost: 0 })
    }
  return rows
}

/** Turns a device of a contract into a line of a service order. */
export const lineOfDevice = (contract: Contract, device: AfsCodedDevice): ServiceLine => {
  const { item_id, item, device_unit_codes, location_coords } = device
  const line = { item_id, item, device_unit_codes: [...device_unit_codes], location_coords }
  return { ...line, consumption_costs: readingRows(contract, line) }
}

/** The counter of a reading, with what the contract grants on it. */
export const counterOf = (contract: Contract, row: Pick<ReadingRow, 'consumption_id' | 'contract_device_id'>) => {
  const counters = contract?.devices.flatMap(device => device.consumption_costs) ?? []
  const ofType = counters.filter(({ id }) => id === row.consumption_id)
  return ofType.find(({ details }) => details.contract_device_id === row.contract_device_id) ?? ofType[0]
}

export const priceReading = (contract: Contract, row: ReadingRow) => {
  row.cost = excessHint(row, counterOf(contract, row)?.details)
}
