import { and, eq, isNotNull, or, sql, type SQL } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { onCustomerGiven } from '../customers'
import { handsOver } from '../team/handover'
import { members } from '../team/tables'
import { followUpMember } from './access'
import { calls } from './tables'

/** It counts as no change of the calls themselves, and one notice tells of all of them. */
const giveFollowUps = ({ db }: Context, to: number, which?: SQL) =>
  db
    .update(calls)
    .set({ assigned_member_id: to, updated_at: sql`${calls.updated_at}` })
    .where(and(isNotNull(calls.open_follow_up_at), which))

const ofFormerMember = sql`${followUpMember} in (select id from ${members} where deleted_at is not null)`

/** While nobody looked after a customer, whoever worked with him did so for all. */
onCustomerGiven((context, customer_id, from, to) =>
  giveFollowUps(
    context,
    to,
    and(eq(calls.customer_id, customer_id), from ? or(sql`${followUpMember} = ${from}`, ofFormerMember) : undefined),
  ),
)

handsOver(calls.assigned_member_id, (context, from, to) => giveFollowUps(context, to, sql`${followUpMember} = ${from}`))
