/*
 * Builds the form in which the API returns a service contract, and the rules for saving its device
 * lines. Each computed field gets all rows at once and returns one entry per row in the same
 * order, so its queries do not multiply with the rows; dropping or reordering entries would give a
 * contract the data of another. Device lines are completed and checked for writing, and for
 * reading they gain their item, branch, counters and latest readings. The contract record combines
 * them with its last order, open period and invoices.
 */
import type { Allowance } from '@contract/after-sale'
import { modelClass } from '@contract/models'
import { and, asc, gte, isNull, or, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { today } from '../../core/dates'
import { linesOf } from '../../core/lines'
import { dealt, idsOf, one, only, outside, record, type Field, type Found, type RecordFrom } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { branchRecord, shortCustomer } from '../customers'
import { paymentStatus } from '../invoices'
import { invoices } from '../invoices/tables'
import { handsOverRecords } from '../team/handover'
import { shortMember } from '../team/members'
import { seenContracts } from './access'
import { invoicesOf, openPeriods, standing } from './contract-invoices'
import { invoiceableOrder } from './invoiceable-order'
import { latestReadingIn, readingsOfUnits, serialNumbers } from './readings'
import { consumptionCostRecord, coverageTypeRecord, servedItem } from './setup'
import { contractDevices, serviceContracts, serviceRequests, type ContractRow } from './tables'

// How the API shows a service contract with its devices.

type DeviceRow = typeof contractDevices.$inferSelect
type Counter = Found<typeof consumptionCostRecord> & {
  details: Allowance & { contract_device_id: number; consumption_cost_id: number }
}

export const deviceLines = linesOf(contractDevices, 'contract_id', {
  fields: ['item_id', 'cost', 'device_unit_codes', 'location_coords', 'customer_branch_id', 'consumption_costs'],
  naming: 'item_id',
  // Readings are looked up by these codes later, so they are stored in the form that serialNumbers
  // gives them.
  complete: (_context, line) => (line.device_unit_codes = serialNumbers(line.device_unit_codes)),
  check(_context, line) {
    const errors: FieldErrors = {}
    if (line.cost < 0) errors.cost = 'not_negative'
    // An array is an object for typeof too, so it needs its own test. Its indexes would otherwise
    // be read as ids of counters.
    if (typeof line.consumption_costs !== 'object' || Array.isArray(line.consumption_costs))
      errors.consumption_costs = 'wrong'
    return errors
  },
})

/** The counters of a device, each with what the contract grants on it. */
const counters: Field<Counter[]> = async (context, devices: DeviceRow[]) => {
  // The stored object has ids of counters as keys, and keys are strings, so they become numbers
  // for the query. Devices often share counters, hence the Set below.
  const ids = devices.flatMap(({ consumption_costs }) => Object.keys(consumption_costs).map(Number))
  const found = ids.length
    ? await consumptionCostRecord.select(context, among(consumptionCostRecord.table.id, [...new Set(ids)]))
    : []
  return devices.map(({ id: contract_device_id, consumption_costs }) =>
    found.flatMap(counter => {
      // The counters found belong to all devices together. If one device has counter 1 and another
      // has 1 and 2, the first finds no allowance for 2 and leaves it out.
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

/** The latest reading of each counter of each unit, also if it was read under another contract. */
const latestReadings: Field<LatestReading[]> = async (context, devices: DeviceRow[]) => {
  const units = devices.flatMap(({ device_unit_codes }) => device_unit_codes)
  // Reads the units of all devices in one call; the function it yields then answers for one
  // counter at a time.
  const latestReading = latestReadingIn(await readingsOfUnits(context, units))
  return devices.map(({ item_id, device_unit_codes, consumption_costs }) =>
    device_unit_codes.flatMap(unit_code =>
      Object.keys(consumption_costs).flatMap(id => {
        const counter = { item_id, unit_code, consumption_id: Number(id) }
        const latest = latestReading(counter)
        // A counter without a reading is left out, so two units with two counters give at most
        // four entries.
        return latest ? [{ unit_code, consumption_id: counter.consumption_id, amount: latest.amount }] : []
      }),
    ),
  )
}

const devices = deviceLines.field({
  item: one('item_id', () => servedItem),
  customer_branch: one('customer_branch_id', () => branchRecord),
  latest_readings: latestReadings,
  // Takes the last entry in the order of units and then counters, not by date: for units A and B
  // with counters 1 and 2, all read, it is counter 2 of B. Null if nothing has been read. It
  // depends on latest_readings being worked out already.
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
type Served = Found<typeof served>

/**
 * The last service is the order with the highest id, whatever its date. A contract without orders
 * gets null.
 */
const lastService: Field<Served | null> = async (context, rows: ContractRow[]) => {
  const { id, contract_id } = serviceRequests
  // Not awaited, so it becomes a subquery of the next statement instead of a query of its own.
  const latest = context.db
    .select({ id: sql`max(${id})` })
    .from(serviceRequests)
    .where(among(contract_id, idsOf(rows)))
    .groupBy(contract_id)
  // The records in served do not carry contract_id, so this query keeps which order belongs to
  // which contract.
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

interface ContractInvoice {
  id: number
  branch_id: number
  display_id: number
  /** Null for a draft. */
  status: 'paid' | 'partially_paid' | 'unpaid' | null
}

/**
 * Canceled invoices are left out and drafts stay in. The case has no else, which is what makes the
 * status of a draft null.
 */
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
  // Without the permission to modify contracts, each one counts as that of others. With it, those
  // outside the reach of seenContracts for updates do.
  is_of_others: (context, rows: ContractRow[]) =>
    context.can('afs_contracts_modify') ? unreached(context, rows) : rows.map(() => true),
  contractable_type: (_: Context, rows: ContractRow[]) => rows.map(() => modelClass.customer),
  contractable: one('contractable_id', () => shortCustomer),
  coverage_type: one('coverage_type_id', () => coverageTypeRecord),
  representative: one('representative_id', () => shortMember),
  devices,
  last_service: lastService,
  invoiceable_service_order: invoiceableOrder,
  open_period: openPeriods,
  invoices: contractInvoices,
})

// Limits the handover to contracts that still run: those without an end, and those that end today
// or later.
handsOverRecords(contractRecord, 'representative_id', context =>
  or(isNull(serviceContracts.coverage_ends_at), gte(serviceContracts.coverage_ends_at, today(context))),
)

/**
 * Derived from the record, so a field added or changed above reaches the users of these types by
 * itself.
 */
export type AfsServiceContract = RecordFrom<typeof contractRecord>
export type AfsCodedDevice = AfsServiceContract['devices'][number]
