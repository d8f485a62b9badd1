/*
 * Serves the groups that divide a project into lists of tasks, and keeps them in a fixed order
 * within their project. Creating a group, moving it to another project and dropping it elsewhere
 * all calculate a new `order` from the numbers already there. Each of these paths therefore takes
 * the turn of the project before it reads them. Members of a group are stored in a table of pairs,
 * which is written after the group itself.
 */
import { asc, eq } from 'drizzle-orm'
import { done } from '../../core/answers'
import { takeTurns, type Context } from '../../core/context'
import { get, patch } from '../../core/endpoint'
import { asIds } from '../../core/query'
import { linked, one, only, record, shownOnlyWithout, tie, type RecordFrom } from '../../core/record'
import { resource } from '../../core/resource'
import { shortMember } from '../team/members'
import { seenGroups } from './access'
import { droppedPlace, lastPlace } from './order'
import { faultOfMembers, peopleNamed } from './people'
import { projectResource, shortProject } from './projects'
import { contentsBy, removeTasks } from './removal'
import { groupMembers, groups, tasks } from './tables'

const path = 'modules/tm/task_groups'

export const groupRecord = record(groups, {
  project: one('project_id', () => shortProject),
  members: linked(groupMembers, 'group_id', 'member_id', () => shortMember),
  is_of_others: shownOnlyWithout('tm_modify_task_groups'),
})

export type TaskGroup = RecordFrom<typeof groupRecord>

/** A group inside a task. */
export const shortGroup = only(record(groups, { project: one('project_id', () => shortProject) }), [
  'id',
  'name',
  'project_id',
  'project',
])

/** Changes to the order of a project's groups or tasks run one after the other. */
export const takeTurnsIn = (context: Context, project_id: number) =>
  takeTurns(context, `the order in task project ${project_id}`)

export const inProject = (id: number) => eq(groups.project_id, id)

export const groupResource = resource(path, groupRecord, {
  fields: ['name', 'project_id', 'is_public', 'archived'],
  search: ['name'],
  filters: ['project_id', 'archived'],
  inPickers: { archived: false },
  scope: seenGroups,
  rights: { create: 'tm_modify_task_groups', update: 'tm_modify_task_groups', delete: 'tm_modify_task_groups' },
  order: [asc(groups.project_id), asc(groups.order), asc(groups.id)],
  // Sets the member on creation, then finds the place in the project. If the project was not sent
  // or stays the same, the method ends early and `order` is left alone.
  async complete(context, values, before) {
    if (!before) values.member_id = context.member!.id
    if (!values.project_id || values.project_id === before?.project_id) return
    await projectResource.row(context, values.project_id)
    // The turn must come before `lastPlace`, which reads the highest number. Otherwise two groups
    // created at the same time could both read 3072 and both get 4096.
    await takeTurnsIn(context, values.project_id)
    values.order = await lastPlace(context, groups, inProject(values.project_id))
  },
  // Saving a group with `is_public: false` needs at least one member. If the form leaves out
  // `members_ids`, the members already stored count. Those are also passed on as known, so they
  // are not tested again.
  async check(context, { is_public }, before) {
    const known = before ? await peopleNamed(context, groupMembers, eq(groupMembers.group_id, before.id)) : []
    const { members_ids } = context.body
    const named = members_ids === undefined ? known : asIds(members_ids)
    return {
      ...(is_public === false && !named.length && { members_ids: 'required' }),
      ...(await faultOfMembers(context, 'members_ids', known)),
    }
  },
  // A form without `members_ids` leaves the links as they are.
  async saved(context, { id }, { members_ids }) {
    if (members_ids !== undefined) return tie(context, groupMembers, { group_id: id }, 'member_id', asIds(members_ids))
  },
  async remove(context, { id }) {
    // Tasks go first, through `removeTasks`, because it also deletes their comments, times and
    // approvals, and because it throws if an approved task must not be deleted. The group is then
    // still there.
    await removeTasks(context, eq(tasks.group_id, id))
    await context.db.delete(groups).where(eq(groups.id, id))
  },
})

/**
 * The first read supplies the project, which names the turn to wait for. The group is read again
 * once the turn has come, and only then is the place calculated.
 */
const reorder = async (context: Context) => {
  const { project_id } = await groupResource.row(context, context.params.id)
  await takeTurnsIn(context, project_id)
  const { id } = await groupResource.row(context, context.params.id, 'update')
  // Neighbors are searched among all groups of the project, also those hidden from the caller.
  // What he sees matters only when `new_order` has to be counted. Between 1024 and 2048 the group
  // gets 1536.
  const order = await droppedPlace(context, groups, id, inProject(project_id), seenGroups(context))
  await context.db.update(groups).set({ order }).where(eq(groups.id, id))
  return { ...done(context, 'updated'), title: null }
}

const modifying = { can: 'tm_modify_task_groups' } as const

export default [
  get(`${path}/contents`, contentsBy(groups.id), modifying),
  patch(`${path}/{id}/reorder`, reorder, modifying),
  ...groupResource,
]
