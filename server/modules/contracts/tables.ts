import { contractTypes } from '@contract/contracts'
import { modelClass } from '@contract/models'
import { text } from 'drizzle-orm/pg-core'
import { json, money, ref, table } from '../../core/columns'
import { ownFieldColumns } from '../common/own-fields'
import { customers } from '../customers/tables'
import { items } from '../items/tables'
import { templateColumns } from '../printing/tables'
import { realEstateItems } from '../real-estates/tables'
import { members } from '../team/tables'

export const contractFields = table('contract_fields', {
  ...ownFieldColumns(['text', 'email', 'number', 'select', 'date']),
  /** Empty means that contracts of every type have the field. */
  contract_type: text({ enum: contractTypes }),
})

export const contractTemplates = table('contract_templates', templateColumns())

export const contracts = table(
  'contracts',
  {
    type: text({ enum: contractTypes }).notNull(),
    customer_id: ref(() => customers).notNull(),
    member_id: ref(() => members, 'set null'),
    template_id: ref(() => contractTemplates, 'set null'),
    custom: json<Record<string, unknown>>().notNull().default({}),
  },
  { model: modelClass.crmContract, indexes: [['created_at']] },
)

export const contractItems = table(
  'contract_items',
  {
    contract_id: ref(() => contracts, 'cascade').notNull(),
    item_id: ref(() => items).notNull(),
    /** The price when the item was added to the contract. Later changes in the catalog do not matter. */
    price: money(),
  },
  { unique: [['contract_id', 'item_id']] },
)

/** The real estate units of a contract, like its items in `contractItems`. */
export const contractUnits = table(
  'contract_units',
  {
    contract_id: ref(() => contracts, 'cascade').notNull(),
    unit_id: ref(() => realEstateItems).notNull(),
    price: money(),
  },
  { unique: [['contract_id', 'unit_id']] },
)

export type ContractRow = typeof contracts.$inferSelect
