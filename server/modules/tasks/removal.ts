import { modelClass } from '@contract/models'
import { and, countDistinct, eq, inArray, sql, type SQL } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { asIds } from '../../core/query'
import { Refusal } from '../../core/refusal'
import { filled } from '../../core/texts'
import { refuseRemoval } from '../approvals/guard'
import { approvedRecords } from '../approvals/record'
import { approvals } from '../approvals/tables'
import { memberComments } from '../team/tables'
import { timers } from '../timers/tables'
import { groups, tasks } from './tables'
import { texts } from './texts'

export interface Contents {
  tasks: number
  seconds: number
}

/**
 * Everything that is deleted with projects or groups, including what the caller cannot see. Only the question before
 * deleting asks for it: in a board of thousands of tasks it takes longer than all else.
 */
export const contentsBy = (column: typeof groups.id | typeof groups.project_id) => async (context: Context) => {
  const [contents] = await context.db
    .select({
      tasks: countDistinct(tasks.id),
      seconds: sql`coalesce(sum(${timers.duration}), 0)`.mapWith(Number),
    })
    .from(groups)
    .innerJoin(tasks, eq(tasks.group_id, groups.id))
    .leftJoin(timers, and(eq(timers.target_type, modelClass.task), eq(timers.target_id, tasks.id)))
    .where(among(column, asIds(context.query.ids)))
  return { data: contents satisfies Contents }
}

/** Deletes tasks together with their comments, times and approvals. Approved ones need the right to delete each of them. */
export const removeTasks = async (context: Context, where: SQL) => {
  const { db } = context
  const type = modelClass.task
  const approved = and(where, inArray(tasks.id, approvedRecords(context, type)))
  for (const task of await db.select().from(tasks).where(approved))
    try {
      await refuseRemoval(context, tasks, task)
    } catch (refusal) {
      throw refusal instanceof Refusal ? new Refusal(403, filled(texts.approved_task, { name: task.name })) : refusal
    }
  const gone = db.select({ id: tasks.id }).from(tasks).where(where)
  await db
    .delete(memberComments)
    .where(and(eq(memberComments.commentable_type, type), inArray(memberComments.commentable_id, gone)))
  await db.delete(timers).where(and(eq(timers.target_type, type), inArray(timers.target_id, gone)))
  await db.delete(approvals).where(and(eq(approvals.approvable_type, type), inArray(approvals.approvable_id, gone)))
  await db.delete(tasks).where(where)
}
