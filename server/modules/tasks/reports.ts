import { and, sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { keysToSeeAll } from '../../core/access'
import { among, kindOf } from '../../core/columns'
import { linked, one, only, record } from '../../core/record'
import type { Context } from '../../core/context'
import { figures, report, type ReportScope } from '../../core/report'
import { byAskedMembers } from '../team/access'
import { memberName } from '../team/member-name'
import { shortMember } from '../team/members'
import { members as people } from '../team/tables'
import { loggedSeconds } from '../timers/record'
import { timers } from '../timers/tables'
import { app, seenProjects, seenTasks } from './access'
import { assignees, groups, projects, tasks } from './tables'
import { timeByMethod } from './time'

const path = 'modules/tm/reports'
const can = 'tm_view_reports'
const everything = sql`true`

/** The requested members about whom the caller may read reports. Undefined if that is everybody. */
const told = ({ context }: ReportScope, column: PgColumn) => byAskedMembers(context, column, keysToSeeAll(app))

/** The tasks of a member are those that are assigned to him. */
const ofMembers = (scope: ReportScope) => {
  const asked = told(scope, assignees.member_id)
  return asked ? sql`${tasks.id} in (select task_id from ${assignees} where ${asked})` : everything
}

const seen = (scope: ReportScope): SQL => sql`${scope.company(tasks)} and ${seenTasks(scope.context) ?? everything}`

const tasksInProjects = sql`${tasks} join ${groups} on ${groups.id} = ${tasks.group_id}
  join ${projects} on ${projects.id} = ${groups.project_id}`

const taskMembers = linked(assignees, 'task_id', 'member_id', () => shortMember)

export const dashboard = figures(
  `${path}/dashboard`,
  async scope => {
    const { context } = scope
    const ofCustomer = scope.chosen(projects.customer_id, 'customer_id')
    const mine = sql`${seen(scope)} and ${ofMembers(scope)} and ${ofCustomer}`
    const { completed, incomplete } = await scope.row(sql<{ completed: number; incomplete: number }>`
      select count(${tasks.completed_at}) as completed, count(*) - count(${tasks.completed_at}) as incomplete
      from ${tasksInProjects} where ${mine} and ${scope.during(tasks.created_at)}`)
    const theirs = told(scope, assignees.member_id)
      ? sql`${projects.id} in (select ${groups.project_id} from ${tasksInProjects} where ${mine})`
      : everything
    const { count } = await scope.row(sql<{ count: number }>`
      select count(*) as count from ${projects}
      where ${seenProjects(context) ?? everything} and ${scope.filtered(projects)} and ${ofCustomer}
        and ${scope.during(projects.created_at)} and ${theirs}`)
    const time = await timeByMethod(
      context,
      and(seen(scope), ofCustomer, told(scope, timers.member_id), scope.during(timers.started_at)),
    )
    return {
      projectsCount: count,
      tasksStatistics: { completed: { total: completed }, incomplete: { total: incomplete } },
      timeStatistics: Object.fromEntries(time.map(entry => [entry.billing_method, entry])),
    }
  },
  { can },
)

interface TimeRow {
  is_overdue: 0 | 1
  is_overtime: 0 | 1
  total_tasks: number
  /** In seconds. */
  total_duration: number
  /** In minutes. */
  total_overtime: number
}

/** The tasks of a period with their recorded time. Tasks without an estimate have no overtime. */
const measured = (scope: ReportScope) => sql`measured as materialized (
  select ${tasks.id} as task_id, coalesce(recorded.seconds, 0) as seconds,
    coalesce(${tasks.deadline} < coalesce(${tasks.completed_at}, now()), false)::int as is_overdue,
    case when ${tasks.estimated_time} > 0
      then greatest(coalesce(recorded.seconds, 0) / 60.0 - ${tasks.estimated_time}, 0) else 0 end as overtime
  from ${tasks}
  left join (select target_id, sum(duration) as seconds from ${timers} where target_type = ${kindOf(tasks)} group by 1) recorded
    on recorded.target_id = ${tasks.id}
  where ${seen(scope)} and ${scope.during(tasks.created_at, 'create_range')} and ${scope.during(tasks.updated_at, 'update_range')}
    and ${
      scope.context.query.project_id
        ? sql`${tasks.group_id} in (select ${groups.id} from ${groups} where ${scope.chosen(groups.project_id, 'project_id')})`
        : everything
    })`

const timeFigures = sql`is_overdue, (overtime > 0)::int as is_overtime, count(*) as total_tasks,
  sum(seconds) as total_duration, round(sum(overtime), 2) as total_overtime`

/** Pages count members. A task with several members counts fully for each of them, but only once in the totals. */
export const memberTaskPerformance = figures(
  `${path}/member-task-performance`,
  async scope => {
    const asked = told(scope, assignees.member_id) ?? everything
    // The group without a member contains the totals.
    const { '': totals = [], ...byMember } = await scope.grouped(
      sql<TimeRow & { member_id: number | null }>`with ${measured(scope)}
        select ${assignees.member_id}, ${timeFigures} from ${assignees} join measured on measured.task_id = ${assignees.task_id}
        where ${asked} group by 1, 2, 3
        union all
        select null, ${timeFigures} from measured where task_id in (select task_id from ${assignees} where ${asked})
        group by 2, 3 order by 2, 3`,
      'member_id',
    )
    const ids = Object.keys(byMember).map(Number)
    const members = await scope.page(
      sql<{ id: number; member_name: string | null }>`
        select ${people.id}, ${memberName(people.id)} as member_name from ${people} where ${among(people.id, ids)}`,
      { sort: ['id'], ascending: true },
    )
    return { members, totals, membersReports: Object.fromEntries(members.data.map(({ id }) => [id, byMember[id]])) }
  },
  { can },
)

interface TaskTime {
  id: number
  name: string
  /** In minutes. */
  estimated_time: number | null
  deadline: string | null
  completed_at: string | null
}

export const taskPerformance = report(
  `${path}/task-performance`,
  scope => sql<TaskTime>`
    select ${tasks.id}, ${tasks.name}, ${tasks.estimated_time}, ${tasks.deadline}, ${tasks.completed_at} from ${tasks}
    where ${seen(scope)} and ${ofMembers(scope)} and ${scope.during(tasks.created_at)}`,
  {
    can,
    sort: ['id'],
    ungrouped: true,
    filled: true,
    fields: {
      members: taskMembers,
      timers_sum_duration: (context: Context, rows: TaskTime[]) =>
        loggedSeconds(
          context,
          kindOf(tasks),
          rows.map(({ id }) => id),
        ),
    },
  },
)

interface ListedTask {
  id: number
  name: string
  project_id: number
  group_id: number
  completed_at: string | null
  created_at: string
  deadline: string | null
}

export const tasksStats = report(
  `${path}/tasks-stats`,
  scope => {
    const { status } = scope.context.query
    const open = sql`${tasks.completed_at} is null`
    const wanted = status === 'incomplete' ? open : status === 'completed' ? sql`not (${open})` : everything
    return sql<ListedTask>`
      select ${tasks.id}, ${tasks.name}, ${groups.project_id}, ${tasks.group_id},
        ${tasks.completed_at}, ${tasks.created_at}, ${tasks.deadline}
      from ${tasks} join ${groups} on ${groups.id} = ${tasks.group_id}
      where ${seen(scope)} and ${ofMembers(scope)} and ${scope.during(tasks.created_at)}
        and ${scope.chosen(groups.project_id, 'project_id')} and ${wanted}
        and ${groups.project_id} in (select ${projects.id} from ${projects} where ${scope.chosen(projects.customer_id, 'customer_id')})`
  },
  {
    can,
    sort: ['project_id', 'id'],
    ascending: true,
    ungrouped: true,
    filled: true,
    rows: 'records',
    fields: { members: taskMembers, group: one('group_id', () => only(record(groups), ['id', 'name'])) },
    extra: async (scope, rows) => {
      const ids = [...new Set(rows.map(({ project_id }) => project_id))]
      const named = sql<{ id: number; name: string }>`select id, name from ${projects} where ${among(projects.id, ids)}`
      return { projects: await scope.keyed(named, 'id') }
    },
  },
)
