import { and, countDistinct, eq, inArray, sql, type SQL } from 'drizzle-orm'
import { among, kindOf } from '../../core/columns'
import type { Context } from '../../core/context'
import { idsOf, type Field } from '../../core/record'
import { approvals } from '../approvals/tables'
import { memberComments } from '../team/tables'
import { timers } from '../timers/tables'
import { groups, tasks } from './tables'

/** Everything that is deleted with a project or group, including what the caller cannot see. */
export const contentsBy =
  (column: typeof groups.id | typeof groups.project_id): Field<{ tasks: number; seconds: number }> =>
  async ({ db }, rows) => {
    const found = await db
      .select({
        id: column,
        tasks: countDistinct(tasks.id),
        seconds: sql`coalesce(sum(${timers.duration}), 0)`.mapWith(Number),
      })
      .from(groups)
      .innerJoin(tasks, eq(tasks.group_id, groups.id))
      .leftJoin(timers, and(eq(timers.target_type, kindOf(tasks)), eq(timers.target_id, tasks.id)))
      .where(among(column, idsOf(rows)))
      .groupBy(column)
    return rows.map(row => {
      const { tasks = 0, seconds = 0 } = found.find(({ id }) => id === row.id) ?? {}
      return { tasks, seconds }
    })
  }

/** Deletes tasks together with their comments, times and approvals. */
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
