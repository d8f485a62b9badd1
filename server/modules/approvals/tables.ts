import { approvalCycleTargets, approvalMethods } from '@contract/approvals'
import { integer, text } from 'drizzle-orm/pg-core'
import { flag, moment, ref, table } from '../../core/columns'
import { members } from '../team/tables'

/** The approval that a record of any kind needs before it counts. */
export const approvals = table(
  'approvals',
  {
    approvable_type: text().notNull(),
    approvable_id: integer().notNull(),
    /** Every approver must approve; otherwise one is enough. */
    is_multi_approval: flag(),
    method: text({ enum: approvalMethods }).notNull().default('order'),
    /** The approval cycle that named the approvers. They stay as they are when it changes or goes. */
    cycle_id: integer(),
    /** The app itself named the approvers, by `nameApprovers`. */
    named_by_app: flag(),
    approved_at: moment(),
    declined_at: moment(),
  },
  { unique: [['approvable_type', 'approvable_id']] },
)

export const approvalApprovers = table(
  'approval_approvers',
  {
    approval_id: ref(() => approvals, 'cascade').notNull(),
    member_id: ref(() => members, 'cascade').notNull(),
    position: integer().notNull(),
    /** Each approver decides for one of the two, or not yet. */
    approved_at: moment(),
    declined_at: moment(),
  },
  { unique: [['approval_id', 'member_id']] },
)

/** Who approves the records of one kind. */
export const approvalCycles = table('approval_cycles', {
  title: text().notNull(),
  target: text({ enum: approvalCycleTargets }).notNull(),
  is_multiple: flag(),
  method: text({ enum: approvalMethods }).notNull().default('mass'),
})

export const cycleApprovers = table('approval_cycle_approvers', {
  cycle_id: ref(() => approvalCycles, 'cascade').notNull(),
  approver_id: ref(() => members, 'cascade').notNull(),
  position: integer().notNull(),
})
