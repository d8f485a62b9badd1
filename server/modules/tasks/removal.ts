import { and, eq, inArray, type SQL } from 'drizzle-orm'
import { kindOf } from '../../core/columns'
import type { Context } from '../../core/context'
import { approvals } from '../approvals/tables'
import { memberComments } from '../team/tables'
import { timers } from '../timers/tables'
import { tasks } from './tables'

/** Tasks go with all that is kept of them elsewhere: comments, time and approvals. */
export const removeTasks = async ({ db }: Context, where: SQL) => {
  const type = kindOf(tasks)
  const gone = db.select({ id: tasks.id }).from(tasks).where(where)
  await db
    .delete(memberComments)
    .where(and(eq(memberComments.commentable_type, type), inArray(memberComments.commentable_id, gone)))
  await db.delete(timers).where(and(eq(timers.target_type, type), inArray(timers.target_id, gone)))
  await db.delete(approvals).where(and(eq(approvals.approvable_type, type), inArray(approvals.approvable_id, gone)))
  await db.delete(tasks).where(where)
}
