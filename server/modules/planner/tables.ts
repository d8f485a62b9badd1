/*
 * Defines the planner's tables: meetings with their participants, and planned items with their
 * quantities and rates by month. Participants hang on their meeting and monthly rows on their
 * planned item, and they go when that parent is deleted. Either monthly table has at most one row
 * for a planned item, year and month.
 */
import { integer, text } from 'drizzle-orm/pg-core'
import { longText, moment, money, quantity, ref, table } from '../../core/columns'
import { modelClass } from '@contract/models'
import { items } from '../items/tables'
import { members } from '../team/tables'

export const meetings = table(
  'planner_meetings',
  {
    title: text().notNull(),
    status: text({ enum: ['pending', 'completed', 'canceled', 'rescheduled'] })
      .notNull()
      .default('pending'),
    starts_at: moment().notNull(),
    description: longText(),
    results: longText(),
  },
  { model: modelClass.meeting, indexes: [['starts_at']] },
)

/**
 * A member stands in a meeting once. The unique pair holds this even when two requests add him at
 * the same moment.
 */
export const participants = table(
  'planner_meeting_participants',
  {
    meeting_id: ref(() => meetings, 'cascade').notNull(),
    member_id: ref(() => members, 'cascade').notNull(),
    attended_at: moment(),
    left_at: moment(),
  },
  { unique: [['meeting_id', 'member_id']] },
)

/** An item of the catalog with its expected quantities for each month. */
export const plannedItems = table(
  'planned_items',
  {
    item_id: ref(() => items).notNull(),
    /** The member who plans it. */
    member_id: ref(() => members).notNull(),
    start_year: integer().notNull(),
    opening_planned_amount: quantity().notNull().default(0),
    opening_actual_amount: quantity().notNull().default(0),
  },
  { indexes: [['item_id']] },
)

/**
 * A function, so that each table gets column objects of its own instead of sharing them.
 */
const ofMonth = () => ({
  planned_item_id: ref(() => plannedItems, 'cascade').notNull(),
  year: integer().notNull(),
  month: integer().notNull(),
})
/**
 * The cast keeps the column names as literal types, where TypeScript would widen them to `string`.
 */
const oncePerMonth = { unique: [['planned_item_id', 'year', 'month'] as ('planned_item_id' | 'year' | 'month')[]] }

/**
 * Zero by default, so a month saved with only its planned purchases has numbers in the other five
 * amounts too.
 */
const entered = () => quantity().notNull().default(0)

export const plannedAmounts = table(
  'planned_amounts',
  {
    ...ofMonth(),
    orders_planned_amount: entered(),
    orders_actual_amount: entered(),
    purchases_planned_amount: entered(),
    purchases_actual_amount: entered(),
    sales_planned_amount: entered(),
    sales_actual_amount: entered(),
  },
  oncePerMonth,
)

/** Rates for single months. All other months use the item's own rates. */
export const monthlyRates = table(
  'planned_rates',
  { ...ofMonth(), purchase_cost: money(), landed_cost: money(), price: money() },
  oncePerMonth,
)
