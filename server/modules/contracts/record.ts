/*
 * Shapes contracts, their templates and their fields as they are read. A contract takes in its
 * customer, member, items, units and the state of its approval; items and units show the price
 * agreed in the contract and not the one in the catalog. Each loader receives all the rows at once
 * and must answer in the same order, one result for each row.
 */
import { modelClass } from '@contract/models'
import type { PgTable } from 'drizzle-orm/pg-core'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import {
  idsOf,
  linked,
  one,
  only,
  record,
  type AnyRow,
  type Embedded,
  type Field,
  type RecordFrom,
} from '../../core/record'
import { approvalOf, approvedAt, approverList } from '../approvals/record'
import { openableCustomers, printedCustomer } from '../customers'
import { attachedFiles } from '../files/record'
import { items } from '../items/tables'
import { shortProject } from '../real-estates'
import { realEstateItems } from '../real-estates/tables'
import { shortMember } from '../team/members'
import { areOfOthers } from './access'
import { contractFields, contractItems, contracts, contractTemplates, contractUnits, type ContractRow } from './tables'

export const templateRecord = record(contractTemplates, { files: attachedFiles(contractTemplates) })

/** A contract always shows its customer, whoever reads it. */
const customer = async (context: Context, rows: { customer_id: number }[]) =>
  (await printedCustomer(openableCustomers)(context, rows)).map(found => found!)

/**
 * The price has to stay in this list and in the one for units, because agreed needs it as a
 * fallback and replaces it.
 */
const printedItem = only(record(items), ['id', 'code', 'name', 'price', 'cost', 'unit', 'barcode', 'description'])

// prettier-ignore
const printedUnit = only(record(realEstateItems, { project: one('project_id', () => shortProject) }), [
  'id', 'project_id', 'project', 'code', 'type', 'price', 'area_name', 'area_number', 'payment_type', 'area_size',
  'rooms_count', 'commission', 'notes',
])

/** The subjects of the contract with their agreed prices. */
const agreed =
  <
    Pairs extends typeof contractItems | typeof contractUnits,
    T extends PgTable,
    R extends { id: number; price: number },
  >(
    pairs: Pairs,
    column: string,
    type: () => Embedded<T, R>,
  ): Field<R[]> =>
  async (context, rows: ContractRow[]) => {
    // Gives one list of records for each contract, in the order of rows, still with their catalog
    // prices.
    const found = await linked(pairs as PgTable, 'contract_id' as never, column as never, type)(context, rows)
    // One query fetches the pairs of all the contracts together, so the number of queries does not
    // grow with the rows.
    const ties: AnyRow[] = await context.db
      .select()
      .from(pairs as PgTable)
      .where(among(pairs.contract_id, idsOf(rows)))
    return found.map((records, index) =>
      records.map(one => {
        // Both ids must match, since the same item can be in several contracts at different
        // prices: at 5 in one and 6 in another, each contract shows its own.
        const tie = ties.find(tie => tie.contract_id === rows[index].id && tie[column] === one.id)
        // The agreed price goes on a copy of the record. An agreed price of 0 is kept, as only a
        // missing one falls back to the catalog.
        return { ...one, price: tie?.price ?? one.price }
      }),
    )
  }

/**
 * The customer comes from the loader above, which returns it without null, so readers of this
 * record need no check for a missing customer.
 */
export const contractRecord = record(contracts, {
  customer,
  member: one('member_id', () => shortMember),
  template: one('template_id', () => only(record(contractTemplates), ['id', 'name'])),
  items: agreed(contractItems, 'item_id', () => printedItem),
  real_estate_items: agreed(contractUnits, 'unit_id', () => printedUnit),
  approval: approvalOf(modelClass.crmContract),
  approvers: approverList,
  approved_at: approvedAt,
  is_of_others: areOfOthers,
})

export const fieldRecord = record(contractFields)

export type CrmContract = RecordFrom<typeof contractRecord>
export type CrmContractField = RecordFrom<typeof fieldRecord>
export type CrmContractTemplate = RecordFrom<typeof templateRecord>
