/*
 * Builds the task endpoints on one general resource and adds five actions of its own to it. For a
 * create or an update, complete fills in values that the form does not send directly, check
 * collects faults by field, and saved writes what hangs on the task: files, approval, members and
 * tags. Status and completion go through a second, narrower resource with the same scope, so they
 * bypass those three steps. A task gets its place within a group, and whatever assigns a place
 * first takes turns in the project.
 */
import { desc, eq, inArray, isNotNull, isNull, sql } from 'drizzle-orm'
import { modelClass } from '@contract/models'
import { isTruthy } from '@contract/values'
import { done } from '../../core/answers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { patch, put } from '../../core/endpoint'
import { asId, asIds, asNames, asObject } from '../../core/query'
import { linked, one, only, record, shownOnlyWithout, tie, withheld, type RecordFrom } from '../../core/record'
import { faultsOfNegatives, type FieldErrors } from '../../core/refusal'
import { during, resource } from '../../core/resource'
import { updateRow } from '../../core/rows'
import { visibleRecord } from '../../core/visible-record'
import { approveRecord } from '../approvals'
import { defineApproval } from '../approvals/agreement'
import { saveApproval } from '../approvals/approvers'
import { approvalOf, approverList, ofApproval } from '../approvals/record'
import { attachedFiles, attachFiles } from '../files/record'
import { commentsCount } from '../team/comments'
import { shortMember } from '../team/members'
import { timed } from '../timers/record'
import { seenTasks } from './access'
import { priorityRecord, statusRecord, tagRecord } from './classes'
import { groupResource, shortGroup, takeTurnsIn } from './groups'
import { droppedPlace, lastPlace } from './order'
import { assignable, faultOfMembers, peopleNamed } from './people'
import { removeTasks } from './removal'
import { assignees, groups, tags, tasks, taskTags } from './tables'
import { texts } from './texts'

const path = 'modules/tm/tasks'
const type = modelClass.task

type Row = typeof tasks.$inferSelect

/** The fields of a task on the board and in the table. */
const shown = {
  // The moment of completion becomes a yes or no here: null gives false, a date gives true.
  completed: (_: Context, rows: Row[]) => rows.map(({ completed_at }) => Boolean(completed_at)),
  priority: one('priority_id', () => priorityRecord),
  status: one('status_id', () => statusRecord),
  tags: linked(taskTags, 'task_id', 'tag_id', () => tagRecord),
  members: linked(assignees, 'task_id', 'member_id', () => only(shortMember, ['id', 'name', 'user'])),
  approval: approvalOf(type),
  approvers: approverList,
  is_multi_approval: ofApproval(approval => Boolean(approval?.is_multi_approval)),
  comments_count: commentsCount(type),
  ...timed(type),
  // Gives timers_sum_duration a second name. It is read from the records and not from the rows, so
  // that field must be filled in before this one.
  timer_duration: (_: Context, _rows: Row[], records: { timers_sum_duration: number }[]) =>
    records.map(({ timers_sum_duration }) => timers_sum_duration),
  is_of_others: shownOnlyWithout('tm_modify_tasks'),
}

export const boardTaskRecord = record(tasks, { ...shown, description: withheld })

const taskRecord = record(tasks, {
  ...shown,
  group: one('group_id', () => shortGroup),
  creator: one('member_id', () => shortMember),
  files: attachedFiles(tasks),
})

export type Task = RecordFrom<typeof taskRecord>

/**
 * Creating, moving and reordering all count places within this condition, so a place has a meaning
 * only beside its group.
 */
const inGroup = (id: number) => eq(tasks.group_id, id)

/**
 * One matching name is enough: with the names a and b, a task that has only b is found. An empty
 * list returns undefined, which adds no condition, instead of a search that matches nothing.
 */
const withTags = (names: unknown) => {
  const wanted = asNames(names).map(String)
  return wanted.length
    ? sql`${tasks.id} in (select task_id from ${taskTags} join ${tags} on ${tags.id} = tag_id where ${inArray(tags.name, wanted)})`
    : undefined
}

/** Tasks in an archived group count as archived. */
const archived = (value: unknown) => {
  // Both kinds stay in the list, so there is no condition. Other values pick exactly one side, the
  // second being the negation of the first.
  if (value === 'all') return undefined
  const within = sql`${tasks.group_id} in (select ${groups.id} from ${groups} where ${groups.archived})`
  return isTruthy(value) ? sql`(${tasks.archived} or ${within})` : sql`not (${tasks.archived} or ${within})`
}

/** The record to which a form links the task. */
const readTaskable = async (context: Context, before?: Row) => {
  const { type, id } = asObject(context.body.taskable)
  // An unchanged link is not looked up again, so saving the rest of a form does not depend on
  // whether the editor can see the linked record. A form without a type leaves the stored link as
  // it is.
  if (!type || (before && before.taskable_type === type && before.taskable_id === asId(id))) return {}
  const found = await visibleRecord(context, type, id)
  return { taskable_type: String(type), taskable_id: found.id as number }
}

const faultOfTags = async ({ db, body }: Context): Promise<FieldErrors> => {
  // Repeated ids must go first, because the count below is of rows. For 3, 3, 5 there are two ids
  // and two rows; without the set, 2 < 3 would refuse a valid form.
  const ids = [...new Set(asIds(body.tag_ids))]
  return ids.length && (await db.$count(tags, among(tags.id, ids))) < ids.length ? { tag_ids: 'missing_record' } : {}
}

/**
 * Calls the approval field of the record by itself, with a single row that holds only the id. A
 * task without an approval gives an empty list.
 */
const approversOf = async (context: Context, id: number) =>
  (await approvalOf(type)(context, [{ id }], []))[0]?.approvers.map(approver => approver.id) ?? []

defineApproval(tasks, {
  agreed: ['name', 'description', 'estimated_time', 'hourly_rate'],
  own: ({ member_id }) => [member_id],
})

export const taskResource = resource(path, taskRecord, {
  fields: [
    'name',
    'description',
    'group_id',
    'status_id',
    'priority_id',
    'deadline',
    'estimated_time',
    'hourly_rate',
    'archived',
  ],
  search: ['name'],
  filters: ['status_id', 'priority_id', 'group_id', 'taskable_id', 'taskable_type'],
  where: {
    // An id that cannot be read is compared as 0, so the condition stays in place and the list is
    // not widened to all projects.
    project_id: id =>
      sql`${tasks.group_id} in (select ${groups.id} from ${groups} where project_id = ${asId(id) ?? 0})`,
    tags: withTags,
    // First the operator is chosen, then it is applied to completed_at. An empty value means that
    // the filter was left blank, not that open tasks are wanted.
    is_completed: wanted => (wanted === '' ? undefined : (isTruthy(wanted) ? isNotNull : isNull)(tasks.completed_at)),
    archived,
    create_range: (range, context) => during(tasks.created_at, range, context),
    update_range: (range, context) => during(tasks.updated_at, range, context),
  },
  scope: seenTasks,
  rights: { create: 'tm_modify_tasks', update: 'tm_modify_tasks', delete: 'tm_modify_tasks' },
  order: [desc(tasks.id)],
  // The tasks linked to one record come as a whole; other lists are split into pages.
  paged: ({ query }) => !query.taskable_id,
  postsChanges: true,
  async complete(context, values, before) {
    // The creator is set once and stays the same on updates. He also counts as the task's own
    // member for approvals.
    if (!before) values.member_id = context.member!.id
    Object.assign(values, await readTaskable(context, before))
    // A task that stays in its group keeps its place. Only a new task or one that changes its
    // group goes to the end.
    if (!values.group_id || values.group_id === before?.group_id) return
    const group = await groupResource.row(context, values.group_id)
    // The turn must come before the last place is read. Otherwise two saves at once could read the
    // same end and give two tasks the same place.
    await takeTurnsIn(context, group.project_id)
    values.order = await lastPlace(context, tasks, inGroup(group.id))
  },
  async check(context, values, before) {
    // New values win over stored ones, so a task that moves is checked against the members of the
    // project it moves to.
    const { group_id } = { ...before, ...values }
    const [group] = await context.db.select().from(groups).where(eq(groups.id, group_id!))
    const known = before ? await peopleNamed(context, assignees, eq(assignees.task_id, before.id)) : []
    const allowed = await assignable(context, group.project_id)
    return {
      ...faultsOfNegatives(values, ['estimated_time', 'hourly_rate']),
      ...(await faultOfMembers(context, 'members_ids', known, allowed, texts.not_in_project)),
      ...(await faultOfMembers(context, 'approvers_ids', before ? await approversOf(context, before.id) : [])),
      ...(await faultOfTags(context)),
    }
  },
  async saved(context, { id }, body, before) {
    const { members_ids, tag_ids, files_ids, approvers_ids } = body
    await attachFiles(context, { type: tasks, id }, files_ids)
    // A new task needs this only if approvers were chosen. An update passes even an empty list on,
    // so that a change to no approvers is not missed.
    if (before || asIds(approvers_ids).length) await saveApproval(context, type, id, body)
    // A list that is missing from the body leaves its links alone, while an empty one is handed to
    // tie. This lets saveTags send tags without touching the members.
    return {
      ...(members_ids !== undefined &&
        (await tie(context, assignees, { task_id: id }, 'member_id', asIds(members_ids)))),
      ...(tag_ids !== undefined && (await tie(context, taskTags, { task_id: id }, 'tag_id', asIds(tag_ids)))),
    }
  },
  remove: (context, { id }) => removeTasks(context, eq(tasks.id, id)),
})

/** Members who work on a task may change its progress too. */
const progress = resource(path, taskRecord, { methods: [], fields: ['status_id', 'completed_at'], scope: seenTasks })

const setStatus = async (context: Context) =>
  done(context, 'updated', await progress.update(context, context.params.id, { status_id: context.body.value }))

const toggleComplete = async (context: Context) => {
  const { id, completed_at } = await taskResource.row(context, context.params.id)
  // Completing a task twice keeps the first moment: done at 9:00 and sent again at 10:00, it stays
  // 9:00. Reopening clears the moment.
  const since = isTruthy(context.body.completed) ? (completed_at ?? now(context)) : null
  return done(context, 'updated', await progress.update(context, id, { completed_at: since }))
}

const saveTags = async (context: Context) => {
  const tag_ids = asIds(context.body.tag_ids)
  return done(context, 'updated', await taskResource.update(context, context.params.id, { tag_ids }))
}

const approve = async (context: Context) => {
  const { id } = await taskResource.row(context, context.params.id)
  await approveRecord(context, type, id)
  // Read only after the approval, so that the answer already shows it.
  return done(context, 'updated', await taskRecord.find(context, id))
}

/**
 * The first read only finds the group, and with it the project whose turn to wait for. A drop that
 * names no group stays in the task's own.
 */
const reorder = async (context: Context) => {
  const { params, body } = context
  const { group_id } = await taskResource.row(context, params.id)
  const group = await groupResource.row(context, body.group_id || group_id)
  await takeTurnsIn(context, group.project_id)
  // Read again after the wait, since another request may have changed the task in the meantime.
  // The update must start from this row, not from the first.
  const before = await taskResource.row(context, params.id, 'update')
  const within = inGroup(group.id)
  const order = await droppedPlace(context, tasks, before.id, within, seenTasks(context))
  // Place and group are written together, because the place was worked out for this group. The row
  // is updated directly, so complete does not send a task dropped in another group to its end.
  await updateRow(context, taskRecord, before, { order, group_id: group.id })
  return { ...done(context, 'updated'), title: null }
}

export default [
  put(`${path}/{id}/status_id`, setStatus),
  put(`${path}/{id}/toggle-complete`, toggleComplete),
  put(`${path}/{id}/tags`, saveTags, { can: 'tm_modify_tasks' }),
  put(`${path}/{id}/approve`, approve, { for: 'person' }),
  patch(`${path}/{id}/reorder`, reorder, { can: 'tm_modify_tasks' }),
  ...taskResource,
]
