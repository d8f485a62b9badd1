import type { ApprovalKind } from '@contract/approvals'
import { isTruthy } from '@contract/values'
import { eq, isNull } from 'drizzle-orm'
import { done } from '../../core/answers'
import { defineApp } from '../../core/app-module'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { put } from '../../core/endpoint'
import { onEventOf, onRecordEvent } from '../../core/events'
import { asId } from '../../core/query'
import { forbidden, notFound, Refusal } from '../../core/refusal'
import { settings } from '../settings/tables'
import { members } from '../team/tables'
import { refuseOwn } from './agreement'
import { cycleResource, leaveCycles } from './cycles'
import './guard'
import { approvalRecord, entriesOf, ofRecord } from './record'
import { approvalApprovers, approvals } from './tables'
import { texts } from './texts'
import { callEverybody, dueApprovers, moveOn, passOnApprovals } from './turns'

/** Whether a request to approve a record does so, or declines it. */
export const isApproving = ({ body: { approved, declined } }: Context) => isTruthy(approved ?? !isTruthy(declined))

/**
 * The caller approves or declines. If the cycle or the company's settings ask for an order, he can do so only in his
 * turn. Somebody who has declined can still approve later.
 */
const decide = async (context: Context, id: number) => {
  const { db, member } = context
  const approved = isApproving(context)
  // Locked until the transaction ends, so that of two approvals at the same time the second sees the first.
  const [approval] = await db.select().from(approvals).where(eq(approvals.id, id)).for('update')
  if (!approval) throw notFound()

  const own = (await entriesOf(context, id)).find(({ member_id }) => member_id === member!.id)
  if (!own) throw forbidden()
  await refuseOwn(context, approval.approvable_type, approval.approvable_id)
  if (own.approved_at && !approved) throw new Refusal(409, texts.already_approved)
  if (approved ? own.approved_at : own.declined_at) return

  const due = await dueApprovers(context, approval)
  if (!due.includes(own.member_id)) throw new Refusal(409, texts.not_your_turn)
  await db
    .update(approvalApprovers)
    .set(approved ? { approved_at: now(context), declined_at: null } : { declined_at: now(context) })
    .where(eq(approvalApprovers.id, own.id))
  await moveOn(context, approval, due)
}

/** For records that are approved or declined at an address of their own. */
export const approveRecord = async (context: Context, type: ApprovalKind, id: number) => {
  const [approval] = await context.db.select().from(approvals).where(ofRecord(type, id))
  if (!approval) throw forbidden()
  await decide(context, approval.id)
}

const approveNamed = async (context: Context) => {
  const id = asId(context.params.id) ?? 0
  await decide(context, id)
  return done(context, 'updated', await approvalRecord.find(context, id))
}

onEventOf(members, async (context, { name, record, changes }) => {
  if (name === 'deleted') await leaveCycles(context, record.id)
  if (name === 'deleted' || (changes.activated && !record.activated)) await passOnApprovals(context, record.id)
})

onRecordEvent(async (context, { table, changes }) => {
  if (table === settings && changes.approval_multi_method?.[0] === 'order') await callEverybody(context)
})

/** Only for data from before 2026-12-30: open approvals still wait for suspended members, or for those whose own record it is. */
const renewOpen = async (context: Context) => {
  for (const approval of await context.db.select().from(approvals).where(isNull(approvals.approved_at)))
    await moveOn(context, approval, await dueApprovers(context, approval))
}

const endpoints = [
  put('modules/common/resources/approvals/{id}/approve', approveNamed, { for: 'person' }),
  ...cycleResource,
]

export default defineApp({ endpoints, needs: { approvals_of_own_records: renewOpen } })
