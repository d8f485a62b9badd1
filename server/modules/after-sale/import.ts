import { and, sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { finderOf, readerOf, spreadsheetImport, type Cells } from '../../core/import'
import { readValues } from '../../core/input'
import { invalid } from '../../core/refusal'
import { insertAll, raiseCreated } from '../../core/rows'
import { pickableCustomers } from '../customers'
import { customers } from '../customers/tables'
import { items } from '../items/tables'
import { withinFilters } from '../team/access'
import { contractsPath } from './access'
import { contractRecord } from './contract-record'
import { serialNumbers } from './readings'
import { contractDevices, serviceContracts } from './tables'
import { amountWords, contractWords, periodWords } from './texts'

const heads = ['type', 'coverage_starts_at', 'coverage_ends_at', 'amount_type', 'invoicing_period'] as const

const named = (column: typeof items.name | typeof customers.company_name, names: string[]) =>
  sql`lower(${column}) = any(${sql.param(names.map(name => name.toLowerCase()))})`

const reader = async (context: Context, rows: Cells<string>[]) => {
  const { db } = context
  const buyers = named(
    customers.company_name,
    rows.map(({ customer }) => customer),
  )
  const customerNamed = finderOf(
    await db
      .select({ id: customers.id, name: customers.company_name })
      .from(customers)
      .where(and(buyers, pickableCustomers(context))),
  )
  const wanted = rows.map(({ item }) => item)
  const itemNamed = finderOf(
    await db
      .select({ id: items.id, name: items.name, code: items.code })
      .from(items)
      .where(
        and(
          sql`(${named(items.name, wanted)} or ${named(items.code as unknown as typeof items.name, wanted)})`,
          withinFilters(context, items),
        ),
      ),
    ({ name, code }) => [code, name],
  )
  const [typeOf, amountOf, periodOf] = [readerOf(contractWords), readerOf(amountWords), readerOf(periodWords)]

  return async (cells: Cells<string>) => {
    const { contract_type, amount_type, invoicing_period, coverage_starts_at, coverage_ends_at } = cells
    const head = await readValues(context, serviceContracts, heads, {
      type: contract_type && typeOf(contract_type),
      amount_type: amount_type && amountOf(amount_type),
      invoicing_period: invoicing_period && periodOf(invoicing_period),
      coverage_starts_at,
      coverage_ends_at,
    })
    const device = await readValues(context, contractDevices, ['cost', 'location_coords'], {
      cost: cells.cost,
      location_coords: cells.installation_location,
    })
    const [customer, item] = [customerNamed(cells.customer), itemNamed(cells.item)]
    const { type, ...errors } = { ...head.errors, ...device.errors }
    if (type) errors.contract_type = type
    if (!customer) errors.customer = 'missing_record'
    if (!item) errors.item = 'missing_record'
    if (Number(device.values.cost) < 0) errors.cost = 'not_negative'
    const { coverage_starts_at: from, coverage_ends_at: to } = head.values
    if (from && to && String(to) < String(from)) errors.coverage_ends_at = 'before_start'
    if (Object.keys(errors).length) throw invalid(errors)
    return {
      contract: { ...head.values, contractable_id: customer!.id } as typeof serviceContracts.$inferInsert,
      device: {
        ...device.values,
        item_id: item!.id,
        device_unit_codes: serialNumbers(cells.device_unit_codes.split(/[,،;\n]/)),
      },
    }
  }
}

type Read = Awaited<ReturnType<Awaited<ReturnType<typeof reader>>>>

/** Each row is a device. Successive rows with the same customer and the same terms become one contract. */
export const importContracts = spreadsheetImport(`${contractsPath}/import`, {
  can: 'afs_contracts_modify',
  required: ['customer', 'item', 'coverage_starts_at'],
  optional: [
    'contract_type',
    'coverage_ends_at',
    'amount_type',
    'invoicing_period',
    'device_unit_codes',
    'cost',
    'installation_location',
  ],
  reader,
  async store(context, read: Read[]) {
    const groups: Read[][] = []
    const keyOf = ({ contract }: Read) => [contract.contractable_id, ...heads.map(name => contract[name])].join()
    for (const row of read) {
      const last = groups.at(-1)
      if (last && keyOf(last[0]) === keyOf(row)) last.push(row)
      else groups.push([row])
    }
    const stored = await insertAll(
      context,
      serviceContracts,
      groups.map(([{ contract }]) => ({ ...contract, representative_id: context.member!.id })),
    )
    await insertAll(
      context,
      contractDevices,
      groups.flatMap((rows, index) =>
        rows.map(({ device }, position) => ({ ...device, position, contract_id: stored[index].id })),
      ),
    )
    await raiseCreated(context, contractRecord, stored)
  },
})
