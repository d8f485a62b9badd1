/*
 * Builds the SQL conditions that decide which projects, groups and tasks a caller may see or
 * change. They build on one another: a group needs a visible project, and a task is reached
 * through its group or through a personal tie to it. Undefined means no limit, while `sql`false``
 * lets nothing through, so the two must not be confused.
 */
import type { PermissionKey } from '@contract/apps'
import { modelClass } from '@contract/models'
import { and, eq, or, sql, type SQL } from 'drizzle-orm'
import type { Purpose } from '../../core/access'
import type { Context } from '../../core/context'
import { recordsToApprove } from '../approvals/record'
import { withinFilters } from '../team/access'
import { withOneApp } from '../team/staff'
import { assignees, groupMembers, groups, projectMembers, projects, tasks } from './tables'

export const app = 'task-management'

export const worksHere = () => withOneApp([app])

/**
 * Adds to the view condition and never widens it. For an update without the right, nothing
 * matches.
 */
const ifAllowed = ({ can }: Context, purpose: Purpose, key: PermissionKey) =>
  purpose === 'update' && !can(key) ? sql`false` : undefined

/** A project without members is open to everybody. */
const openProjects = ({ member, can }: Context) => {
  // Without a member there is nobody to compare with, so no row matches.
  if (!member) return sql`false`
  if (member.is_owner || can('tm_view_projects')) return undefined
  return or(
    eq(projects.member_id, member.id),
    sql`${projects.id} in (select project_id from ${projectMembers} where member_id = ${member.id})`,
    sql`${projects.id} not in (select project_id from ${projectMembers})`,
  )
}

export const seenProjects = (context: Context, purpose: Purpose = 'view') =>
  and(openProjects(context), ifAllowed(context, purpose, 'tm_modify_projects'))

/**
 * A group needs both a visible project and a tie of its own: being public, created by the caller,
 * or having him as a member. The right to view all projects therefore doesn't open private groups.
 */
const openGroups = (context: Context): SQL | undefined => {
  const { member } = context
  if (!member) return sql`false`
  if (member.is_owner) return undefined
  const seen = and(openProjects(context), withinFilters(context, projects))
  return and(
    seen && sql`${groups.project_id} in (select ${projects.id} from ${projects} where ${seen})`,
    or(
      groups.is_public,
      eq(groups.member_id, member.id),
      sql`${groups.id} in (select group_id from ${groupMembers} where member_id = ${member.id})`,
    ),
  )
}

export const seenGroups = (context: Context, purpose: Purpose = 'view') =>
  and(openGroups(context), ifAllowed(context, purpose, 'tm_modify_task_groups'))

/**
 * Also used for updates, where being assigned stands in for the right to modify tasks.
 */
const assignedTo = (member: number) =>
  sql`${tasks.id} in (select task_id from ${assignees} where member_id = ${member})`

/**
 * The condition for all tasks that the caller may see. Board, lists, counts and reports use it, and everything that
 * belongs to a task. The members to whom a task is assigned need no right.
 */
export const seenTasks = (context: Context, purpose: Purpose = 'view') => {
  const { member, can } = context
  if (!member) return sql`false`
  // Undefined for the owner, whose tasks are then limited just by the filters. For others, a task
  // in a closed group still shows if they created it, are assigned to it or have to approve it.
  // Creating it is not enough to change it without the right.
  const open = openGroups(context)
  return and(
    open &&
      or(
        sql`${tasks.group_id} in (select ${groups.id} from ${groups} where ${open})`,
        eq(tasks.member_id, member.id),
        assignedTo(member.id),
        sql`${tasks.id} in ${recordsToApprove(context, modelClass.task)}`,
      ),
    purpose === 'update' && !can('tm_modify_tasks') ? assignedTo(member.id) : undefined,
    withinFilters(context, tasks),
  )
}
