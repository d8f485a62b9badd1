import { assetCategories, assetOperationTypes, depreciationMethods } from '@contract/assets'
import { integer, text } from 'drizzle-orm/pg-core'
import { day, moment, money, noon, quantity, ref, table } from '../../core/columns'
import { accounts } from '../books/tables'
import { branches } from '../common/tables'
import { members } from '../team/tables'

/** All amounts are in the company's currency. State and value are not stored; they are worked out from the entries. */
export const assets = table('assets', {
  branch_id: ref(() => branches).notNull(),
  member_id: ref(() => members).notNull(),
  name: text().notNull(),
  category: text({ enum: assetCategories }),
  brand: text(),
  model: text(),
  quantity: quantity().notNull().default(1),
  /** The price of the whole quantity. */
  price: money().notNull(),
  purchase_date: noon().notNull(),
  service_start_date: day(),
  /** In years. */
  lifetime: integer(),
  maintenance_member_id: ref(() => members, 'set null'),
  /** Without it, the asset is booked on the account for equipment. */
  main_account_id: ref(() => accounts),
  /** Without it, the company already owned the asset when its books began. */
  cash_account_id: ref(() => accounts),

  depreciation_method: text({ enum: depreciationMethods }),
  /** Its meaning depends on the method: an amount, a percentage, or the cost of one unit. */
  depreciation_value: money(),
  depreciation_end_date: day(),
  depreciation_unit_name: text(),
  depreciation_unit_total: quantity(),
  /** Depreciation ends at this value. */
  salvage_amount: money().notNull().default(0),
})

export const assetOperations = table('asset_operations', {
  asset_id: ref(() => assets, 'cascade').notNull(),
  type: text({ enum: assetOperationTypes }).notNull(),
  starts_at: moment().notNull(),
  /** The price for which it is sold, or its new value. */
  amount: money().notNull().default(0),
  account_id: ref(() => accounts),
  /** How much a re-evaluation has changed the book value. It depends on the entries before it. */
  difference: money().notNull().default(0),
})

export const assetDeprecations = table('asset_deprecations', {
  asset_id: ref(() => assets, 'cascade').notNull(),
  depreciated_at: moment().notNull(),
  amount: money().notNull(),
})

export type AssetRow = typeof assets.$inferSelect
