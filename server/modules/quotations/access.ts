import { modelClass } from '@contract/models'
import { and, eq, inArray, or } from 'drizzle-orm'
import { keysToSeeAll, type Purpose } from '../../core/access'
import type { Context } from '../../core/context'
import type { Access } from '../../core/endpoint'
import { recordsToApprove } from '../approvals/record'
import { historyOf } from '../customers'
import { byChosenMembers, byLedMembers } from '../team/access'
import { commentTags, memberComments } from '../team/tables'
import { quotationParticipants, customerQuotations as quotations } from './tables'

/** Quotations belong to the CRM, but can also be used as a separate app. */
export const eitherApp = { app: ['crm', 'quotations'] } satisfies Access

/**
 * Quotations of members whom the caller leads, and those that he has written or takes part in. Those that he has to approve
 * and those for customers whom he looks after he can read.
 */
const concerning = (context: Context, purpose: Purpose) => {
  const own = context.member!.id
  const led = byLedMembers(context, quotations.member_id, keysToSeeAll('crm', purpose))
  const joined = context.db
    .select({ id: quotationParticipants.quotation_id })
    .from(quotationParticipants)
    .where(eq(quotationParticipants.member_id, own))
  const read =
    purpose === 'view'
      ? or(
          inArray(quotations.id, recordsToApprove(context, modelClass.customerQuotation)),
          historyOf(context, quotations),
        )
      : undefined
  return led && or(led, eq(quotations.author_id, own), inArray(quotations.id, joined), read)
}

/** The same, limited to the members in the query. */
export const visibleQuotations = (context: Context, purpose: Purpose = 'view') =>
  and(concerning(context, purpose), byChosenMembers(context, quotations.member_id))

/** Somebody who is named in a comment can read the quotation and answer. */
export const discussedQuotations = (context: Context, purpose: Purpose = 'view') => {
  const visible = concerning(context, purpose)
  if (purpose !== 'view') return visible
  const threads = context.db
    .select({ id: memberComments.commentable_id })
    .from(memberComments)
    .innerJoin(commentTags, eq(commentTags.comment_id, memberComments.id))
    .where(
      and(
        eq(memberComments.commentable_type, modelClass.customerQuotation),
        eq(commentTags.member_id, context.member!.id),
      ),
    )
  return visible && or(visible, inArray(quotations.id, threads))
}
