/*
 * Measures how long the task board and the task reports take on a large set of data. It fills the
 * tables, times the board, a further page and a drop for both the owner and a member, and then
 * compares each report with plain SQL that reads similar data. The fill must come first, because
 * the later steps take their ids from it.
 */
import { sql } from 'drizzle-orm'
import { kindOf } from '../../core/columns'
import { defineBench } from '../../testing/bench'
import { users } from '../auth/tables'
import { members } from '../team/tables'
import { timers } from '../timers/tables'
import { assignees, groups, projects, tasks } from './tables'

/**
 * Timers can belong to several kinds of records, so each query on them also has to match this
 * value.
 */
const type = kindOf(tasks)

export default defineBench(async ({ owner, member, fill, figure }) => {
  // The board is measured for a member too, because conditions on projects and groups apply to him
  // that the owner is spared.
  const worker = await member({ apps: ['task-management'], keys: ['tm_modify_tasks', 'tm_view_reports'] })
  // Each statement reads the rows of the ones before it, so their order matters. Five projects
  // with 30 groups make 150 groups, and 667 tasks in each make 100,050 tasks, of which 30 * 667 =
  // 20,010 are on one board. Tasks with an even id are assigned to all members, the others to the
  // owner alone.
  await fill(
    // Five projects with 30 groups each. Each group of the first project has 667 tasks.
    sql`insert into ${projects} (name, member_id, billable_method, project_rate)
      select 'Project ' || n, ${owner.id}, 'project_based_rate', 100 from generate_series(1, 5) n`,
    sql`insert into ${groups} (name, project_id, member_id, "order")
      select 'Group ' || n, id, ${owner.id}, n * 1024 from ${projects}, generate_series(1, 30) n`,
    sql`insert into ${tasks} (name, group_id, member_id, "order", created_at, deadline, estimated_time, completed_at)
      select 'Task ' || n, id, ${owner.id}, n * 1024, now() - make_interval(mins => n * 500), now() - make_interval(days => n % 90), 60,
        case when n % 2 = 0 then now() - make_interval(days => n % 50) end
      from ${groups}, generate_series(1, 667) n`,
    sql`insert into ${assignees} (task_id, member_id)
      select ${tasks.id}, ${members.id} from ${tasks}, ${members} where ${tasks.id} % 2 = 0 or ${members.id} = ${owner.id}`,
    sql`insert into ${timers} (target_type, target_id, member_id, started_at, stopped_at, duration)
      select ${type}, id, ${owner.id}, created_at, created_at, 1800 from ${tasks}`,
  )
  const { data } = (await owner.get('modules/tm/projects?per_page=1')).body
  const { id } = data[0]
  const board = `modules/tm/tasks/grouped?project_id=${id}`
  for (const [who, person] of [
    ['the owner', owner],
    ['a member', worker],
  ] as const) {
    await figure(`The board of 20,000 tasks, for ${who}`, () => person.get(board), { atMost: 50 })
    // The board is read again outside the measurement to get a group and its tasks for the next
    // two figures.
    const [group] = (await person.get(board)).body.data
    await figure(`Its next page, for ${who}`, () => person.get(`modules/tm/tasks/grouped/${group.id}?page=2`), {
      atMost: 50,
    })
    // Takes the third task and drops it right after the first, which needs a group with at least
    // three tasks on its first page.
    const [first, , third] = group.tasks
    const drop = () => person.patch(`modules/tm/tasks/${third.id}/reorder`, { new_order: 1, after_id: first.id })
    await figure(`A drop, for ${who}`, drop, { atMost: 50 })
  }

  // The baseline queries show what the database needs for the data alone. The limit of 1.5 times
  // is relative to them, so a change to the filled data affects both sides.
  const report = (name: string, ...baseline: ReturnType<typeof sql>[]) =>
    figure(`The report "${name}"`, () => owner.get(`modules/tm/reports/${name}`), {
      baseline,
      atMostTimes: 1.5,
      atMost: 1000,
    })
  await report(
    'dashboard',
    sql`select (select count(completed_at) from ${tasks}), (select count(*) from ${projects}),
      (select sum(${timers.duration} * ${projects.project_rate}) from ${timers} join ${tasks} on ${tasks.id} = target_id
        join ${groups} on ${groups.id} = ${tasks.group_id} join ${projects} on ${projects.id} = ${groups.project_id})`,
  )
  // Timers are added up per task before the join, so a task stays one row. The left join keeps
  // tasks without any recorded time.
  const measured = sql`${tasks} left join (
    select target_id, sum(duration) as seconds from ${timers} where target_type = ${type} group by 1) recorded on target_id = ${tasks.id}`
  // The first query counts a task once for each member assigned to it. The second counts it once
  // altogether, so its totals can't be derived from the first.
  await report(
    'member-task-performance',
    sql`select ${assignees.member_id}, ${tasks.deadline} < now(), seconds > 3600, count(*), sum(seconds)
      from ${measured} join ${assignees} on task_id = ${tasks.id} group by 1, 2, 3`,
    sql`select ${tasks.deadline} < now(), seconds > 3600, count(*), sum(seconds)
      from ${measured} where ${tasks.id} in (select task_id from ${assignees}) group by 1, 2`,
  )
  // The tasks of one page, for reading what is shown beside them.
  const page = sql`(select id from ${tasks} order by id desc limit 15)`
  // Reads the assigned members for the 15 tasks of one page, and serves as part of the baseline
  // for two reports.
  const people = sql`select * from ${assignees} join ${members} on ${members.id} = member_id
    join ${users} on ${users.id} = ${members.user_id} where task_id in ${page}`
  await report(
    'task-performance',
    sql`select *, (select count(*) from ${tasks}) from ${tasks} order by id desc limit 15`,
    people,
    sql`select target_id, sum(duration) from ${timers} where target_type = ${type} and target_id in ${page} group by 1`,
  )
  // The project is known through the group, so sorting tasks by project needs this join.
  const placed = sql`${tasks} join ${groups} on ${groups.id} = group_id`
  await report(
    'tasks-stats',
    sql`select ${tasks.id}, ${tasks.name}, (select count(*) from ${placed}) from ${placed}
      order by ${groups.project_id}, ${tasks.id} limit 15`,
    people,
  )
})
