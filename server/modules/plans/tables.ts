import { modelClass } from '@contract/models'
import { integer, text } from 'drizzle-orm/pg-core'
import { day, moment, ref, table } from '../../core/columns'
import { calls } from '../calls/tables'
import { customers } from '../customers/tables'
import { members } from '../team/tables'

/** The days of a month on which a member should visit a customer. */
export const actionPlans = table(
  'action_plans',
  {
    customer_id: ref(() => customers, 'cascade').notNull(),
    /** The first day of the month. */
    period_date: day().notNull(),
    member_id: ref(() => members).notNull(),
    creator_member_id: ref(() => members, 'set null'),
    approval_member_id: ref(() => members),
  },
  { unique: [['customer_id', 'period_date']], indexes: [['period_date']] },
)

export const actionPlanSlots = table(
  'action_plan_slots',
  {
    plan_id: ref(() => actionPlans, 'cascade').notNull(),
    day: integer().notNull(),
    planned_on: day().notNull(),
    starts_at: moment(),
    /** The member who had planned it, if the plan has gone to a colleague since. */
    member_id: ref(() => members),
    /** The visit that took place. */
    call_id: ref(() => calls, 'set null'),
  },
  { model: modelClass.crmActionPlanSlot, unique: [['plan_id', 'day'], ['call_id']], indexes: [['planned_on']] },
)

/** How many visits customers of a class should get. */
export const visitStandards = table(
  'visit_standards',
  { name: text().notNull(), visit_standard: integer().notNull() },
  { unique: [['name']] },
)

export type PlanRow = typeof actionPlans.$inferSelect
export type SlotRow = typeof actionPlanSlots.$inferSelect
