import type { Allowance } from '@contract/after-sale'
import { modelClass } from '@contract/models'
import { and, asc, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { linesOf } from '../../core/lines'
import { dealt, idsOf, one, only, outside, record, type Field, type RecordFrom } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { branchRecord, shortCustomer } from '../customers/record'
import { paymentStatus } from '../invoices/sums'
import { invoices } from '../invoices/tables'
import { shortMember } from '../team/members'
import { seenContracts } from './access'
import { byCounter, chargedOrders, invoicesOf, shownBy, standing, usedUnder } from './readings'
import { consumptionCostRecord, coverageTypeRecord, servedItem } from './setup'
import { contractDevices, serviceContracts, serviceRequests, type ContractRow } from './tables'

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

interface InvoiceableOrder {
  id: number
  /** Up to which it has been charged, as its invoice says in turn. */
  charged_order_id: number | null
  devices: {
    item_id: number
    consumption_costs: { unit_code: string; consumption_id: number; contract_device_id: number; amount: number }[]
  }[]
}

/** The newest service order whose counters wait to be charged, with what each unit has used since the last time. */
const invoiceableOrder: Field<InvoiceableOrder | null> = async (
  context,
  rows: ContractRow[],
  records: { devices: (Omit<DeviceRow, 'consumption_costs'> & { consumption_costs: Counter[] })[] }[],
) => {
  const charged = await chargedOrders(context, idsOf(rows) as number[])
  const all = await shownBy(
    context,
    records.flatMap(contract => contract.devices.flatMap(({ device_unit_codes }) => device_unit_codes)),
  )
  const shown = byCounter(all)
  return rows.map(({ id }, place) => {
    const upTo = charged.get(id) ?? 0
    const newest = all.findLast(
      ({ contract_id, type, request_id }) => contract_id === id && type !== 'installation' && request_id > upTo,
    )
    if (!newest) return null
    return {
      id: newest.request_id,
      charged_order_id: charged.get(id) ?? null,
      devices: records[place].devices.map(device => ({
        item_id: device.item_id,
        consumption_costs: device.device_unit_codes.flatMap(unit_code =>
          device.consumption_costs.map(({ id: consumption_id }) => ({
            unit_code,
            consumption_id,
            contract_device_id: device.id,
            amount: usedUnder(id, upTo, shown({ item_id: device.item_id, unit_code, consumption_id })),
          })),
        ),
      })),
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
