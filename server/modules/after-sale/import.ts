/*
 * Turns the rows of a spreadsheet into service contracts with their devices and hands them to
 * `contractResource` for saving. The reader first loads the customers, the items and the devices
 * already under contract, then returns a function that handles one row at a time. That function
 * reports faults in `wrong` and keeps the contract of the previous row, so rows have to arrive in
 * the order of the sheet.
 */
import { eq, sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { asDay } from '../../core/dates'
import { finderOf, named, readerOf, spreadsheetImport } from '../../core/import'
import { filled } from '../../core/texts'
import { customerFinder, pickableCustomers } from '../customers'
import { items } from '../items/tables'
import { withinFilters } from '../team/access'
import { contractsPath } from './access'
import { contractResource } from './contracts'
import { contractDevices, serviceContracts } from './tables'
import { amountWords, contractWords, periodWords, texts } from './texts'

// Service contracts from a spreadsheet.

interface Device {
  /**
   * Missing when the name in the row was not recognized, and so is `item`.
   */
  customer?: number
  item?: number
  type: string
  codes: string[]
  location: string | null
  /**
   * Null leaves the period open at this end, as it does for `to`.
   */
  from: string | null
  to: string | null
}

/**
 * Both ends belong to the period: days 1 to 10 and days 10 to 20 overlap, days 1 to 10 and days 11
 * to 20 do not. An open end never rules an overlap out.
 */
const overlap = (one: Device, other: Device) =>
  (!one.to || !other.from || other.from <= one.to) && (!other.to || !one.from || one.from <= other.to)

/** Unless both have serial numbers, a device from the same day on is the same one, if it is not at another place. */
const isSame = (one: Device, other: Device) =>
  one.codes.length && other.codes.length
    ? overlap(one, other) && one.codes.some(code => other.codes.includes(code))
    : one.from === other.from && (!one.location || !other.location || one.location === other.location)

/** Finds the contract under which a device is already, so that importing a file twice does not double what is invoiced. */
const coveredDevices = async ({ db }: Context) => {
  // No condition narrows this, so expired contracts count too; `overlap` decides later whether
  // their period matters.
  const known = await db
    .select({
      contract: serviceContracts.id,
      customer: serviceContracts.contractable_id,
      item: contractDevices.item_id,
      type: sql<string>`${serviceContracts.type}`,
      codes: contractDevices.device_unit_codes,
      location: contractDevices.location_coords,
      from: serviceContracts.coverage_starts_at,
      to: serviceContracts.coverage_ends_at,
    })
    .from(contractDevices)
    .innerJoin(serviceContracts, eq(serviceContracts.id, contractDevices.contract_id))
  // Grouped by customer, item and type, under keys such as "12 7 paid_service", so that a row is
  // compared only with devices that could be the same. A row whose customer or item is unknown has
  // "undefined" in its key and finds nothing.
  const ofKind = new Map<string, typeof known>()
  const kindOf = ({ customer, item, type }: Device) => `${customer} ${item} ${type}`
  for (const device of known) ofKind.set(kindOf(device), [...(ofKind.get(kindOf(device)) ?? []), device])
  return (device: Device) => ofKind.get(kindOf(device))?.find(other => isSame(device, other))?.contract
}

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
  async reader(context) {
    const customerNamed = await customerFinder(context, pickableCustomers(context))
    const { id, code, name } = items
    const catalog = await context.db.select({ id, code, name }).from(items).where(withinFilters(context, items))
    const itemNamed = finderOf(catalog, item => [item.code, item.name])
    const [typeOf, amountOf, periodOf] = [readerOf(contractWords), readerOf(amountWords), readerOf(periodWords)]
    // Read before the first row, so rows are compared with stored contracts and not with one
    // another.
    const contractOf = await coveredDevices(context)
    // Shared by successive calls. Only neighbouring rows are joined: rows with the terms A, A, B,
    // A make three contracts.
    let last = { terms: '', contract: { devices: [] as object[] } }

    return (cells, wrong) => {
      const customer = named(cells, 'customer', customerNamed, wrong)
      const item = named(cells, 'item', itemNamed, wrong)
      // An empty cell is reported as required, whatever `named` has put there before.
      for (const column of ['customer', 'item'] as const) if (!cells[column]) wrong[column] = 'required'
      const { contract_type, amount_type, invoicing_period, coverage_starts_at, coverage_ends_at } = cells
      const head = {
        contractable_id: customer?.id,
        type: typeOf(contract_type),
        amount_type: amountOf(amount_type),
        invoicing_period: periodOf(invoicing_period),
        coverage_starts_at,
        coverage_ends_at,
      }
      // Blank pieces are dropped, so "A1, A2;;" gives A1 and A2, and an empty cell gives an empty
      // list.
      const codes = cells.device_unit_codes.split(/[,،;\n]/).flatMap(code => code.trim() || [])
      // The fallback type serves this comparison only; `head` keeps what was read from the cell.
      const contract = contractOf({
        customer: customer?.id,
        item: item?.id,
        type: head.type || 'paid_service',
        codes,
        location: cells.installation_location,
        from: asDay(coverage_starts_at, context) ?? null,
        to: asDay(coverage_ends_at, context) ?? null,
      })
      if (contract) wrong.item = filled(texts.under_contract, { contract })
      // The terms hold the id of the customer, not the name as written, so two spellings that lead
      // to the same customer still make one contract.
      const terms = JSON.stringify(head)
      if (terms !== last.terms) last = { terms, contract: { ...head, devices: [] } }
      // Rows with the same terms add to one object and return that same object, which grows until
      // the terms change.
      last.contract.devices.push({
        item_id: item?.id,
        cost: cells.cost,
        location_coords: cells.installation_location,
        device_unit_codes: codes,
      })
      return last.contract
    }
  },
  into: contractResource,
})
