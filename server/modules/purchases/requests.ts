/*
 * Keeps requests for goods with their lines, files and approval, and serves them as a resource.
 * When the module loads, it registers how approvers are notified and which parts of a request an
 * approval covers. Saving a request also stores its files and its approval under the request's id.
 * The status is not among the resource's fields; markRequest changes it.
 */
import { termsOfLine } from '@contract/item-pricing'
import { and, eq, inArray, or, sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { linesOf } from '../../core/lines'
import { one, record, type RecordFrom } from '../../core/record'
import { faultsOfNegatives } from '../../core/refusal'
import { during, enteredBy, resource } from '../../core/resource'
import { updateRow } from '../../core/rows'
import { filled } from '../../core/texts'
import { defineApproval } from '../approvals/agreement'
import { saveApproval } from '../approvals/approvers'
import { approvalOf, readByApprovers, recordsToApprove } from '../approvals/record'
import { askForApproval } from '../approvals/turns'
import { notifyMembers } from '../common/notify'
import { attachedFiles, attachFiles } from '../files/record'
import { shortItem } from '../items'
import { shortMember } from '../team/members'
import { base } from './documents'
import { purchaseRequestItems, purchaseRequests as requests } from './tables'
import { texts } from './texts'

const type = 'pms_requests'

const items = linesOf(purchaseRequestItems, 'request_id', {
  fields: ['item_id', 'quantity'],
  check: (_, line) => faultsOfNegatives(line, ['quantity']),
})

const requestRecord = record(requests, {
  member: one('member_id', () => shortMember),
  items: items.field({ item: one('item_id', () => shortItem) }),
  files: attachedFiles(requests),
  approval: approvalOf(type),
})

export type PmsRequest = RecordFrom<typeof requestRecord>

/**
 * The status is part of the query, so an id that does not exist gives false, just as a pending
 * request does.
 */
export const isOrdered = async ({ db }: Context, id: number) =>
  (await db.$count(requests, and(eq(requests.id, id), eq(requests.status, 'completed')))) > 0

/** A request counts as completed while an order that was created from it is valid. */
export const markRequest = async (context: Context, id: number, status: PmsRequest['status']) => {
  // The row is read first because updateRow takes the state before the change as well as the new
  // values.
  const [before] = await context.db.select().from(requests).where(eq(requests.id, id))
  await updateRow(context, requestRecord, before, { status })
}

const seeingAll = ['pms_view_requests', 'pms_update_requests', 'pms_delete_requests'] as const

askForApproval(type, (context, id, whom) =>
  notifyMembers(context, whom, {
    body: filled(texts.waits_for_approval, { id }),
    action: { modal: 'PmsRequestNotification', context: id },
  }),
)

defineApproval(requests, {
  agreed: ['type', 'notes', 'items'],
  ofLines: termsOfLine,
  // The member who made the request. The id is null once that member has been deleted.
  own: ({ member_id }) => [member_id],
})

export default resource(`${base}/requests`, requestRecord, {
  fields: ['type', 'notes'],
  lines: { items },
  // Somebody who can only request goods sees his own requests. Somebody who has to approve a request can read it.
  scope: (context, purpose) => {
    // Undefined stands for no restriction, so these members reach all requests.
    if (context.can(...seeingAll)) return undefined
    // Without the right to create, the condition has to be false rather than undefined, which
    // would open all requests.
    const own = context.can('pms_create_requests') ? eq(requests.member_id, context.member!.id) : sql`false`
    // Being an approver widens viewing alone. For any other purpose, the member is still limited
    // to his own requests.
    return purpose === 'view' ? or(own, inArray(requests.id, recordsToApprove(context, type))) : own
  },
  hasReaders: true,
  filters: ['id', 'status'],
  where: { date_range: (range, context) => during(requests.created_at, range, context) },
  rights: {
    view: [...seeingAll, 'pms_create_requests'],
    create: 'pms_create_requests',
    update: 'pms_update_requests',
    delete: 'pms_delete_requests',
  },
  complete: enteredBy('member_id'),
  // Files and approval are attached by the request's id, so the request has to be stored before
  // them.
  async saved(context, { id }, body) {
    await attachFiles(context, { type: requests, id }, body.files_ids)
    await saveApproval(context, type, id, body)
  },
}).served({ get: readByApprovers(type) })
