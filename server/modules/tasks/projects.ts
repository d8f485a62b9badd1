/*
 * Serves projects, which stand above groups and tasks, together with a list of the most recently
 * active ones and the members who can get tasks in a project. The counts on a project and the
 * activity list use the same visibility conditions as tasks and groups, so two callers can get
 * different numbers for one project. Saving works in steps: `complete` fills in values, `check`
 * looks for faults, and `saved` links the members once the project has an id.
 */
import { and, count, desc, eq, isNotNull, max, sql, type SQL } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { get } from '../../core/endpoint'
import { asId, asIds } from '../../core/query'
import { idsOf, linked, one, only, record, shownOnlyWithout, tie, type Field, type RecordFrom } from '../../core/record'
import { faultsOfNegatives } from '../../core/refusal'
import { enteredBy, resource } from '../../core/resource'
import { faultOfCustomer, shortCustomer } from '../customers'
import { shortMember } from '../team/members'
import { searchMembers } from '../team/staff'
import { seenGroups, seenProjects, seenTasks } from './access'
import { assignable, faultOfMembers, peopleNamed } from './people'
import { contentsBy, removeTasks } from './removal'
import { groups, projectMembers, projects, tasks } from './tables'

const path = 'modules/tm/projects'

/** For each project, counts only what the caller may see. */
const countOf =
  (what: (context: Context) => SQL | undefined, ofTasks = true): Field<number> =>
  async (context, rows) => {
    // Starts with one row per group. The join with tasks turns this into one row per task, so the
    // same `count()` serves both cases.
    const select = context.db.select({ id: groups.project_id, total: count() }).from(groups).$dynamic()
    const counts = await (ofTasks ? select.innerJoin(tasks, eq(tasks.group_id, groups.id)) : select)
      .where(and(among(groups.project_id, idsOf(rows)), what(context)))
      .groupBy(groups.project_id)
    // A project without visible tasks or groups has no row in the grouped result and gets 0. The
    // numbers come back in the order of `rows`, which `recent` relies on.
    return rows.map(row => counts.find(({ id }) => id === row.id)?.total ?? 0)
  }

/**
 * Kept apart from the record because `recent` calls both directly on rows that have just an id and
 * a name.
 */
const counts = {
  tasks_count: countOf(seenTasks),
  groups_count: countOf(seenGroups, false),
}

export const projectRecord = record(projects, {
  customer: one('customer_id', () => only(shortCustomer, ['id', 'company_name'])),
  members: linked(projectMembers, 'project_id', 'member_id', () => shortMember),
  ...counts,
  completed_tasks_count: countOf(context => and(seenTasks(context), isNotNull(tasks.completed_at))),
  is_of_others: shownOnlyWithout('tm_modify_projects'),
})

export type TaskProject = RecordFrom<typeof projectRecord>

/** A project inside groups and tasks. */
export const shortProject = only(record(projects), ['id', 'name', 'billable_method', 'archived'])

const reminding = ['budget', 'total_budget', 'reminder_at'] as const

export const projectResource = resource(path, projectRecord, {
  fields: [
    'name',
    'customer_id',
    'billable_method',
    'project_rate',
    'budget',
    'total_budget',
    'reminder_at',
    'archived',
    'notes',
  ],
  search: ['name'],
  filters: ['archived'],
  inPickers: { archived: false },
  scope: seenProjects,
  rights: { create: 'tm_modify_projects', update: 'tm_modify_projects', delete: 'tm_modify_projects' },
  complete(context, values, before) {
    enteredBy('member_id')(context, values, before)
    // If the budget changes, its owner has not been informed about the new one yet.
    const isOther = (name: (typeof reminding)[number]) => values[name] !== undefined && values[name] !== before?.[name]
    // A field that was not sent is undefined and counts as unchanged. A new project has no
    // `before`, so there is nothing to reset.
    if (before && reminding.some(isOther)) values.reminded_at = null
  },
  // A `reminder_at` of 100 is accepted, 101 is answered with `wrong`, and a missing value counts
  // as 0. Members already in the project are passed on as known, so somebody who has since lost
  // access to the app does not block saving.
  async check(context, values, before) {
    const known = before ? await peopleNamed(context, projectMembers, eq(projectMembers.project_id, before.id)) : []
    return {
      ...faultsOfNegatives(values, ['project_rate', 'total_budget', 'reminder_at']),
      ...((values.reminder_at ?? 0) > 100 && { reminder_at: 'wrong' }),
      ...(await faultOfCustomer(context, values, before)),
      ...(await faultOfMembers(context, 'members_ids', known)),
    }
  },
  // Linking needs the id of the project, so it happens after saving. Without `members_ids` in the
  // form the links stay untouched.
  async saved(context, { id }, { members_ids }) {
    if (members_ids !== undefined)
      return tie(context, projectMembers, { project_id: id }, 'member_id', asIds(members_ids))
  },
  async remove(context, { id }) {
    // Not awaited on purpose: it becomes a subquery inside the statements of `removeTasks`. The
    // groups must therefore still exist while the tasks are deleted, and the project goes last.
    const ofProject = context.db.select({ id: groups.id }).from(groups).where(eq(groups.project_id, id))
    await removeTasks(context, sql`${tasks.group_id} in ${ofProject}`)
    await context.db.delete(projects).where(eq(projects.id, id))
  },
})

const mostRecent = 12

/** The projects with the latest activity. */
const recent = async (context: Context) => {
  const { db } = context
  // One row per project with the latest change among the tasks that the caller may see. Changes to
  // hidden tasks do not move a project up.
  const worked = db
    .select({ project_id: groups.project_id, latest: max(tasks.updated_at).as('latest') })
    .from(tasks)
    .innerJoin(groups, eq(groups.id, tasks.group_id))
    .where(seenTasks(context))
    .groupBy(groups.project_id)
    .as('worked')
  // The left join keeps projects without visible tasks. Postgres would put their empty date first
  // when sorting downwards, so `nulls last` moves them to the end, where the highest id comes
  // first.
  const found = await db
    .select({ id: projects.id, name: projects.name })
    .from(projects)
    .leftJoin(worked, eq(worked.project_id, projects.id))
    .where(and(await projectResource.visible(context), eq(projects.archived, false)))
    .orderBy(sql`${worked.latest} desc nulls last`, desc(projects.id))
    .limit(mostRecent)
  // Both lists have the order of `found`, so the index alone connects a count with its project.
  const [tasks_count, groups_count] = [
    await counts.tasks_count(context, found, found),
    await counts.groups_count(context, found, found),
  ]
  return found.map((project, index) => ({
    ...project,
    tasks_count: tasks_count[index],
    groups_count: groups_count[index],
  }))
}

/** The members who can get tasks of this project. A caller who can see a task but not its project gets none. */
const people = async (context: Context) => {
  const { db, params, query } = context
  const seen = await projectResource.visible(context)
  const ofProject = eq(projects.id, asId(params.project_id) ?? 0)
  // This must come before `assignable`, which answers with all members of the app when it finds no
  // members for a project. An unknown or hidden project would otherwise return that whole list.
  if (!(await db.$count(projects, and(ofProject, seen)))) return { data: [] }
  const found = and(await assignable(context, Number(params.project_id)), searchMembers(query.search, context))
  return { data: await shortMember.select(context, found) }
}

export default [
  get(`${path}/recent`, recent),
  get(`${path}/contents`, contentsBy(groups.project_id), { can: 'tm_modify_projects' }),
  get(`${path}/{project_id}/members`, people),
  ...projectResource,
]
