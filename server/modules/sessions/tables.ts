/*
 * Defines the tables of consumables, plans and sessions with their lines. Deleting a plan takes
 * its lines and sessions along, and a session takes its own lines. `consumption` and `ofPlan` are
 * functions, so that each table gets column objects of its own.
 */
import { modelClass } from '@contract/models'
import { integer, text } from 'drizzle-orm/pg-core'
import { flag, moment, quantity, ref, table } from '../../core/columns'
import { customers } from '../customers/tables'
import { items } from '../items/tables'
import { salesOrders } from '../sales/tables'

/** Things that sessions use up or wear out. */
export const consumables = table('consumables', {
  name: text().notNull(),
  active: flag(true),
  /** How much of it was used before the first session. */
  init_consumption: quantity().notNull().default(0),
})

/**
 * A plan outlives its sales order: when that is deleted, the reference becomes null.
 */
export const sessionPlans = table(
  'session_plans',
  {
    customer_id: ref(() => customers).notNull(),
    sales_order_id: ref(() => salesOrders, 'set null'),
    notes: text(),
  },
  { model: modelClass.crmSessionPlan, indexes: [['created_at']] },
)

const consumption = () => ({
  item_id: ref(() => items).notNull(),
  consumption: quantity().notNull(),
  position: integer().notNull().default(0),
})

const ofPlan = () => ({ plan_id: ref(() => sessionPlans, 'cascade').notNull() })

export const planItems = table('session_plan_items', { ...ofPlan(), ...consumption() })

export const planSessions = table('plan_sessions', { ...ofPlan(), starts_at: moment().notNull() })

/**
 * Only the session cascades here. A consumable that a line refers to cannot be deleted.
 */
export const sessionItems = table('plan_session_items', {
  session_id: ref(() => planSessions, 'cascade').notNull(),
  consumable_id: ref(() => consumables).notNull(),
  ...consumption(),
})
