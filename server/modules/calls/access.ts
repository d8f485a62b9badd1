import { modelClass } from '@contract/models'
import { and, eq, exists, inArray, or, sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { keysToSeeAll, type Purpose } from '../../core/access'
import type { Caller, Context } from '../../core/context'
import { handedCustomers, historyOf } from '../customers'
import { customers } from '../customers/tables'
import { byAskedMembers, byLedMembers } from '../team/access'
import { commentTags, memberComments } from '../team/tables'
import { callParticipants, calls, type CallRow } from './tables'

export const seeingAllCalls = [...keysToSeeAll('crm'), 'crm_calls_view_all']

/**
 * A call belongs to its representative and its assigned member. Whoever took part in it also finds it among his own.
 */
const callsOf = (members: (column: PgColumn) => SQL | undefined) => {
  const made = members(calls.representative_id)
  const joined = sql`${calls.id} in (select call_id from ${callParticipants} where ${members(callParticipants.member_id)})`
  return made && or(made, members(calls.assigned_member_id), joined)
}

/** Calls of the members and with the customers whom the caller leads and looks after. */
export const visibleCalls = (caller: Caller) => {
  const own = callsOf(column => byLedMembers(caller, column, seeingAllCalls))
  return own && or(own, historyOf(caller, calls))
}

/** What a list of calls shows of a team or of chosen members. */
export const callsOfTeam = (context: Context) => callsOf(column => byAskedMembers(context, column, seeingAllCalls))

export const changeableCalls = (caller: Caller) => callsOf(column => byLedMembers(caller, column))

handedCustomers.provide((context, purpose) => {
  const assigned = byLedMembers(context, calls.assigned_member_id, keysToSeeAll('crm', purpose))
  return exists(
    context.db
      .select({ id: calls.id })
      .from(calls)
      .where(and(eq(calls.customer_id, customers.id), assigned)),
  )
})

const discussedWith = ({ db }: Caller, tagged: SQL | undefined) => {
  const threads = db
    .select({ id: memberComments.commentable_id })
    .from(memberComments)
    .innerJoin(commentTags, eq(commentTags.comment_id, memberComments.id))
    .where(and(eq(memberComments.commentable_type, modelClass.crmCall), tagged))
  return inArray(calls.id, threads)
}

/** Somebody who is named in a comment can read the call and answer. */
export const discussedCalls = (caller: Caller, purpose: Purpose = 'view') => {
  if (purpose !== 'view') return changeableCalls(caller)
  const visible = visibleCalls(caller)
  return visible && or(visible, discussedWith(caller, byLedMembers(caller, commentTags.member_id, seeingAllCalls)))
}

/** The same in a list of a team or of chosen members. */
export const discussedByTeam = (context: Context) => {
  const own = callsOfTeam(context)
  return own && or(own, discussedWith(context, byAskedMembers(context, commentTags.member_id, seeingAllCalls)))
}

export const seesAllSales = ({ can }: Context) => can('crm_calls_view_all', 'crm_view_call_sales_all')

export const seesSalesOf = (context: Context, call: Pick<CallRow, 'representative_id'>) =>
  call.representative_id === context.member?.id || seesAllSales(context)

/** The member who must do a follow-up. */
export const followUpMember = sql`coalesce(${calls.assigned_member_id}, ${calls.representative_id})`
