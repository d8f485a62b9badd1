import { modelClass } from '@contract/models'
import { and, eq, inArray, or } from 'drizzle-orm'
import { keysToSeeAll, type Purpose } from '../../core/access'
import type { Caller, Context } from '../../core/context'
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
 * he can read.
 */
const handledQuotations = (caller: Caller, purpose: Purpose) => {
  const own = caller.member!.id
  const led = byLedMembers(caller, quotations.member_id, keysToSeeAll('crm', purpose))
  const joined = caller.db
    .select({ id: quotationParticipants.quotation_id })
    .from(quotationParticipants)
    .where(eq(quotationParticipants.member_id, own))
  const asked = recordsToApprove(caller, modelClass.customerQuotation)
  const read = purpose === 'view' ? inArray(quotations.id, asked) : undefined
  return led && or(led, eq(quotations.author_id, own), inArray(quotations.id, joined), read)
}

/** Whoever looks after a customer can read all his quotations, too. */
export const visibleQuotations = (caller: Caller, purpose: Purpose = 'view') => {
  const handled = handledQuotations(caller, purpose)
  return purpose === 'view' ? handled && or(handled, historyOf(caller, quotations)) : handled
}

/** What a list of quotations shows of a team or of chosen members. */
export const quotationsOfTeam = (context: Context) =>
  and(handledQuotations(context, 'view'), byChosenMembers(context, quotations.member_id))

/** Somebody who is named in a comment can read the quotation and answer. */
export const discussedQuotations = (context: Caller, purpose: Purpose = 'view') => {
  const visible = visibleQuotations(context, purpose)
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
