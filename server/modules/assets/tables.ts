import { assetCategories, assetOperationTypes, depreciationMethods } from '@contract/assets'
import { integer, text } from 'drizzle-orm/pg-core'
import { day, moment, money, noon, quantity, ref, table } from '../../core/columns'
import { accounts } from '../books/tables'
import { branches } from '../common/tables'
import { members } from '../team/tables'

/** All amounts are in the company's currency. State and value follow from the entries and are not stored. */
export const assets = table('assets', {
  branch_id: ref(() => branches).notNull(),
  member_id: ref(() => members).notNull(),
  name: text().notNull(),
  category: text({ enum: assetCategories }),
  brand: text(),
  model: text(),
  quantity: quantity().notNull().default(1),
  /** Of the whole quantity. */
  price: money().notNull(),
  purchase_date: noon().notNull(),
  service_start_date: day(),
  /** In years. */
  lifetime: integer(),
  maintenance_member_id: ref(() => members, 'set null'),
  /** Without one it stands among the equipment. */
  main_account_id: ref(() => accounts),
  /** Without one the company had it when its books began. */
  cash_account_id: ref(() => accounts),

  depreciation_method: text({ enum: depreciationMethods }),
  /** By the method: an amount, a percentage, or the cost of a unit. */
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
  /** What it is sold for, or is worth from now on. */
  amount: money().notNull().default(0),
  account_id: ref(() => accounts),
  /** What a re-evaluation has added to the book value; it follows the entries before it. */
  difference: money().notNull().default(0),
})

export const assetDeprecations = table('asset_deprecations', {
  asset_id: ref(() => assets, 'cascade').notNull(),
  depreciated_at: moment().notNull(),
  amount: money().notNull(),
})

export type AssetRow = typeof assets.$inferSelect
