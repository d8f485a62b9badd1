import type { Allowance } from '@contract/after-sale'
import { modelClass } from '@contract/models'
import { and, asc, desc, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { linesOf } from '../../core/lines'
import { dealt, idsOf, one, only, outside, record, type Field, type RecordFrom } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { branchRecord, shortCustomer } from '../customers/record'
import { paymentStatus } from '../invoices/sums'
import { invoices } from '../invoices/tables'
import { items } from '../items/tables'
import { shortMember } from '../team/members'
import { seenContracts } from './access'
import {
  byCounter,
  chargedOrders,
  countersOf,
  invoicesOf,
  shownBy,
  standing,
  unitsReadUnder,
  usedUnder,
} from './readings'
import { consumptionCostRecord, coverageTypeRecord, servedItem } from './setup'
import { contractDevices, formerUnits, serviceContracts, serviceRequests, type ContractRow } from './tables'

type DeviceRow = typeof contractDevices.$inferSelect
type Counter = Awaited<ReturnType<typeof consumptionCostRecord.select>>[number] & {
  details: Allowance & { contract_device_id: number; consumption_cost_id: number }
}

export const deviceLines = linesOf(contractDevices, 'contract_id', {
  fields: ['item_id', 'cost', 'device_unit_codes', 'location_coords', 'customer_branch_id', 'consumption_costs'],
  naming: 'item_id',
  check(_context, line) {
    const errors: FieldErrors = {}
    if (line.cost < 0) errors.cost = 'not_negative'
    if (typeof line.consumption_costs !== 'object' || Array.isArray(line.consumption_costs))
      errors.consumption_costs = 'wrong'
    line.device_unit_codes = [...new Set(line.device_unit_codes.map(code => String(code).trim()).filter(Boolean))]
    return errors
  },
})

/** The device's counters, each with what the contract grants on it. */
const counters: Field<Counter[]> = async (context, devices: DeviceRow[]) => {
  const ids = devices.flatMap(({ consumption_costs }) => Object.keys(consumption_costs).map(Number))
  const found = ids.length
    ? await consumptionCostRecord.select(context, among(consumptionCostRecord.table.id, [...new Set(ids)]))
    : []
  return devices.map(({ id: contract_device_id, consumption_costs }) =>
    found.flatMap(counter => {
      const allowance = consumption_costs[counter.id]
      return allowance
        ? [{ ...counter, details: { ...allowance, contract_device_id, consumption_cost_id: counter.id } }]
        : []
    }),
  )
}

interface LatestReading {
  unit_code: string
  consumption_id: number
  amount: number
}

/** What each counter of each unit has shown last, under whichever contract. */
const latestReadings: Field<LatestReading[]> = async (context, devices: DeviceRow[]) => {
  const shown = byCounter(
    await shownBy(
      context,
      devices.flatMap(({ device_unit_codes }) => device_unit_codes),
    ),
  )
  return devices.map(({ item_id, device_unit_codes, consumption_costs }) =>
    device_unit_codes.flatMap(unit_code =>
      Object.keys(consumption_costs).flatMap(id => {
        const counter = { item_id, unit_code, consumption_id: Number(id) }
        const latest = shown(counter).at(-1)
        return latest ? [{ unit_code, consumption_id: counter.consumption_id, amount: latest.amount }] : []
      }),
    ),
  )
}

const devices = deviceLines.field({
  item: one('item_id', () => servedItem),
  customer_branch: one('customer_branch_id', () => branchRecord),
  latest_readings: latestReadings,
  latest_consumption_costs: (_: Context, _rows: unknown[], records: { latest_readings: LatestReading[] }[]) =>
    records.map(({ latest_readings }) => latest_readings.at(-1) ?? null),
  consumption_costs: counters,
})

const served = only(record(serviceRequests, { representative: one('representative_id', () => shortMember) }), [
  'id',
  'type',
  'created_at',
  'representative_id',
  'representative',
])
type Served = Awaited<ReturnType<typeof served.select>>[number]

const lastService: Field<Served | null> = async (context, rows: ContractRow[]) => {
  const { id, contract_id } = serviceRequests
  const latest = context.db
    .select({ id: sql`max(${id})` })
    .from(serviceRequests)
    .where(among(contract_id, idsOf(rows)))
    .groupBy(contract_id)
  const found = await context.db
    .select({ id, contract_id })
    .from(serviceRequests)
    .where(sql`${id} in ${latest}`)
  const services = await served.select(context, among(id, idsOf(found)))
  return rows.map(row => {
    const last = found.find(service => service.contract_id === row.id)
    return services.find(service => service.id === last?.id) ?? null
  })
}

/** What one counter of one unit has used since its contract was last charged for it. */
interface Used {
  unit_code: string
  consumption_id: number
  /** None once that line is gone. */
  contract_device_id: number | null
  amount: number
  name: string
  /** What the contract grants on it, or granted until the unit was taken out. */
  details: Allowance
}

interface InvoiceableOrder {
  id: number
  /** Up to which it has been charged, as its invoice says in turn. */
  charged_order_id: number | null
  devices: { item_id: number; item: Awaited<ReturnType<typeof servedItem.select>>[number]; consumption_costs: Used[] }[]
}

type Device = Omit<DeviceRow, 'consumption_costs'> & { consumption_costs: Counter[] }

/** The newest service order whose counters wait to be charged, with what each unit that served has used. */
const invoiceableOrder: Field<InvoiceableOrder | null> = async (
  context,
  rows: ContractRow[],
  records: { devices: Device[] }[],
) => {
  const ids = idsOf(rows) as number[]
  const charged = await chargedOrders(context, ids)
  const all = await shownBy(context, unitsReadUnder(context, ids))
  const counters = [...countersOf(all).values()]
  const left = await context.db
    .select()
    .from(formerUnits)
    .where(among(formerUnits.contract_id, ids))
    .orderBy(desc(formerUnits.id))
  const named = await consumptionCostRecord.select(
    context,
    among(consumptionCostRecord.table.id, [...new Set(all.map(({ consumption_id }) => consumption_id))]),
  )
  const served = await servedItem.select(context, among(items.id, [...new Set(all.map(({ item_id }) => item_id))]))

  return rows.map((contract, place) => {
    const { devices } = records[place]
    const upTo = charged.get(contract.id) ?? 0
    const newest = all.findLast(
      ({ contract_id, type, request_id }) =>
        contract_id === contract.id && type !== 'installation' && request_id > upTo,
    )
    if (!newest) return null
    const used = counters.flatMap(shown => {
      const last = shown.findLast(({ contract_id }) => contract_id === contract.id)
      if (!last) return []
      const { item_id, unit_code, consumption_id } = last
      const former = left.filter(
        unit => unit.contract_id === contract.id && unit.item_id === item_id && unit.unit_code === unit_code,
      )
      const amount = usedUnder(
        contract,
        upTo,
        shown,
        former.map(({ last_order_id }) => last_order_id),
      )
      const ofItem = devices.filter(device => device.item_id === item_id)
      const line =
        ofItem.find(({ device_unit_codes }) => device_unit_codes.includes(unit_code)) ??
        ofItem.find(({ id }) => id === last.contract_device_id)
      const granted = line
        ? line.consumption_costs.find(({ id }) => id === consumption_id)?.details
        : former[0]?.consumption_costs[consumption_id]
      const { name } = named.find(({ id }) => id === consumption_id)!
      return granted
        ? [{ item_id, unit_code, consumption_id, contract_device_id: line?.id ?? null, amount, name, details: granted }]
        : []
    })
    return {
      id: newest.request_id,
      charged_order_id: charged.get(contract.id) ?? null,
      devices: served.flatMap(item => {
        const own = used.filter(({ item_id }) => item_id === item.id)
        return own.length ? [{ item_id: item.id, item, consumption_costs: own }] : []
      }),
    }
  })
}

interface ContractInvoice {
  id: number
  branch_id: number
  display_id: number
  /** None while it is a draft. */
  status: 'paid' | 'partially_paid' | 'unpaid' | null
}

const contractInvoices: Field<ContractInvoice[]> = async ({ db }, rows: ContractRow[]) => {
  const found = await db
    .select({
      contract: invoices.targetable_id,
      id: invoices.id,
      branch_id: invoices.branch_id,
      display_id: invoices.display_id,
      status: sql<ContractInvoice['status']>`case when not ${invoices.is_draft} then ${paymentStatus} end`,
    })
    .from(invoices)
    .where(and(invoicesOf(idsOf(rows) as number[]), standing))
    .orderBy(asc(invoices.id))
  return dealt(
    rows,
    found.map(({ contract, ...invoice }) => [contract, invoice]),
  )
}

const unreached = outside(serviceContracts, context => seenContracts(context, 'update'))

export const contractRecord = record(serviceContracts, {
  is_of_others: (context, rows: ContractRow[]) =>
    context.can('afs_contracts_modify') ? unreached(context, rows) : rows.map(() => true),
  contractable_type: (_: Context, rows: ContractRow[]) => rows.map(() => modelClass.customer),
  contractable: one('contractable_id', () => shortCustomer),
  coverage_type: one('coverage_type_id', () => coverageTypeRecord),
  representative: one('representative_id', () => shortMember),
  devices,
  last_service: lastService,
  invoiceable_service_order: invoiceableOrder,
  invoices: contractInvoices,
})

export type AfsServiceContract = RecordFrom<typeof contractRecord>
export type AfsCodedDevice = AfsServiceContract['devices'][number]
