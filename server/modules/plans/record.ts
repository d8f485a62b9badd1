/*
 * Describes how plans and their days are answered, and derives the exported types from it, so
 * changing a record changes its type too. A plan carries its customer, the members who own, made
 * and approved it, and its days in ascending order.
 */
import { modelClass } from '@contract/models'
import { asc } from 'drizzle-orm'
import { many, one, only, outside, record, type RecordFrom } from '../../core/record'
import { customers } from '../customers/tables'
import { byLedMembers } from '../team/access'
import { shortMember } from '../team/members'
import { timed } from '../timers/record'
import { actionPlans, actionPlanSlots } from './tables'

/**
 * Timers store this model class as their `target_type`, so both sides have to use the same one.
 */
export const slotRecord = record(actionPlanSlots, timed(modelClass.crmActionPlanSlot))

/**
 * Narrowed to four fields. Adding one here widens each plan as well as the list of customers.
 */
export const visitedCustomer = only(record(customers), ['id', 'company_name', 'location', 'class'])

export const planRecord = record(actionPlans, {
  customer: one('customer_id', () => visitedCustomer),
  member: one('member_id', () => shortMember),
  creator_member: one('creator_member_id', () => shortMember),
  approval_member: one('approval_member_id', () => shortMember),
  is_of_others: outside(actionPlans, context => byLedMembers(context, actionPlans.member_id)),
  slots: many(
    () => slotRecord,
    'plan_id',
    ({ day }) => [asc(day)],
  ),
})

export type CrmActionPlan = RecordFrom<typeof planRecord>
export type CrmActionPlanSlot = RecordFrom<typeof slotRecord>
export type ActionPlanCustomer = RecordFrom<typeof visitedCustomer> & { plans: CrmActionPlan[] }
