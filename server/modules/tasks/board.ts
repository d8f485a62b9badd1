/*
 * Answers the board of a project as columns of tasks, and further pages of a single column. The
 * board finds the project, then its visible groups, then the first tasks of all groups in one
 * query, and deals these out to their columns. Both endpoints use the same filter, order and page
 * size, so that page 2 carries on where the board stopped.
 */
import { tasksOfAPage } from '@contract/tasks'
import { and, asc, eq, sql, type SQL } from 'drizzle-orm'
import { paging } from '../../core/answers'
import { asking } from '../../core/asking'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { get } from '../../core/endpoint'
import { dealt, idsOf, type Sent } from '../../core/record'
import { groupRecord, groupResource, inProject } from './groups'
import { projectResource } from './projects'
import { groups, tasks } from './tables'
import { boardTaskRecord, taskResource } from './tasks'

const path = 'modules/tm/tasks/grouped'

/**
 * Tasks can share an order value. The id settles such ties, so that a task is neither repeated nor
 * skipped between pages.
 */
const inOrder = [asc(tasks.order), asc(tasks.id)]

/** Only tasks that pass the filters. Archived ones are shown only on request. */
const shownTasks = (context: Context) =>
  taskResource.listed(asking(context, { project_id: undefined, archived: context.query.archived ?? 0 }))

/**
 * Archived groups are left out if `archived` is missing or '0'. Any other value drops the
 * condition, so active and archived groups then appear together.
 */
const shownGroups = async (context: Context, project_id: number) => {
  const { archived } = context.query
  const active = !archived || archived === '0' ? eq(groups.archived, false) : undefined
  return and(await groupResource.visible(context), inProject(project_id), active)
}

/** The first tasks of each group, read with a single query. */
const firstTasks = async (context: Context, ids: number[], where: SQL | undefined) => {
  // The subquery refers to the group of the outer query, so the limit applies to each group and
  // not to the whole result. Ten groups give up to ten times `tasksOfAPage` rows.
  const first = context.db
    .select()
    .from(tasks)
    .where(and(eq(tasks.group_id, groups.id), where))
    .orderBy(...inOrder)
    .limit(tasksOfAPage)
    .as('first')
  const rows = await context.db
    .select({ task: first._.selectedFields })
    .from(groups)
    .innerJoinLateral(first, sql`true`)
    .where(among(groups.id, ids))
    .orderBy(first.order, first.id)
  // Completes the tasks of all groups in one call instead of one call per column.
  return boardTaskRecord.complete(
    context,
    rows.map(({ task }) => task as typeof tasks.$inferSelect),
  )
}

/** The columns of a project's board, each with its first page. */
const board = async (context: Context) => {
  const { id } = await projectResource.row(context, context.query.project_id)
  // The columns are read on their own because the join in `firstTasks` gives no row for a group
  // without tasks, which must still appear on the board.
  const columns = await groupRecord.select(context, await shownGroups(context, id), [asc(groups.order), asc(groups.id)])
  const first = await firstTasks(context, idsOf(columns) as number[], await shownTasks(context))
  // The result follows the order of `columns`, which is why the lists are picked by index below.
  const byGroup = dealt(
    columns,
    first.map(task => [task.group_id, task]),
  )
  return { data: columns.map((column, index) => ({ ...column, tasks: byGroup[index] })) }
}

export type BoardGroup = Sent<Awaited<ReturnType<typeof board>>['data'][number]>
export type BoardTask = BoardGroup['tasks'][number]

/** Another page of one column. */
const page = async (context: Context) => {
  const group = await groupResource.row(context, context.params.group_id)
  // Passes on nothing but the page number, so other paging values in the query can't change the
  // size. Page 2 then starts right after the `tasksOfAPage` tasks that the board has shown.
  const { offset } = paging({ ...context, query: { page: context.query.page } }, tasksOfAPage)
  const rows = await context.db
    .select()
    .from(tasks)
    .where(and(eq(tasks.group_id, group.id), await shownTasks(context)))
    .orderBy(...inOrder)
    .limit(tasksOfAPage)
    .offset(offset)
  return boardTaskRecord.complete(context, rows)
}

export default [get(path, board), get(`${path}/{group_id}`, page)]
