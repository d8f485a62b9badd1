/*
 * Keeps a record and its approval in step when the record is created, changed or deleted. Kinds
 * with `byRight` tell from the row itself whether it is approved, while the others have a row in
 * `approvals`, read through `held`. Importing this module is enough, because both handlers
 * register themselves as it loads.
 */
import { eq, getTableColumns } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import { kindOf } from '../../core/columns'
import type { Context } from '../../core/context'
import { guardChanges, onRecordEvent } from '../../core/events'
import { type AnyRow } from '../../core/record'
import { Refusal } from '../../core/refusal'
import { approvable, isAgreed, mayApprove, refuseOwn } from './agreement'
import { held } from './record'
import { approvals } from './tables'
import { texts } from './texts'
import { withdrawApprovals } from './turns'

/** Before approved records are deleted. Where their resource deletes them, this runs by itself. */
export const refuseRemoval = async (context: Context, table: PgTable, row: AnyRow) => {
  const kind = approvable.get(kindOf(table))
  if (!kind) return
  const approval = kind.byRight ? undefined : await held(context, kind.type, row.id)
  const isApproved = kind.byRight ? await kind.byRight.isApproved(row, context) : Boolean(approval?.approved_at)
  if (isApproved && !(await mayApprove(context, kind, row))) throw new Refusal(403, texts.approved_stays)
  // `approvable_id` is a plain number without a foreign key, so nothing else here would take the
  // approval along with its record. Its approvers go by cascade.
  if (approval) await context.db.delete(approvals).where(eq(approvals.id, approval.id))
}

guardChanges(async (context, { table, before, after, changes, sent = {} }) => {
  const kind = approvable.get(kindOf(table))
  if (!kind) return
  if (!after) return refuseRemoval(context, table, before)
  // A change that touches no agreed field leaves the approval as it is.
  const isOther = Object.keys(changes).some(place => isAgreed(kind, place))
  if (isOther && kind.isClosed?.(before, context)) throw new Refusal(403, texts.in_approval)
  if (!kind.byRight) return isOther ? withdrawApprovals(context, kind.type, after.id) : undefined

  const { isApproved, withdrawn } = kind.byRight
  if (!(await isApproved(after, context))) return
  // Here the change is itself the approval, so it is refused for the caller's own record.
  if (!(await isApproved(before, context))) return refuseOwn(context, kind.type, after.id)
  // Whoever may approve the record and sends it as approved has approved the change.
  const isConfirmed = Object.keys(withdrawn).some(name => sent[name]) && (await mayApprove(context, kind, after))
  if (!isOther || isConfirmed) return
  await context.db
    .update(table)
    .set(withdrawn)
    .where(eq(getTableColumns(table).id, after.id))
  // Without this, `after` would still look approved although the stored row no longer is.
  Object.assign(after, withdrawn)
})

onRecordEvent(async (context, { name, table, record }) => {
  const kind = name === 'created' ? approvable.get(kindOf(table)) : undefined
  // Without a member nobody's own record is at stake, so the check is skipped.
  if (context.member && (await kind?.byRight?.isApproved(record, context)))
    await refuseOwn(context, kindOf(table), record.id)
})
