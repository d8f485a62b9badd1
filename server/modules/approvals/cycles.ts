import type { ApprovalKind } from '@contract/approvals'
import { and, asc, desc, eq, isNull } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { linesOf } from '../../core/lines'
import { one, record, type RecordFrom } from '../../core/record'
import { resource } from '../../core/resource'
import { shortMember } from '../team/members'
import { members } from '../team/tables'
import { approvalCycles, cycleApprovers } from './tables'
import { texts } from './texts'

const approvers = linesOf(cycleApprovers, 'cycle_id', { fields: ['approver_id'] })

const cycleRecord = record(approvalCycles, {
  approvers: approvers.field({
    approver: one('approver_id', () => shortMember),
    order: (_: Context, rows: { position: number }[]) => rows.map(({ position }) => position),
  }),
})

export type ApprovalCycle = RecordFrom<typeof cycleRecord>

export const cyclesPath = 'modules/common/core/approval/cycles'

export const cycleResource = resource(cyclesPath, cycleRecord, {
  fields: ['title', 'target', 'is_multiple', 'method'],
  lines: { approvers },
  search: ['title'],
  filters: ['target'],
  // Somebody who can change a cycle could approve his own records.
  rights: { create: 'admin', update: 'admin', delete: 'admin' },
  check(_context, values, before, lines) {
    const ids = lines.approvers.map(({ approver_id }) => approver_id)
    if (new Set(ids).size < ids.length) return { approvers: 'only_once' }
    if (ids.length > 1 && !{ ...before, ...values }.is_multiple) return { approvers: texts.one_approver }
  },
})

/**
 * Returns the owner, who decides when the last approver has left or is suspended. Otherwise the record would be
 * approved by itself, or would no longer need approval.
 */
export const standIn = async ({ db }: Context) =>
  (await db.select({ id: members.id }).from(members).where(eq(members.is_owner, true)).orderBy(members.id))[0].id

/**
 * The approval cycle that applies to a kind of record: the newest that names somebody who still works for the company.
 */
export const cycleFor = async (context: Context, target: ApprovalKind) => {
  const entries = await context.db
    .select({ cycle: approvalCycles, member: members.id, activated: members.activated })
    .from(approvalCycles)
    .innerJoin(cycleApprovers, eq(cycleApprovers.cycle_id, approvalCycles.id))
    .innerJoin(members, eq(members.id, cycleApprovers.approver_id))
    .where(and(eq(approvalCycles.target, target), isNull(members.deleted_at)))
    .orderBy(desc(approvalCycles.id), asc(cycleApprovers.position))
  const cycle = entries.at(0)?.cycle
  if (!cycle) return undefined
  const approvers = entries.filter(entry => entry.cycle.id === cycle.id && entry.activated).map(({ member }) => member)
  return { ...cycle, approvers: approvers.length ? approvers : [await standIn(context)] }
}

export const leaveCycles = async (context: Context, member_id: number) => {
  const { db } = context
  const left = await db.delete(cycleApprovers).where(eq(cycleApprovers.approver_id, member_id)).returning()
  for (const { cycle_id } of left)
    if (!(await db.$count(cycleApprovers, eq(cycleApprovers.cycle_id, cycle_id))))
      await db.insert(cycleApprovers).values({ cycle_id, approver_id: await standIn(context), position: 0 })
}
