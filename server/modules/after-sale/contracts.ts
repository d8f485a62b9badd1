/*
 * Defines the resource through which service contracts are listed, checked, saved and deleted,
 * together with the filters and fault finders it needs. On saving, `complete` fills in a default,
 * `check` gathers the faults of the contract and of its device lines, and `saved` compares the
 * former devices with the new ones. Units that have left the contract are stored with their terms
 * in `formerUnits`, from which the next invoice is worked out. `isUsed` guards both the deletion
 * of a contract and a change of its customer.
 */
import { longestResponse } from '@contract/after-sale'
import { isNumeric } from '@contract/values'
import { desc, eq, inArray, max, or, sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { Refusal, type FieldErrors } from '../../core/refusal'
import { byTextOf, equals, matches, resource, type ListFilter } from '../../core/resource'
import { anywhere } from '../../core/search'
import { byCustomerPhone, faultOfCustomer } from '../customers'
import { customerBranches, customers } from '../customers/tables'
import { invoices } from '../invoices/tables'
import { items } from '../items/tables'
import { contractsPath, readingContracts, seenContracts } from './access'
import { contractRecord, deviceLines } from './contract-record'
import { holdContract, invoicesOf } from './contract-invoices'
import { consumptionCosts, contractDevices, formerUnits, serviceContracts, serviceRequests } from './tables'
import { texts } from './texts'

// Service contracts are made and changed here.

/** Like `faultOfCustomer`, for a record that has its customer in a column with another name. */
export const faultOfParty = async <Column extends string>(
  context: Context,
  column: Column,
  values: { [K in Column]?: number | null },
  before?: { [K in Column]?: number | null },
): Promise<FieldErrors> => {
  // `faultOfCustomer` reads and reports `customer_id`, so the values go in under that name and its
  // fault comes back under the caller's column, here `contractable_id`.
  const { customer_id } = await faultOfCustomer(
    context,
    { customer_id: values[column] },
    { customer_id: before?.[column] },
  )
  return customer_id ? { [column]: customer_id } : {}
}

/** Pickers search by serial number, by item, or else by the number and the customer of the contract. */
const search: ListFilter = (text, { db, query }) => {
  // A blank text gives no condition, so the picker then shows the list unsearched.
  const sought = String(text ?? '').trim()
  if (!sought) return undefined
  const { contract_id, item_id, device_unit_codes } = contractDevices
  const devices = db.select({ id: contract_id }).from(contractDevices).innerJoin(items, eq(items.id, item_id))
  // The whole list of codes is cast to one text, so a single pattern covers all serial numbers of
  // a device line.
  if (query.search_by === 'serial_number')
    return inArray(serviceContracts.id, devices.where(sql`${device_unit_codes}::text ilike ${anywhere(sought)}`))
  if (query.search_by === 'item')
    return inArray(serviceContracts.id, devices.where(matches([items.name, items.code], sought)))
  // A text that is not a number is sought in the company name only; `or` leaves out the undefined
  // part. The text 120 finds contract 120 as well as customers with 120 in their name.
  return or(
    byTextOf(serviceContracts.contractable_id, [customers.company_name])(sought),
    isNumeric(sought) ? equals(serviceContracts.id, sought) : undefined,
  )
}

/** Each counter must exist, and what the contract grants on it must not be negative. */
const faultsOfCounters = async ({ db }: Context, lines: { consumption_costs: object }[]) => {
  const errors: FieldErrors = {}
  // The ids become strings because `Object.entries` gives the keys of `consumption_costs` as
  // strings; a set of numbers would match none of them.
  const known = new Set(
    (await db.select({ id: consumptionCosts.id }).from(consumptionCosts)).map(({ id }) => String(id)),
  )
  lines.forEach(({ consumption_costs }, index) => {
    const granted = Object.entries(consumption_costs ?? {})
    // A figure left out counts as 0, and the highest one accepted is 1e12. With counter 3 known, {
    // 3: { amount: 100 } } passes, while { 3: { cost: -1 } } marks the whole field of that device
    // as wrong.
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

/**
 * A branch must belong to the customer of the contract. Lines without a branch pass, and if no
 * line has one the query is spared.
 */
const faultsOfBranches = async ({ db }: Context, customer: number, lines: { customer_branch_id: number | null }[]) => {
  if (!lines.some(line => line.customer_branch_id)) return {}
  const own = await db
    .select({ id: customerBranches.id })
    .from(customerBranches)
    .where(eq(customerBranches.customer_id, customer))
  // The index in the key ties a fault to its line: a foreign branch on the second device gives
  // `devices.1.customer_branch_id`.
  return Object.fromEntries(
    lines.flatMap(({ customer_branch_id }, index) =>
      customer_branch_id && !own.some(({ id }) => id === customer_branch_id)
        ? [[`devices.${index}.customer_branch_id`, 'missing_record' as const]]
        : [],
    ),
  )
}

/**
 * One service order or one invoice is enough to count as used.
 */
const isUsed = async ({ db }: Context, id: number) =>
  (await db.$count(serviceRequests, eq(serviceRequests.contract_id, id))) +
    (await db.$count(invoices, invoicesOf([id]))) >
  0

type Units = Pick<typeof contractDevices.$inferSelect, 'item_id' | 'device_unit_codes' | 'consumption_costs'>[]

/**
 * Gives one entry for each serial number: a line with the codes A1 and A2 becomes two units with
 * the same item and costs. A line without codes gives none, so nothing is remembered when it is
 * removed.
 */
const unitsOf = (devices: Units) =>
  devices.flatMap(({ item_id, device_unit_codes, consumption_costs }) =>
    device_unit_codes.map(unit_code => ({ item_id, unit_code, consumption_costs })),
  )

/**
 * Remembers what the contract granted on units that are taken out of it now. The next invoice still charges what they have
 * used until then.
 */
const keepTerms = async ({ db }: Context, contract_id: number, former: Units, devices: Units) => {
  // Units are compared by item and code, not by line, so a unit that only moves to another line of
  // the contract is not gone.
  const units = unitsOf(devices)
  const gone = unitsOf(former).filter(
    one => !units.some(({ item_id, unit_code }) => item_id === one.item_id && unit_code === one.unit_code),
  )
  // An insert with an empty list of values throws in drizzle.
  if (!gone.length) return
  // The newest order of all contracts marks the moment of removal. If it is 57, the unit is stored
  // with `last_order_id` 57, which `invoiceableOrder` passes on to `usedUnder`; 0 stands for no
  // orders yet.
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
    // Both names filter the same column, since the customer of a contract is kept in
    // `contractable_id`.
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
    // Only a new contract gets the caller as its representative, and only if none was given. An
    // update may therefore leave the field empty.
    if (!before) values.representative_id ??= context.member!.id
  },
  async check(context, values, before, { devices }) {
    // An update may bring only some of the fields, so the rules that span several are tested on
    // the stored contract with the new values laid over it.
    const contract = { ...before, ...values }
    // Orders and invoices already made refer to the old customer, so a used contract keeps him.
    // This is a refusal of the whole request, not a fault of one field.
    if (before && contract.contractable_id !== before.contractable_id) {
      await holdContract(context, before.id)
      if (await isUsed(context, before.id)) throw new Refusal(409, texts.keeps_customer)
    }
    const { coverage_starts_at: from, coverage_ends_at: to } = contract
    const errors: FieldErrors = {}
    // Coverage of a single day is allowed, and without one of the two dates there is nothing to
    // compare.
    if (from && to && to < from) errors.coverage_ends_at = 'before_start'
    for (const field of ['response_time', 'visits_count'] as const)
      if ((contract[field] ?? 0) < 0) errors[field] = 'not_negative'
    const { response_time, response_unit = 'hours' } = contract
    // The limit depends on the unit, with hours standing in when `response_unit` is undefined.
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
    // The test comes before the delete, so a contract with orders or invoices stays as it is.
    if (await isUsed(context, id)) throw new Refusal(409, texts.contract_in_use)
    await context.db.delete(serviceContracts).where(eq(serviceContracts.id, id))
  },
})
