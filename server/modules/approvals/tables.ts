import { approvalCycleTargets, approvalMethods, type ApprovalKind } from '@contract/approvals'
import { integer, text } from 'drizzle-orm/pg-core'
import { flag, moment, ref, table } from '../../core/columns'
import { members } from '../team/tables'

/** The approval that a record of any kind needs before it becomes valid. */
export const approvals = table(
  'approvals',
  {
    approvable_type: text().$type<ApprovalKind>().notNull(),
    approvable_id: integer().notNull(),
    /** All approvers must approve. Otherwise one is enough. */
    is_multi_approval: flag(),
    method: text({ enum: approvalMethods }).notNull().default('order'),
    /** The approval cycle from which the approvers came. They stay when the cycle is changed or deleted. */
    cycle_id: integer(),
    /** The app itself has chosen the approvers, by `nameApprovers`. */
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
    /** Each approver has at most one of the two dates. Until he decides, both are empty. */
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
