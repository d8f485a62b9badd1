import { modelClass } from '@contract/models'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { idsOf, linked, one, only, record, type RecordFrom } from '../../core/record'
import { approvalOf, approvedAt, approverList } from '../approvals/record'
import { openableCustomers } from '../customers/access'
import { printedCustomer } from '../customers/record'
import { attachedFiles } from '../files/record'
import { items } from '../items/tables'
import { shortMember } from '../team/members'
import { areOfOthers } from './access'
import { contractFields, contractItems, contracts, contractTemplates, type ContractRow } from './tables'

export const templateRecord = record(contractTemplates, { files: attachedFiles(contractTemplates) })

/** A contract always has its customer. */
const customer = async (context: Context, rows: { customer_id: number }[]) =>
  (await printedCustomer(openableCustomers)(context, rows)).map(found => found!)

const printedItem = only(record(items), ['id', 'code', 'name', 'price', 'cost', 'unit', 'barcode', 'description'])

/** The items at the prices that were agreed. */
const agreedItems = async (context: Context, rows: ContractRow[]) => {
  const found = await linked(contractItems, 'contract_id', 'item_id', () => printedItem)(context, rows)
  const agreed = await context.db
    .select()
    .from(contractItems)
    .where(among(contractItems.contract_id, idsOf(rows)))
  return found.map((items, index) =>
    items.map(item => {
      const tie = agreed.find(({ contract_id, item_id }) => contract_id === rows[index].id && item_id === item.id)
      return { ...item, price: tie?.price ?? item.price }
    }),
  )
}

export const contractRecord = record(contracts, {
  customer,
  member: one('member_id', () => shortMember),
  template: one('template_id', () => only(record(contractTemplates), ['id', 'name'])),
  items: agreedItems,
  approval: approvalOf(modelClass.crmContract),
  approvers: approverList,
  approved_at: approvedAt,
  is_of_others: areOfOthers,
})

export const fieldRecord = record(contractFields)

export type CrmContract = RecordFrom<typeof contractRecord>
export type CrmContractField = RecordFrom<typeof fieldRecord>
export type CrmContractTemplate = RecordFrom<typeof templateRecord>
