import { longestResponse } from '@contract/after-sale'
import { isReturn } from '@contract/invoices'
import { modelClass } from '@contract/models'
import { isNumeric, sumOf } from '@contract/values'
import { and, desc, eq, inArray, max, or, sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { onRecordEvent } from '../../core/events'
import { invalid, Refusal, type FieldErrors } from '../../core/refusal'
import { equals, matches, resource, type ListFilter } from '../../core/resource'
import { anywhere } from '../../core/search'
import { faultOfCustomer } from '../customers/access'
import { byCustomerPhone } from '../customers/list'
import { customerBranches, customers } from '../customers/tables'
import { defineInvoiceOrigin } from '../invoices/check'
import { findInvoice, isPublished, returnsOf } from '../invoices/documents'
import { invoices, type InvoiceRow } from '../invoices/tables'
import { items } from '../items/tables'
import { contractsPath, readingContracts, seenContracts } from './access'
import { contractRecord, deviceLines } from './contract-record'
import { chargedOrders, hasOpenInvoice, holdContract, invoicesOf, isCharging } from './readings'
import { consumptionCosts, contractDevices, formerUnits, serviceContracts, serviceRequests } from './tables'
import { texts } from './texts'

/** For a record whose customer stands in a column of another name. */
export const faultOfParty = async <Column extends string>(
  context: Context,
  column: Column,
  values: { [K in Column]?: number | null },
  before?: { [K in Column]?: number | null },
): Promise<FieldErrors> => {
  const { customer_id } = await faultOfCustomer(
    context,
    { customer_id: values[column] },
    { customer_id: before?.[column] },
  )
  return customer_id ? { [column]: customer_id } : {}
}

/** Pickers find a contract by a serial number, by an item, or else by its number or customer. */
const search: ListFilter = (text, { db, query }) => {
  const sought = String(text ?? '').trim()
  if (!sought) return undefined
  const { contract_id, item_id, device_unit_codes } = contractDevices
  const devices = db.select({ id: contract_id }).from(contractDevices).innerJoin(items, eq(items.id, item_id))
  if (query.search_by === 'serial_number')
    return inArray(serviceContracts.id, devices.where(sql`${device_unit_codes}::text ilike ${anywhere(sought)}`))
  if (query.search_by === 'item')
    return inArray(serviceContracts.id, devices.where(matches([items.name, items.code], sought)))
  const named = db
    .select({ id: customers.id })
    .from(customers)
    .where(matches([customers.company_name], sought))
  return or(
    inArray(serviceContracts.contractable_id, named),
    isNumeric(sought) ? equals(serviceContracts.id, sought) : undefined,
  )
}

/** Counters are named by their ids, and each grants something that is not below zero. */
const faultsOfCounters = async ({ db }: Context, lines: { consumption_costs: object }[]) => {
  const errors: FieldErrors = {}
  const known = new Set(
    (await db.select({ id: consumptionCosts.id }).from(consumptionCosts)).map(({ id }) => String(id)),
  )
  lines.forEach(({ consumption_costs }, index) => {
    const granted = Object.entries(consumption_costs ?? {})
    const isWrong = granted.some(([id, allowance]) => {
      const figures = [allowance?.amount, allowance?.free_amount, allowance?.cost]
      return (
        !known.has(id) || figures.some(figure => !isNumeric(figure ?? 0) || Number(figure) < 0 || Number(figure) > 1e12)
      )
    })
    if (isWrong) errors[`devices.${index}.consumption_costs`] = 'wrong'
  })
  return errors
}

const faultsOfBranches = async ({ db }: Context, customer: number, lines: { customer_branch_id: number | null }[]) => {
  if (!lines.some(line => line.customer_branch_id)) return {}
  const own = await db
    .select({ id: customerBranches.id })
    .from(customerBranches)
    .where(eq(customerBranches.customer_id, customer))
  return Object.fromEntries(
    lines.flatMap(({ customer_branch_id }, index) =>
      customer_branch_id && !own.some(({ id }) => id === customer_branch_id)
        ? [[`devices.${index}.customer_branch_id`, 'missing_record' as const]]
        : [],
    ),
  )
}

const isUsed = async ({ db }: Context, id: number) =>
  (await db.$count(serviceRequests, eq(serviceRequests.contract_id, id))) +
    (await db.$count(invoices, invoicesOf([id]))) >
  0

type Units = Pick<typeof contractDevices.$inferSelect, 'item_id' | 'device_unit_codes' | 'consumption_costs'>[]

const unitsOf = (devices: Units) =>
  devices.flatMap(({ item_id, device_unit_codes, consumption_costs }) =>
    device_unit_codes.map(unit_code => ({ item_id, unit_code, consumption_costs })),
  )

/** What units have used until they were taken out is charged by what the contract granted on them. */
const keepTerms = async ({ db }: Context, contract_id: number, former: Units, devices: Units) => {
  const units = unitsOf(devices)
  const gone = unitsOf(former).filter(
    one => !units.some(({ item_id, unit_code }) => item_id === one.item_id && unit_code === one.unit_code),
  )
  if (!gone.length) return
  const [{ newest }] = await db.select({ newest: max(serviceRequests.id) }).from(serviceRequests)
  await db.insert(formerUnits).values(gone.map(unit => ({ ...unit, contract_id, last_order_id: newest ?? 0 })))
}

export const contractResource = resource(contractsPath, contractRecord, {
  fields: [
    'contractable_id',
    'type',
    'coverage_type_id',
    'coverage_starts_at',
    'coverage_ends_at',
    'amount_type',
    'invoicing_period',
    'representative_id',
    'response_time',
    'response_unit',
    'visits_count',
  ],
  lines: { devices: deviceLines },
  scope: seenContracts,
  where: {
    contractable_id: id => equals(serviceContracts.contractable_id, id),
    customer_id: id => equals(serviceContracts.contractable_id, id),
    contract_id: id => equals(serviceContracts.id, id),
    phone_number: byCustomerPhone(serviceContracts.contractable_id),
    search,
  },
  order: [desc(serviceContracts.id)],
  rights: {
    view: readingContracts,
    create: 'afs_contracts_modify',
    update: 'afs_contracts_modify',
    delete: 'superAdmin',
  },
  complete(context, values, before) {
    if (!before) values.representative_id ??= context.member!.id
  },
  async check(context, values, before, { devices }) {
    const contract = { ...before, ...values }
    if (before && contract.contractable_id !== before.contractable_id) {
      await holdContract(context, before.id)
      if (await isUsed(context, before.id)) throw new Refusal(409, texts.keeps_customer)
    }
    const { coverage_starts_at: from, coverage_ends_at: to } = contract
    const errors: FieldErrors = {}
    if (from && to && to < from) errors.coverage_ends_at = 'before_start'
    for (const field of ['response_time', 'visits_count'] as const)
      if ((contract[field] ?? 0) < 0) errors[field] = 'not_negative'
    const { response_time, response_unit = 'hours' } = contract
    if ((response_time ?? 0) > longestResponse[response_unit]) errors.response_time = 'too_long'
    return {
      ...errors,
      ...(await faultOfParty(context, 'contractable_id', values, before)),
      ...(await faultsOfCounters(context, devices)),
      ...(await faultsOfBranches(context, contract.contractable_id!, devices)),
    }
  },
  saved: (context, { id }, _body, _before, { devices }, _changes, former) =>
    keepTerms(context, id, former.devices, devices),
  async remove(context, { id }) {
    if (await isUsed(context, id)) throw new Refusal(409, texts.contract_in_use)
    await context.db.delete(serviceContracts).where(eq(serviceContracts.id, id))
  },
})

const checkCustomer = async ({ db }: Context, invoice: InvoiceRow, before?: InvoiceRow) => {
  const customer = invoice.client_type === 'anonymous' ? null : invoice.customer_id
  if (customer === before?.customer_id) return
  const ofCustomer = and(
    eq(serviceContracts.id, invoice.targetable_id!),
    eq(serviceContracts.contractable_id, customer!),
  )
  if (!customer || !(await db.$count(serviceContracts, ofCustomer)))
    throw invalid({ customer_id: texts.customer_of_contract }, texts.customer_of_contract)
}

/** A contract is invoiced once at a time, to its own customer, and no counter of it twice. */
defineInvoiceOrigin(modelClass.afsServiceContract, async (context, invoice, before) => {
  const target_type = 'maintenance' as const
  const contract = invoice.targetable_id!
  if (!before) await holdContract(context, contract)
  await checkCustomer(context, invoice, before)
  if (before) return { target_type, service_order_id: before.service_order_id }
  if (await hasOpenInvoice(context, contract, invoice.id)) throw new Refusal(409, texts.pay_first)
  const { service_order_id } = invoice
  if (!service_order_id) return { target_type, service_order_id: null }
  const ofContract = and(eq(serviceRequests.id, service_order_id), eq(serviceRequests.contract_id, contract))
  if (!(await context.db.$count(serviceRequests, ofContract))) throw invalid({ service_order_id: 'missing_record' })
  const charged = (await chargedOrders(context, [contract])).get(contract) ?? 0
  // A form says from where on it has counted.
  const { charged_order_id: begun = charged } = context.body
  if (service_order_id <= charged || Number(begun) !== charged) throw new Refusal(409, texts.charged_meanwhile)
  return { target_type, service_order_id }
})

/**
 * An invoice charges from where the one before it has ended, so the newest is taken back first. Its counters are open from
 * then on: others may have changed or charged them, and it never charges them again.
 */
onRecordEvent(async (context, { name, table, record, changes }) => {
  if (table !== invoices) return
  const former = Object.fromEntries(Object.entries(changes).map(([field, [old]]) => [field, old]))
  // A new return takes nothing back until it is there.
  const before = { ...record, ...former, ...(name === 'created' && { is_draft: true }) } as InvoiceRow
  const sale = isReturn(before.type) ? await findInvoice(context, before.reference_id) : before
  if (sale?.targetable_type !== modelClass.afsServiceContract || !sale.service_order_id) return
  const returns = (await returnsOf(context, sale.id)).filter(({ id }) => id !== before.id)
  if (sale !== before && isPublished(before)) returns.push(before)
  const returned = sumOf(returns, 'currency_total')
  const wasCharging = !sale.is_canceled && !(returned > 0 && returned >= sale.currency_total)
  const charging = await isCharging(context, sale.id)
  if (charging === wasCharging) return
  if (charging) throw new Refusal(409, texts.stays_returned)
  const charged = await chargedOrders(context, [sale.targetable_id!])
  if ((charged.get(sale.targetable_id!) ?? 0) > sale.service_order_id) throw new Refusal(409, texts.charged_since)
})
