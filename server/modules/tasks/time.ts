import { roundMoney } from '@contract/money'
import type { BillableMethod } from '@contract/tasks'
import { and, eq, getTableColumns, gt, inArray, isNotNull, isNull, or, sql, type SQL } from 'drizzle-orm'
import { kindOf } from '../../core/columns'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { guardChanges } from '../../core/events'
import { filled } from '../../core/texts'
import { baseCurrency } from '../common/exchange-rates'
import { notify } from '../common/notify'
import { members } from '../team/tables'
import { endsWork, stopOlderTimers, stopTimers } from '../timers'
import { timers } from '../timers/tables'
import { groups, projects, rates, tasks } from './tables'
import { texts } from './texts'

/** Without a method, nobody pays for the time. */
const method = sql<BillableMethod>`coalesce(${projects.billable_method}, 'not_billable')`

/** The price of an hour at today's rates. */
const rate = sql`coalesce(case ${projects.billable_method}
  when 'project_based_rate' then ${projects.project_rate}
  when 'task_based_rate' then ${tasks.hourly_rate}
  when 'team_member_based_rate' then ${rates.hourly_rate}
end, 0)`

/** The time that was recorded for tasks, with its price before rounding. Running timers do not count. */
const recorded = ({ db }: Pick<Context, 'db'>, by: SQL | typeof projects.id, where?: SQL) =>
  db
    .select({
      by: sql<string | number>`${by}`.as('by'),
      seconds: sql<number>`sum(${timers.duration})`.mapWith(Number).as('seconds'),
      cost: sql<number>`sum(${timers.duration} * ${rate}) / 3600`.mapWith(Number).as('cost'),
    })
    .from(timers)
    .innerJoin(tasks, eq(tasks.id, timers.target_id))
    .innerJoin(groups, eq(groups.id, tasks.group_id))
    .innerJoin(projects, eq(projects.id, groups.project_id))
    .leftJoin(rates, eq(rates.member_id, timers.member_id))
    .where(and(eq(timers.target_type, kindOf(tasks)), isNotNull(timers.duration), where))
    .groupBy(sql`1`)

/** Grouped by the method of billing. */
export const timeByMethod = async (context: Context, where?: SQL) => {
  const currency = await baseCurrency(context)
  return (await recorded(context, method, where)).map(({ by, seconds, cost }) => ({
    billing_method: by as BillableMethod,
    total_duration: seconds,
    total_cost: roundMoney(cost, currency),
  }))
}

/** Of these tasks, those that are completed or archived, perhaps with their group or project. They take no more time. */
const finished = ({ db }: Context, which: SQL) =>
  db
    .select({ id: tasks.id })
    .from(tasks)
    .innerJoin(groups, eq(groups.id, tasks.group_id))
    .innerJoin(projects, eq(projects.id, groups.project_id))
    .where(and(which, or(isNotNull(tasks.completed_at), tasks.archived, groups.archived, projects.archived)))

endsWork(kindOf(tasks), async (context, id) =>
  (await finished(context, eq(tasks.id, id))).length ? texts.is_finished : undefined,
)

// A guard, so that the answer to the change already shows the timer at rest.
guardChanges(async (context, { table, before, after, changes }) => {
  if (!after || ![tasks, groups, projects].some(one => one === table)) return
  if (!['completed_at', 'archived', 'group_id', 'project_id'].some(name => changes[name])) return
  const ended = finished(context, eq(getTableColumns(table).id, before.id))
  await stopTimers(context, and(eq(timers.target_type, kindOf(tasks)), inArray(timers.target_id, ended))!)
})

/** Only for data from before 2026-12-30: timers of finished tasks ran on. */
export const stopOlderWork = (context: Context) =>
  stopOlderTimers(
    context,
    sql`select ${timers.id}, least(
        ${tasks.completed_at},
        case when ${tasks.archived} then ${tasks.updated_at} end,
        case when ${groups.archived} then ${groups.updated_at} end,
        case when ${projects.archived} then ${projects.updated_at} end
      ) as ended_at
      from ${timers} join ${tasks} on ${tasks.id} = ${timers.target_id} and ${timers.target_type} = ${kindOf(tasks)}
      join ${groups} on ${groups.id} = ${tasks.group_id} join ${projects} on ${projects.id} = ${groups.project_id}`,
  )

/** The projects whose owner is told when a certain part of their budget is used. */
export const hasReminder = and(isNotNull(projects.budget), gt(projects.total_budget, 0), gt(projects.reminder_at, 0))

/** Informs the owner of a project once, when a certain part of its budget is used. */
export const remindOfBudgets = async (context: Context) => {
  const { db } = context
  const watched = await db
    .select({ project: projects, user_id: members.user_id })
    .from(projects)
    .innerJoin(members, eq(members.id, projects.member_id))
    .where(and(hasReminder, isNull(projects.reminded_at)))
  if (!watched.length) return
  const ids = watched.map(({ project }) => project.id)
  const used = new Map((await recorded(context, projects.id, inArray(projects.id, ids))).map(row => [row.by, row]))
  for (const { project, user_id } of watched) {
    const { seconds = 0, cost = 0 } = used.get(project.id) ?? {}
    const amount = project.budget === 'total_billable_hours' ? seconds / 3600 : cost
    const percent = Math.floor((amount * 100) / project.total_budget!)
    if (percent < project.reminder_at!) continue
    await db
      .update(projects)
      .set({ reminded_at: now(context) })
      .where(eq(projects.id, project.id))
    await notify(context, [user_id], {
      body: filled(texts.budget_reached, { project: project.name, percent }),
      action: { route: 'tm_project_tasks', params: { project_id: project.id, view: 'table' } },
    })
  }
}
