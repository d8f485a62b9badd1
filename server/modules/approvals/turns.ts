import { type ApprovalKind, takesTurns } from '@contract/approvals'
import { and, eq, inArray, isNull } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { raise } from '../../core/events'
import { idsOf } from '../../core/record'
import { settingValue } from '../settings/values'
import { activeMembers } from '../team/access'
import { members } from '../team/tables'
import { ownersOfRecord } from './agreement'
import { standIn } from './cycles'
import { approvalRecord, type ApprovalRow, entriesOf, type Entry, held, statusOf } from './record'
import { approvalApprovers, approvals } from './tables'

const enough = (approvers: { approved_at: Date | null }[], all: boolean) =>
  approvers.length > 0 &&
  (all ? approvers.every(entry => entry.approved_at) : approvers.some(entry => entry.approved_at))

/**
 * Stores whether the record now counts as approved or declined, and since when. When it becomes approved, an event is
 * raised. It counts as declined if it can be approved only after an approver changes his mind.
 */
const storeStatus = async (context: Context, before: ApprovalRow) => {
  const { db } = context
  const { id, is_multi_approval: all } = before
  const approved = enough(await entriesOf(context, id), all)
  const due = await dueEntries(context, before)
  const hasDeclined = (entry: Entry) => statusOf(entry) === 'declined'
  const declined = due.length > 0 && (all ? due.some(hasDeclined) : due.every(hasDeclined))

  const status = approved ? 'approved' : declined ? 'declined' : 'pending'
  if (status === statusOf(before)) return approved
  const since = (name: string) => (status === name ? now(context) : null)
  await db
    .update(approvals)
    .set({ approved_at: since('approved'), declined_at: since('declined') })
    .where(eq(approvals.id, id))
  if (status !== 'pending')
    await raise(context, {
      name: status,
      table: approvals,
      record: (await approvalRecord.find(context, id))!,
      before,
    })
  return approved
}

const dueEntries = async (context: Context, approval: ApprovalRow) => {
  const open = (await entriesOf(context, approval.id)).filter(entry => !entry.approved_at)
  const inTurns = takesTurns(approval, await settingValue(context, 'shared', 'approval_multi_method'))
  return inTurns ? open.slice(0, 1) : open
}

/** The members who can approve now: all who have not yet, or only the first of them if there is an order. */
export const dueApprovers = async (context: Context, approval: ApprovalRow) =>
  (await dueEntries(context, approval)).map(({ member_id }) => member_id)

type Ask = (context: Context, id: number, members: number[]) => Promise<unknown>

const askers = new Map<ApprovalKind, Ask>()

/** Sets how members are told that a record of this kind waits for their approval. */
export const askForApproval = (type: ApprovalKind, ask: Ask) => void askers.set(type, ask)

/** Changes the approvers. Decisions that were already made stay. */
export const setApprovers = async ({ db }: Context, approval_id: number, wanted: number[]) => {
  const former = await db.delete(approvalApprovers).where(eq(approvalApprovers.approval_id, approval_id)).returning()
  const entries = wanted.map((member_id, position) => {
    const { approved_at, declined_at } = former.find(entry => entry.member_id === member_id) ?? {}
    return { approval_id, member_id, position, approved_at, declined_at }
  })
  if (entries.length) await db.insert(approvalApprovers).values(entries)
}

/**
 * Removes approvers who cannot approve any more: they have left the company or are suspended, or the record is now their own.
 * What they have decided stays.
 */
const dropLeavers = async (context: Context, approval: ApprovalRow) => {
  const { id, is_multi_approval, approvable_type, approvable_id } = approval
  const { db } = context
  const entries = await entriesOf(context, id)
  if (enough(entries, is_multi_approval)) return
  const active = idsOf(await db.select({ id: members.id }).from(members).where(activeMembers))
  const own = await ownersOfRecord(context, approvable_type, approvable_id)
  const staying = entries.filter(
    entry => statusOf(entry) !== 'pending' || (active.includes(entry.member_id) && !own.includes(entry.member_id)),
  )
  if (staying.length === entries.length) return
  const wanted = new Set(staying.map(({ member_id }) => member_id))
  if (staying.every(({ approved_at }) => approved_at)) wanted.add(await standIn(context))
  await setApprovers(context, id, [...wanted])
}

/**
 * Call it after the approvers have changed. It updates the approval's state, and asks the approvers whose turn has
 * come.
 */
export const moveOn = async (context: Context, approval: ApprovalRow, asked: number[]) => {
  await dropLeavers(context, approval)
  const ask = askers.get(approval.approvable_type)
  if ((await storeStatus(context, approval)) || !ask) return
  const newlyDue = (await dueApprovers(context, approval)).filter(id => !asked.includes(id))
  if (newlyDue.length) await ask(context, approval.approvable_id, newlyDue)
}

/** The approved or declined content has changed, so all approvers must decide again. */
export const withdrawApprovals = async (context: Context, type: ApprovalKind, id: number) => {
  const approval = await held(context, type, id)
  if (!approval) return
  const asked = statusOf(approval) === 'pending' ? await dueApprovers(context, approval) : []
  await context.db
    .update(approvalApprovers)
    .set({ approved_at: null, declined_at: null })
    .where(eq(approvalApprovers.approval_id, approval.id))
  await moveOn(context, approval, asked)
}

/** Calls those who had to wait for their turn, once the company has no order any more. */
export const callEverybody = async (context: Context) => {
  const waiting = and(isNull(approvals.approved_at), isNull(approvals.declined_at))
  for (const approval of await context.db.select().from(approvals).where(waiting).orderBy(approvals.id).for('update')) {
    const open = (await entriesOf(context, approval.id)).filter(entry => !entry.approved_at)
    if (takesTurns(approval, 'order') && !takesTurns(approval, 'any'))
      await moveOn(
        context,
        approval,
        open.slice(0, 1).map(({ member_id }) => member_id),
      )
  }
}

/** Removes a member who has left or is suspended from all approvals that wait for him, so that they can continue. */
export const passOnApprovals = async (context: Context, member_id: number) => {
  const { db } = context
  const awaited = db
    .select({ id: approvalApprovers.approval_id })
    .from(approvalApprovers)
    .where(and(eq(approvalApprovers.member_id, member_id), isNull(approvalApprovers.approved_at)))
  const running = and(isNull(approvals.approved_at), inArray(approvals.id, awaited))
  for (const approval of await db.select().from(approvals).where(running).orderBy(approvals.id).for('update'))
    await moveOn(context, approval, await dueApprovers(context, approval))
}
