/*
 * Drives the task module through its routes as several people of a company that each test creates
 * for itself, and checks answers, rights, order, costs and reports. The helpers build on each
 * other: `made` posts and insists on success, `project` uses it for a project with a group, and
 * `board` and `names` read back what a person sees. The database is touched directly only where a
 * test needs recorded time, old data or a count of rows. Periodic work, such as budget reminders,
 * is called as the owner instead of waiting for its schedule.
 */
import { modelClass } from '@contract/models'
import type { PermissionKey } from '@contract/apps'
import { eq, isNull } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { inRequest } from '../../testing/request'
import { company } from '../../testing/suite'
import { notifications } from '../common/tables'
import { timers } from '../timers/tables'
import { remindOfBudgets, stopOlderWork } from './time'

const tm = 'modules/tm'
/**
 * Timers point to their target by type and id, so a row written by `record` counts for a task only
 * with this type.
 */
const type = modelClass.task
const allToDo: PermissionKey[] = [
  'tm_modify_projects',
  'tm_modify_task_groups',
  'tm_modify_tasks',
  'tm_modify_resources',
]

type Here = Awaited<ReturnType<typeof company>>
type Person = Here['owner']

/**
 * Fails at once, naming the path, if the request does not succeed. Requests that should be refused
 * therefore call `person.post` directly and look at the status.
 */
const made = async (person: Person, path: string, body: object) => {
  const answer = await person.post(`${tm}/${path}`, body)
  expect(answer.body, path).toMatchObject({ status: 'success' })
  return answer.body.data
}

/**
 * Has the app but no rights by default, so whatever such a member may do comes from being an
 * assignee, an approver or a member of a group or project.
 */
const worker = (here: Here, keys: PermissionKey[] = []) => here.member({ apps: ['task-management'], keys })

/** A project with one group. */
const project = async (person: Person, values: object = {}) => {
  const { id } = await made(person, 'projects', { name: 'Move', ...values })
  return { id, group: await made(person, 'task_groups', { name: 'To do', project_id: id }) }
}

/**
 * Writes a finished timer without waiting. Start and stop are practically the same moment, so the
 * worked time is in `duration` alone, in seconds: 75 minutes are stored as 4500.
 */
const record = (here: Here, member_id: number, target_id: number, minutes: number) =>
  inRequest(here, ({ db }) =>
    db.insert(timers).values({
      target_type: type,
      target_id,
      member_id,
      started_at: new Date(),
      stopped_at: new Date(),
      duration: minutes * 60,
    }),
  )

/**
 * `query` is appended to an existing query string, so it has to begin with `&`.
 */
const board = async (person: Person, id: number, query = '') =>
  (await person.get(`${tm}/tasks/grouped?project_id=${id}${query}`)).body.data as {
    id: number
    name: string
    tasks: { id: number; name: string; updated_at: string }[]
  }[]
/**
 * Gives one text for each group, with the names of its tasks joined in order. 'AEBCD' and '' mean
 * five tasks in the first group and none in the second, which is why the drop test uses names of
 * one letter.
 */
const names = async (person: Person, id: number, query?: string) =>
  (await board(person, id, query)).map(({ tasks }) => tasks.map(({ name }) => name).join(''))

test('what is completed or archived counts no more time', async () => {
  const here = await company()
  const { owner } = here
  const { id, group } = await project(owner)
  const start = (task: number) =>
    owner.post('modules/common/resources/timers/start', { target_type: type, target_id: task })
  let last = 0
  // Starts a timer on a new task, applies the change and counts all timers still running, not just
  // the new one. The rename leaves its timer running, so the 0 after the next change also shows
  // that starting a second timer ended the first.
  const running = async (change: (task: number) => Promise<{ status: number }>) => {
    last = (await made(owner, 'tasks', { name: 'Pack', project_id: id, group_id: group.id })).id
    await start(last)
    expect((await change(last)).status).toBe(200)
    return inRequest(here, ({ db }) => db.$count(timers, isNull(timers.stopped_at)))
  }
  expect(await running(task => owner.put(`${tm}/tasks/${task}/name`, { value: 'Pack all' }))).toBe(1)
  expect(await running(task => owner.put(`${tm}/tasks/${task}/archived`, { value: true }))).toBe(0)
  const complete = (task: number, completed = true) => owner.put(`${tm}/tasks/${task}/toggle-complete`, { completed })
  expect(await running(task => complete(task))).toBe(0)
  // A completed task refuses a new timer with 409. Once it is reopened the start succeeds, and
  // completing it again has to stop that timer too, as `active_timer` in the answer shows.
  expect((await start(last)).status).toBe(409)
  await complete(last, false)
  expect((await start(last)).status).toBe(200)
  expect((await complete(last)).body.data.active_timer).toBeNull()
  expect(await running(() => owner.put(`${tm}/projects/${id}/archived`, { value: true }))).toBe(0)

  // Older versions have let them run on.
  await inRequest(here, ({ db }) => db.update(timers).set({ stopped_at: null, duration: null }))
  // All timers have just been set back to running. The renamed task is neither completed nor
  // archived itself, so it is the archived project that makes its timer end here; a count of 0
  // needs all of them to have a duration.
  await asOwner(here, stopOlderWork)
  expect(await inRequest(here, ({ db }) => db.$count(timers, isNull(timers.duration)))).toBe(0)
})

test('a drop counts what its mover sees, and two drops at once both stand', async () => {
  const here = await company()
  const { owner } = here
  const { id, group } = await project(owner)
  const other = await made(owner, 'task_groups', { name: 'Done', project_id: id })
  const priority = await made(owner, 'priorities', { name: 'High' })
  const ids: Record<string, number> = {}
  for (const name of 'ABCDE')
    ids[name] = (
      await made(owner, 'tasks', {
        name,
        group_id: group.id,
        ...('ACE'.includes(name) && { priority_id: priority.id }),
      })
    ).id
  // `new_order` is the place in the list as the mover sees it, and `after_id` the task just above
  // it there. With the filter on, the owner sees only ACE, so place 1 is not necessarily place 1
  // in the whole group.
  const drop = (name: string, body: object) => owner.patch(`${tm}/tasks/${ids[name]}/reorder`, body)
  const filter = `&priority_id=${priority.id}`
  expect(await names(owner, id, filter)).toEqual(['ACE', ''])

  const before = await board(owner, id)
  // In the filtered list E moves to place 1, right behind A. In the whole group that has to give
  // AEBCD, with the hidden B still ahead of C.
  await drop('E', { new_order: 1, group_id: null, after_id: ids.A })
  expect(await names(owner, id)).toEqual(['AEBCD', ''])
  const after = await board(owner, id)
  const changed = (name: string) =>
    [before, after].map(([{ tasks }]) => tasks.find(task => task.name === name)!.updated_at)
  // Dropping E must not rewrite its neighbours: B has moved down by one place, but its
  // `updated_at` stays as it was. The gaps between the order numbers make this possible.
  expect(changed('B')[0]).toBe(changed('B')[1])

  // The three drops do not depend on each other, so any sequence has to end the same way. From
  // AEBCD, B leaves, C goes to the front and D behind A, which gives CADE.
  await Promise.all([
    drop('B', { new_order: 0, group_id: other.id, after_id: null }),
    drop('C', { new_order: 0, group_id: null, after_id: null }),
    drop('D', { new_order: 1, group_id: null, after_id: ids.A }),
  ])
  expect(await names(owner, id)).toEqual(['CADE', 'B'])
  // B is no longer in the group, so `new_order` is used.
  await drop('C', { new_order: 2, group_id: null, after_id: ids.B })
  // Without C the group is ADE, and place 2 in it lies between D and E.
  expect(await names(owner, id)).toEqual(['ADCE', 'B'])
  // Records can be dropped at the same place any number of times.
  for (const name of 'ECECECECECEC'.repeat(2)) await drop(name, { new_order: 1, after_id: ids.A })
  // The 24 drops alternate between E and C, all right behind A. C comes last and pushes E down, so
  // ACED is the only correct end.
  expect(await names(owner, id)).toEqual(['ACED', 'B'])

  // Groups are moved by the same kind of request, where an `after_id` of null means the front.
  await owner.patch(`${tm}/task_groups/${other.id}/reorder`, { new_order: 0, after_id: null })
  expect(await names(owner, id)).toEqual(['B', 'ACED'])
})

test('a board loads each group page by page, and what is archived only when it is asked for', async () => {
  const { owner } = await company()
  const { id, group } = await project(owner)
  for (let at = 0; at < 12; at++) await made(owner, 'tasks', { name: `T${at}`, group_id: group.id })
  // The board brings the first ten tasks of a group, and the rest comes from the route of the
  // group itself. A page past the end is an empty list, not an error.
  const [{ tasks }] = await board(owner, id)
  expect(tasks.map(({ name }) => name)).toEqual(Array.from({ length: 10 }, (_, at) => `T${at}`))
  const next = (page: number) => owner.get(`${tm}/tasks/grouped/${group.id}?page=${page}`)
  expect((await next(2)).body.map(({ name }: { name: string }) => name)).toEqual(['T10', 'T11'])
  expect((await next(3)).body).toEqual([])

  await owner.put(`${tm}/tasks/${tasks[0].id}/archived`, { value: true })
  expect(await names(owner, id, '&archived=1')).toEqual(['T0'])
  expect((await names(owner, id))[0]).not.toContain('T0')
  // The project's count still includes the archived task: 12, although the board now shows 11 at
  // most.
  expect((await owner.get(`${tm}/projects/${id}`)).body.data).toMatchObject({ tasks_count: 12, groups_count: 1 })
  // An archived group disappears from the board altogether, so the result is an empty list and not
  // a list with one empty text.
  await owner.put(`${tm}/task_groups/${group.id}/archived`, { value: true })
  expect(await names(owner, id)).toEqual([])
  // Without a page the archived group is left out; with `page=1` the same route includes it.
  const offered = async (query: string) =>
    (await owner.get(`${tm}/task_groups?project_id=${id}${query}`)).body.data.length
  expect([await offered(''), await offered('&page=1')]).toEqual([0, 1])
})

test('a private group shows nowhere to whoever is outside it', async () => {
  const here = await company()
  // The outsider has wide rights to view and modify on purpose. Whatever is kept from him is kept
  // by the group's list of members, not by a missing right.
  const [maker, inside, outside] = [
    await worker(here, allToDo),
    await worker(here),
    await worker(here, ['tm_view_projects', 'tm_view_reports', 'tm_view_others_reports', 'tm_modify_tasks']),
  ]
  const { id, group } = await project(maker)
  const hidden = await made(maker, 'task_groups', {
    name: 'Salaries',
    project_id: id,
    is_public: false,
    members_ids: [inside.id],
  })
  const open = await made(maker, 'tasks', { name: 'Open', group_id: group.id })
  const task = await made(maker, 'tasks', { name: 'Secret', group_id: hidden.id })
  await made(maker, `tasks/${task.id}/comments`, { comment: '<p>Hush</p>' })
  await record(here, maker.id, task.id, 60)

  expect([await names(maker, id), await names(inside, id), await names(outside, id)]).toEqual([
    ['Open', 'Secret'],
    ['Open', 'Secret'],
    ['Open'],
  ])
  // Turns the whole answer into text, so that a hidden name is found wherever it is nested, be it
  // in a task, a group or a project of a report.
  const seen = async (path: string) => JSON.stringify((await outside.get(`${tm}/${path}`)).body)
  const places = ['tasks?page=1', 'task_groups?page=1', 'reports/task-performance', 'reports/tasks-stats']
  for (const path of places) expect(await seen(path), path).not.toMatch(/Secret|Salaries/)
  // Counts must not betray the private group either: there are two tasks and two groups, but the
  // outsider is told of one each.
  expect((await outside.get(`${tm}/projects`)).body.data[0]).toMatchObject({ tasks_count: 1, groups_count: 1 })
  expect((await outside.get(`${tm}/reports/dashboard`)).body).toMatchObject({
    tasksStatistics: { incomplete: { total: 1 } },
    timeStatistics: {},
  })
  const target = { target_id: task.id, target_type: type }
  // The outsider is answered with 404 rather than 403, which would confirm that the records exist.
  // The last request tries to move a task that he can see into the hidden group.
  const refused = [
    await outside.get(`${tm}/tasks/${task.id}`),
    await outside.get(`${tm}/tasks/grouped/${hidden.id}?page=1`),
    await outside.get(`${tm}/tasks/${task.id}/comments`),
    await outside.post('modules/common/resources/timers/start', target),
    await outside.get(`modules/common/resources/timers?${new URLSearchParams({ ...target, target_id: `${task.id}` })}`),
    await outside.patch(`${tm}/tasks/${open.id}/reorder`, { new_order: 0, group_id: hidden.id }),
  ]
  expect(refused.map(({ status }) => status)).toEqual(refused.map(() => 404))

  // Somebody to whom a task is assigned can see it and work on it, even in a hidden project.
  await maker.post(`${tm}/tasks/${task.id}`, { name: 'Secret', group_id: hidden.id, members_ids: [outside.id] })
  expect((await outside.get(`${tm}/tasks/${task.id}`)).body.data.name).toBe('Secret')

  // Whoever has written there is told of answers, as long as he can open the task.
  const told = async (by: typeof maker) => (await by.get('modules/common/resources/notifications')).body.data.length
  const write = (by: typeof maker) => made(by, `tasks/${task.id}/comments`, { comment: '<p>Who earns what</p>' })
  for (const by of [inside, outside, maker]) await write(by)
  const before = await told(outside)
  await maker.post(`${tm}/tasks/${task.id}`, { name: 'Secret', group_id: hidden.id, members_ids: [''] })
  await write(maker)
  expect([before, await told(outside), await told(inside)]).toEqual([2, 2, 3])
})

test('an assignee completes his task and sets its status; all else takes the right, and a project its members', async () => {
  const here = await company()
  const [maker, sara, karim] = [await worker(here, allToDo), await worker(here), await worker(here)]
  const { id, group } = await project(maker, { members_ids: [sara.id] })
  const status = await made(maker, 'statuses', { name: 'Started' })
  const body = { name: 'Pack', group_id: group.id }
  // Karim is not among the project's members, so he cannot be assigned, and the error names the
  // field. As an approver he is accepted two lines further on.
  const refused = await maker.post(`${tm}/tasks`, { ...body, members_ids: [karim.id] })
  expect([refused.status, Object.keys(refused.body.errors)]).toEqual([422, ['members_ids']])
  const task = await made(maker, 'tasks', { ...body, members_ids: [sara.id], approvers_ids: [karim.id] })
  const at = `${tm}/tasks/${task.id}`

  // Sara has no rights of her own here; being assigned is enough for the status and for
  // completing, but not for the name, which gets 403 below.
  await sara.put(`${at}/status_id`, { value: status.id })
  const completed = (await sara.put(`${at}/toggle-complete`, { completed: true })).body.data
  expect(completed).toMatchObject({ completed: true, status: { name: 'Started' }, members: [{ id: sara.id }] })
  // An approver can open the task, so this is 403 and not 404: he may approve, but not reopen what
  // is completed.
  expect((await karim.put(`${at}/toggle-complete`, { completed: false })).status).toBe(403)
  expect((await sara.post(at, { ...body, name: 'Unpack' })).status).toBe(403)
  // The approver can see the task, but not its project.
  expect([(await karim.get(`${tm}/projects/${id}`)).status, (await karim.get(at)).status]).toEqual([404, 200])
  expect((await karim.put(`${at}/approve`, {})).body.data.approvers).toMatchObject([{ id: karim.id, approved: true }])

  // Forms clear a list by sending one empty entry, and a field by sending an empty text.
  const cleared = (await maker.post(at, { status_id: '', members_ids: [''] })).body.data
  // Only two fields were sent. They are emptied, while those left out of the request, such as the
  // completion, keep their values.
  expect(cleared).toMatchObject({ members: [], status: null, completed: true })

  await made(maker, `tasks/${task.id}/comments`, { comment: '<p>To the cellar</p>' })
  // Tells what a project holds, here one task and no recorded time. Sara is a member of the
  // project but lacks the right, so she gets 403.
  const asked = await maker.get(`${tm}/projects/contents?ids[]=${id}`)
  expect([asked.body.data, (await sara.get(`${tm}/projects/contents?ids[]=${id}`)).status]).toEqual([
    { tasks: 1, seconds: 0 },
    403,
  ])
  // The task has been approved, so it does not go with its group or project either.
  for (const above of [`task_groups/${group.id}`, `projects/${id}`])
    expect((await maker.delete(`${tm}/${above}`)).body.message).toMatch(/Pack.* has been approved/)
  // The approval holds back the maker but not the owner. His deletion takes the group and the task
  // along, so the task's address then answers 404.
  expect((await here.owner.delete(`${tm}/projects/${id}`)).status).toBe(200)
  expect((await here.owner.get(at)).status).toBe(404)
})

test('a task hangs on a record that its maker can open, and projects come by their latest change', async () => {
  const here = await company()
  const { owner } = here
  const maker = await worker(here, allToDo)
  const [older, newer] = [await project(maker, { name: 'Older' }), await project(maker, { name: 'Newer' })]
  // Makes Newer the project with the latest change for now. The owner's task in Older comes
  // afterwards and has to bring Older to the front, which could not be told apart from the order
  // of creation otherwise.
  await made(maker, 'tasks', { name: 'T', group_id: newer.group.id })
  const meeting = (await owner.post('modules/common/meetings', { title: 'Talk', starts_at: '2026-03-01' })).body.data
  const hung = { name: 'Minutes', group_id: older.group.id, taskable: { type: meeting.model_name, id: meeting.id } }
  // The maker cannot open the owner's meeting, so he gets 404 and no task is made; the later
  // `tasks_count` of 1 for Older confirms it.
  expect((await maker.post(`${tm}/tasks`, hung)).status).toBe(404)
  // Here the record is sent as JSON text instead of an object, and this form has to be understood
  // too.
  const { id } = await made(owner, 'tasks', { ...hung, taskable: JSON.stringify(hung.taskable) })
  const query = new URLSearchParams({ taskable_id: meeting.id, taskable_type: meeting.model_name })
  expect((await maker.get(`${tm}/tasks?${query}`)).body).toMatchObject({ data: [{ id }] })
  expect((await maker.get(`${tm}/projects/recent`)).body).toEqual([
    { id: older.id, name: 'Older', tasks_count: 1, groups_count: 1 },
    { id: newer.id, name: 'Newer', tasks_count: 1, groups_count: 1 },
  ])
})

test('time costs what its project says, rounded once, and a budget is reminded of once', async () => {
  const here = await company()
  const { owner } = here
  const [sara, karim] = [await worker(here), await worker(here)]
  for (const [{ id }, rate] of [
    [sara, '100.00'],
    [karim, '150'],
  ] as const) {
    const { tm: own } = await made(owner, 'members', { member_id: id })
    const at = `${tm}/members/${own.id}`
    expect((await owner.put(at, { ...own, hourly_rate: 'much' })).status).toBe(422)
    expect((await owner.put(at, { ...own, hourly_rate: rate })).body.data).toMatchObject({
      id,
      tm: { hourly_rate: +rate },
    })
  }
  // With `no_relations=tm` the list leaves out members who already have an entry with a rate.
  expect((await owner.get('modules/team/members?no_relations=tm')).body.data.map(({ id }: Person) => id)).not.toContain(
    sara.id,
  )

  // Gives each entry a task of its own, so that one can carry an hourly rate while the next has
  // none.
  const worked = async (values: object, times: [Person, number, object?][]) => {
    const { id, group } = await project(owner, values)
    for (const [{ id: member }, minutes, task] of times)
      await record(here, member, (await made(owner, 'tasks', { name: 'T', group_id: group.id, ...task })).id, minutes)
    return id
  }
  const budget = { budget: 'total_billable_amount', total_budget: 1000, reminder_at: 60 }
  // 90 and 45 minutes are 2.25 hours, at 300 an hour 675. That is 67.5 percent of the budget of
  // 1000, so both limits used below, 60 and 65, are passed.
  const id = await worked({ billable_method: 'project_based_rate', project_rate: 300, ...budget }, [
    [sara, 90],
    [karim, 45],
  ])
  // 80 minutes at 100 and 50 minutes at 150 are 133.333 and 125, together 258.33. Sara's share has
  // to survive her removal from the list below.
  await worked({ billable_method: 'team_member_based_rate' }, [
    [sara, 80],
    [karim, 50],
  ])
  // 40 minutes at 200 are 133.33. Karim's task has no rate of its own, so his hour adds nothing,
  // whatever his rate as a member is.
  await worked({ billable_method: 'task_based_rate' }, [
    [sara, 40, { hourly_rate: 200 }],
    [karim, 60],
  ])
  await worked({}, [[sara, 120]])
  // Somebody who is removed from the list keeps his rate for the time that he has recorded.
  await owner.delete(`${tm}/members/${sara.id}`)

  const { timeStatistics } = (await owner.get(`${tm}/reports/dashboard`)).body
  const costs = Object.values(timeStatistics as Record<string, { billing_method: string; total_cost: number }>)
  expect(Object.fromEntries(costs.map(entry => [entry.billing_method, entry.total_cost]))).toEqual({
    project_based_rate: 675,
    team_member_based_rate: 258.33,
    task_based_rate: 133.33,
    not_billable: 0,
  })

  const told = ({ user_id } = owner) =>
    inRequest(here, ({ db }) => db.$count(notifications, eq(notifications.user_id, user_id)))
  const remind = () => asOwner(here, remindOfBudgets)
  // Counts are compared with this starting point, since other notifications may exist already. The
  // second run in the loop must add nothing.
  const first = await told()
  for (let hour = 0; hour < 2; hour++) await remind()
  expect((await told()) - first).toBe(1)
  // A changed limit allows one more reminder, as 67.5 percent is above 65 as well.
  await owner.put(`${tm}/projects/${id}`, { reminder_at: 65 })
  await remind()
  expect((await told()) - first).toBe(2)

  // The hand-over passes the project to Karim, so the next reminder has to reach him and no longer
  // the first owner. The limit is changed again because an unchanged one would bring no reminder
  // at all, and Karim's count is taken after the hand-over, so that only the reminder is measured.
  await owner.create(`modules/team/members/${owner.id}/hand-over`, { member_id: karim.id })
  await owner.put(`${tm}/projects/${id}`, { reminder_at: 60 })
  const before = await told(karim)
  await remind()
  expect([(await told()) - first, (await told(karim)) - before]).toEqual([2, 1])
})

test('reports by member count a shared task whole for each, and once in the totals', async () => {
  const here = await company()
  const { owner } = here
  const [sara, karim] = [await worker(here, ['tm_view_reports']), await worker(here)]
  const { group } = await project(owner)
  const shared = await made(owner, 'tasks', {
    name: 'Shared',
    group_id: group.id,
    estimated_time: 30,
    deadline: '2026-01-01T10:00:00Z',
    members_ids: [sara.id, karim.id],
  })
  await made(owner, 'tasks', { name: 'His', group_id: group.id, members_ids: [karim.id] })
  await record(here, sara.id, shared.id, 75)

  const report = async (person: Person, query = '') =>
    (await person.get(`${tm}/reports/member-task-performance${query}`)).body
  // 75 minutes against an estimate of 30 give an overtime of 45, in minutes, while
  // `total_duration` is 4500 seconds. The deadline has to lie in the past when the test runs, or
  // the task would not be overdue.
  const late = { is_overdue: 1, is_overtime: 1, total_tasks: 1, total_duration: 4500, total_overtime: 45 }
  const onTime = { is_overdue: 0, is_overtime: 0, total_tasks: 1, total_duration: 0, total_overtime: 0 }
  // Rows are grouped by being overdue and over time. Karim has recorded nothing, yet the shared
  // task shows up in his report with its full 4500 seconds; the totals must still count it as one
  // task.
  const all = await report(owner)
  expect(all.totals).toMatchObject([onTime, late])
  expect(all.membersReports[karim.id]).toMatchObject([onTime, late])
  expect(all.membersReports[sara.id]).toMatchObject([late])
  // Sara may see reports, but not those of others: she gets only herself, and asking for Karim
  // yields an empty list instead of an error.
  const own = await report(sara)
  expect([own.members.data, own.totals]).toMatchObject([[{ id: sara.id }], [late]])
  expect((await report(sara, `?member_id=${karim.id}`)).members.data).toEqual([])
  // The shared task has two assignees but is one record, so the total is 2 and not 3.
  const { records, projects } = (await owner.get(`${tm}/reports/tasks-stats?status=incomplete`)).body
  expect([records.total, projects[group.project_id].name]).toEqual([2, 'Move'])
})
