import { billableMethods, budgetKinds, newResourceColor } from '@contract/tasks'
import { modelClass } from '@contract/models'
import { integer, text, type PgTable } from 'drizzle-orm/pg-core'
import { flag, html, longText, moment, money, ref, secret, table } from '../../core/columns'
import { customers } from '../customers/tables'
import { members } from '../team/tables'

export const projects = table(
  'tm_projects',
  {
    name: text().notNull(),
    customer_id: ref(() => customers),
    billable_method: text({ enum: billableMethods }),
    project_rate: money(),
    budget: text({ enum: budgetKinds }),
    /** In hours or money, depending on the type of budget. */
    total_budget: money(),
    /** The used percentage of the budget at which the project's owner is informed. */
    reminder_at: integer(),
    reminded_at: moment(),
    archived: flag(),
    notes: longText(),
    /** The member who created it. */
    member_id: ref(() => members).notNull(),
  },
  { model: modelClass.taskProject },
)

export const projectMembers = table(
  'tm_project_members',
  { project_id: ref(() => projects, 'cascade').notNull(), member_id: ref(() => members, 'cascade').notNull() },
  { unique: [['project_id', 'member_id']], indexes: [['member_id']] },
)

const named = () => ({ name: text().notNull(), color: text().notNull().default(newResourceColor), archived: flag() })

export const priorities = table('tm_priorities', named())
export const statuses = table('tm_statuses', named())
export const tags = table('tm_tags', named())

/**
 * The price of a member's hour. Somebody who is removed from the list keeps his rate for the time that he has already
 * recorded.
 */
export const rates = table(
  'tm_members',
  { member_id: ref(() => members, 'cascade').notNull(), hourly_rate: secret(money()), removed_at: moment() },
  { unique: [['member_id']] },
)

/** Tasks and groups are sorted by this number. There is room for others between any two. */
const order = () => integer().notNull().default(0)

export const groups = table(
  'tm_task_groups',
  {
    name: text().notNull(),
    project_id: ref(() => projects, 'cascade').notNull(),
    is_public: flag(true),
    archived: flag(),
    order: order(),
    /** The member who created it. */
    member_id: ref(() => members).notNull(),
  },
  { indexes: [['project_id', 'order']] },
)

export const groupMembers = table(
  'tm_task_group_members',
  { group_id: ref(() => groups, 'cascade').notNull(), member_id: ref(() => members, 'cascade').notNull() },
  { unique: [['group_id', 'member_id']] },
)

export const tasks = table(
  'tm_tasks',
  {
    name: text().notNull(),
    description: html(),
    group_id: ref((): PgTable => groups, 'cascade').notNull(),
    order: order(),
    status_id: ref(() => statuses, 'set null'),
    priority_id: ref(() => priorities, 'set null'),
    deadline: moment(),
    /** In minutes. */
    estimated_time: integer(),
    /** The price of an hour, in projects that are billed by task. */
    hourly_rate: money(),
    completed_at: moment(),
    archived: flag(),
    /** The record to which the task belongs. */
    taskable_type: text(),
    taskable_id: integer(),
    /** The member who created it. */
    member_id: ref(() => members).notNull(),
  },
  { model: modelClass.task, indexes: [['group_id', 'order'], ['taskable_type', 'taskable_id'], ['created_at']] },
)

export const assignees = table(
  'tm_task_members',
  { task_id: ref(() => tasks, 'cascade').notNull(), member_id: ref(() => members, 'cascade').notNull() },
  { unique: [['task_id', 'member_id']], indexes: [['member_id']] },
)

export const taskTags = table(
  'tm_task_tags',
  { task_id: ref(() => tasks, 'cascade').notNull(), tag_id: ref(() => tags, 'cascade').notNull() },
  { unique: [['task_id', 'tag_id']] },
)
