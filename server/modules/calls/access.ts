import { modelClass } from '@contract/models'
import { and, eq, exists, or, sql } from 'drizzle-orm'
import { keysToSeeAll, type Purpose } from '../../core/access'
import type { Context } from '../../core/context'
import { handedCustomers, historyOf } from '../customers'
import { customers } from '../customers/tables'
import { byLedMembers, recordAccess } from '../team/access'
import { commentTags, memberComments } from '../team/tables'
import { callParticipants, calls, type CallRow } from './tables'

export const seeingAllCalls = [...keysToSeeAll('crm'), 'crm_calls_view_all']

const joinedBy = (context: Context, keys: string[]) =>
  sql`${calls.id} in (select call_id from ${callParticipants} where ${recordAccess(context, callParticipants.member_id, keys)})`

/**
 * A call belongs to its representative and its assigned member. Whoever took part in it also finds it among his own.
 */
const callsOf = (context: Context, keys: string[] = []) => {
  const made = recordAccess(context, calls.representative_id, keys)
  return made && or(made, recordAccess(context, calls.assigned_member_id, keys), joinedBy(context, keys))
}

/** Calls of the members and with the customers whom the caller leads and looks after, limited by his query. */
export const visibleCalls = (context: Context) => {
  const own = callsOf(context, seeingAllCalls)
  return own && or(own, historyOf(context, calls))
}

export const changeableCalls = (context: Context) => callsOf({ ...context, query: {} })

handedCustomers.provide((context, purpose) => {
  const assigned = byLedMembers(context, calls.assigned_member_id, keysToSeeAll('crm', purpose))
  return exists(
    context.db
      .select({ id: calls.id })
      .from(calls)
      .where(and(eq(calls.customer_id, customers.id), assigned)),
  )
})

/** Somebody who is named in a comment can read the call and answer. */
export const discussedCalls = (context: Context, purpose: Purpose = 'view') => {
  if (purpose !== 'view') return changeableCalls(context)
  const visible = visibleCalls(context)
  const tagged = recordAccess(context, commentTags.member_id, seeingAllCalls)
  const threads = context.db
    .select({ id: memberComments.commentable_id })
    .from(memberComments)
    .innerJoin(commentTags, eq(commentTags.comment_id, memberComments.id))
    .where(and(eq(memberComments.commentable_type, modelClass.crmCall), tagged))
  return visible && or(visible, sql`${calls.id} in ${threads}`)
}

export const seesAllSales = ({ can }: Context) => can('crm_calls_view_all', 'crm_view_call_sales_all')

export const seesSalesOf = (context: Context, call: Pick<CallRow, 'representative_id'>) =>
  call.representative_id === context.member?.id || seesAllSales(context)

/** The member who must do a follow-up. */
export const followUpMember = sql`coalesce(${calls.assigned_member_id}, ${calls.representative_id})`
