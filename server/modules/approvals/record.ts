import { and, asc, eq, inArray } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { raise } from '../../core/events'
import { asIds } from '../../core/query'
import { record, type Field, type RecordOf } from '../../core/record'
import { invalid } from '../../core/refusal'
import { isTruthy } from '@contract/values'
import { shortMember } from '../team/members'
import { approvalApprovers, approvals } from './tables'

export interface Approver {
  id: number
  name: string
  approved: boolean
}

const approversOf: Field<Approver[]> = async (context, rows) => {
  const entries = await context.db
    .select()
    .from(approvalApprovers)
    .where(
      inArray(
        approvalApprovers.approval_id,
        rows.map(({ id }) => id),
      ),
    )
    .orderBy(asc(approvalApprovers.position))
  const people = await shortMember.select(context, inArray(shortMember.table.id, [0, ...entries.map(e => e.member_id)]))
  const names = new Map(people.map(({ id, name }) => [id, name]))
  return rows.map(({ id }) =>
    entries
      .filter(entry => entry.approval_id === id)
      .map(entry => ({ id: entry.member_id, name: names.get(entry.member_id)!, approved: entry.approved_at !== null })),
  )
}

export const approvalRecord = record(approvals, { approvers: approversOf })
export type Approval = RecordOf<typeof approvals, typeof approvalRecord.fields>

/** For the records of a kind that needs approval: `record(expenses, { approval: approvalOf(modelClass.gfExpense) })`. */
export const approvalOf =
  (type: string): Field<Approval | null> =>
  async (context, rows) => {
    const ids = rows.map(({ id }) => id as number)
    const found = await approvalRecord.select(
      context,
      and(eq(approvals.approvable_type, type), inArray(approvals.approvable_id, ids)),
    )
    return ids.map(id => found.find(approval => approval.approvable_id === id) ?? null)
  }

const enough = (approvers: { approved_at: Date | null }[], all: boolean) =>
  approvers.length > 0 &&
  (all ? approvers.every(entry => entry.approved_at) : approvers.some(entry => entry.approved_at))

/** Sets whether the record counts as approved, and since when; the moment at which it begins to is an event. */
export const settle = async (context: Context, before: typeof approvals.$inferSelect) => {
  const { db } = context
  const { id, is_multi_approval } = before
  const approvers = await db.select().from(approvalApprovers).where(eq(approvalApprovers.approval_id, id))
  const approved = enough(approvers, is_multi_approval)
  if (approved === Boolean(before.approved_at)) return
  await db
    .update(approvals)
    .set({ approved_at: approved ? new Date() : null })
    .where(eq(approvals.id, id))
  if (approved)
    await raise(context, {
      name: 'approved',
      table: approvals,
      record: (await approvalRecord.find(context, id))!,
      before,
    })
}

/**
 * Keeps the `approvers_ids` and `is_multi_approval` that a record's form sends with it. Who has approved stays so; a
 * member cannot make himself an approver. What a cycle has set is left alone.
 */
export const saveApproval = async (context: Context, type: string, id: number, body: Record<string, any>) => {
  if (body.approvers_ids === undefined && body.is_multi_approval === undefined) return
  const { db, member } = context
  const [before] = await db
    .select()
    .from(approvals)
    .where(and(eq(approvals.approvable_type, type), eq(approvals.approvable_id, id)))
  if (before?.cycle_id) return
  const given = body.is_multi_approval
  const is_multi_approval = given === undefined ? Boolean(before?.is_multi_approval) : isTruthy(given)
  const [approval] = before
    ? await db.update(approvals).set({ is_multi_approval }).where(eq(approvals.id, before.id)).returning()
    : await db.insert(approvals).values({ approvable_type: type, approvable_id: id, is_multi_approval }).returning()

  if (body.approvers_ids !== undefined) {
    const former = await db.select().from(approvalApprovers).where(eq(approvalApprovers.approval_id, approval.id))
    const wanted = [...new Set(asIds(body.approvers_ids))]
    const stayed = new Map(former.map(entry => [entry.member_id, entry.approved_at]))
    const known = await shortMember.select(context, inArray(shortMember.table.id, [0, ...wanted]))
    if (known.length < wanted.length) throw invalid({ approvers_ids: 'missing_record' })
    if (member && wanted.includes(member.id) && !stayed.has(member.id)) throw invalid({ approvers_ids: 'wrong' })
    await db.delete(approvalApprovers).where(eq(approvalApprovers.approval_id, approval.id))
    if (wanted.length)
      await db.insert(approvalApprovers).values(
        wanted.map((member_id, position) => ({
          approval_id: approval.id,
          member_id,
          position,
          approved_at: stayed.get(member_id) ?? null,
        })),
      )
  }
  await settle(context, approval)
}
