/*
 * Ties calls to the member comments written under them. The thread registration tells whom a
 * comment on a call concerns, the SQL condition finds calls whose thread still waits for a reply,
 * and the event handler removes the thread once its call is deleted. All three find their data by
 * the call's id, and comments also by the model class, because the comment table serves more than
 * one kind of record.
 */
import { modelClass } from '@contract/models'
import { eq, sql } from 'drizzle-orm'
import { onEventOf } from '../../core/events'
import { defineThread, ofThread } from '../team/comments'
import { commentTags, memberComments } from '../team/tables'
import { callParticipants, calls } from './tables'

defineThread(modelClass.crmCall, {
  component: 'CrmCallMemberCommentNotification',
  async concerned({ db }, id) {
    // The assigned member can be null here, and a member who fills two roles is listed twice.
    const [call] = await db.select().from(calls).where(eq(calls.id, id))
    const joined = await db.select().from(callParticipants).where(eq(callParticipants.call_id, id))
    return [call.representative_id, call.assigned_member_id, ...joined.map(({ member_id }) => member_id)]
  },
})

/**
 * The last comment is by somebody else than the call's member, or it names somebody who has not written there yet.
 */
export const awaitsAnswer = sql`${calls.id} in (
  select asked.id from (
    select commentable_id, max(id) as last from ${memberComments}
    where commentable_type = ${modelClass.crmCall} group by 1
  ) thread
  join ${memberComments} comment on comment.id = thread.last
  join ${calls} asked on asked.id = thread.commentable_id
  where comment.member_id not in (asked.representative_id, coalesce(asked.assigned_member_id, 0))
    or exists (select 1 from ${commentTags} named where named.comment_id = comment.id and named.member_id not in (
      select member_id from ${memberComments}
      where commentable_type = ${modelClass.crmCall} and commentable_id = asked.id)))`

onEventOf(calls, async ({ db }, { name, record }) => {
  if (name === 'deleted') await db.delete(memberComments).where(ofThread(modelClass.crmCall, record.id))
})
