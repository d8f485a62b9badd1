import { modelClass } from '@contract/models'
import { commissionReferences, commissionRules, commissionTypes, schemaTypes } from '@contract/targets'
import { integer, text } from 'drizzle-orm/pg-core'
import { day, flag, money, quantity, ref, table } from '../../core/columns'
import { items } from '../items/tables'
import { members } from '../team/tables'

const amount = () => money().notNull().default(0)

export const commissionSchemas = table('target_commission_schemas', {
  name: text().notNull(),
  type: text({ enum: schemaTypes }).notNull().default('single_slide'),
})

export const commissions = table('target_commissions', {
  schema_id: ref(() => commissionSchemas, 'cascade').notNull(),
  rule: text({ enum: commissionRules }).notNull().default('more_than'),
  reference: text({ enum: commissionReferences }).notNull().default('fixed'),
  rule_from: amount(),
  rule_to: amount(),
  type: text({ enum: commissionTypes }).notNull().default('sales_fixed'),
  amount: amount(),
})

/** The goals of a representative for a number of whole months. */
export const targets = table('targets', {
  representative_id: ref(() => members, 'cascade').notNull(),
  schema_id: ref(() => commissionSchemas, 'set null'),
  /** The month in which the target was set. */
  date: day(),
  /** The first day of its first month, and the last day of its last. */
  start_date: day().notNull(),
  end_date: day().notNull(),
  call_goal: integer().notNull().default(0),
  call_sales_goal: amount(),
  /** The sales goal is the value of the item goals at the time when the target or one of them was last saved. */
  item_price_based: flag(),
})

export const targetItems = table(
  'target_items',
  {
    target_id: ref(() => targets, 'cascade').notNull(),
    item_id: ref(() => items).notNull(),
    goal_quantity: quantity().notNull().default(0),
  },
  { model: modelClass.crmTargetItem, unique: [['target_id', 'item_id']] },
)

export type TargetRow = typeof targets.$inferSelect
