import { finderOf, named, readerOf, spreadsheetImport } from '../../core/import'
import { customerFinder, pickableCustomers } from '../customers'
import { items } from '../items/tables'
import { withinFilters } from '../team/access'
import { contractsPath } from './access'
import { contractResource } from './contracts'
import { amountWords, contractWords, periodWords } from './texts'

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
    let last = { terms: '', contract: { devices: [] as object[] } }

    return (cells, wrong) => {
      const customer = named(cells, 'customer', customerNamed, wrong)
      const item = named(cells, 'item', itemNamed, wrong)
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
      const terms = JSON.stringify(head)
      if (terms !== last.terms) last = { terms, contract: { ...head, devices: [] } }
      last.contract.devices.push({
        item_id: item?.id,
        cost: cells.cost,
        location_coords: cells.installation_location,
        device_unit_codes: cells.device_unit_codes.split(/[,،;\n]/),
      })
      return last.contract
    }
  },
  into: contractResource,
})
