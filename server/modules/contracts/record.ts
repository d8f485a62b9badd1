import { modelClass } from '@contract/models'
import { and } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { idsOf, linked, one, only, record, type RecordFrom } from '../../core/record'
import { approvalOf, type Approval } from '../approvals/record'
import { openableCustomers } from '../customers/access'
import { shortCustomer } from '../customers/record'
import { customers } from '../customers/tables'
import { attachedFiles } from '../files/record'
import { items } from '../items/tables'
import { shortMember } from '../team/members'
import { areOfOthers } from './access'
import { contractFields, contractItems, contracts, contractTemplates } from './tables'

export const templateRecord = record(contractTemplates, { files: attachedFiles(contractTemplates) })

const party = record(customers, { ...shortCustomer.fields, member: one('member_id', () => shortMember) })
const partyOf = one('customer_id', () => party)

/** Templates can print what is noted about a customer, but only for those who could open him anyway. */
const customer = async (context: Context, rows: { customer_id: number }[]) => {
  const parties = (await partyOf(context, rows)).map(found => found!)
  const { id, notes, rating, birthday } = customers
  const noted = await context.db
    .select({ id, notes, rating, birthday })
    .from(customers)
    .where(and(among(id, idsOf(parties)), openableCustomers(context)))
  const byId = new Map(noted.map(entry => [entry.id, entry]))
  return parties.map(found => ({ ...found, ...byId.get(found.id) }))
}

const printedItem = only(record(items), ['id', 'code', 'name', 'price', 'cost', 'unit', 'barcode', 'description'])

type Approved = { approval: Approval | null }

export const contractRecord = record(contracts, {
  customer,
  member: one('member_id', () => shortMember),
  template: one('template_id', () => only(record(contractTemplates), ['id', 'name'])),
  items: linked(contractItems, 'contract_id', 'item_id', () => printedItem),
  approval: approvalOf(modelClass.crmContract),
  approvers: (_context, _rows, records: Approved[]) => records.map(({ approval }) => approval?.approvers ?? []),
  approved_at: (_context, _rows, records: Approved[]) => records.map(({ approval }) => approval?.approved_at ?? null),
  is_of_others: areOfOthers,
})

export const fieldRecord = record(contractFields)

export type CrmContract = RecordFrom<typeof contractRecord>
export type CrmContractField = RecordFrom<typeof fieldRecord>
export type CrmContractTemplate = RecordFrom<typeof templateRecord>
