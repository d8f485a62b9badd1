/*
 * Checks the task store against a fake server, and after that the figures for reports. The replies
 * sit in a table keyed by method and path, and a reply can be a plain value or a function that
 * runs when its request arrives. The board tests load project 9 first, then change replies, call
 * the store and compare the task ids column by column. A reply has to be in the table before the
 * action that asks for it.
 */
import { isLate, performanceRatio } from '@contract/tasks'
import { expect, test, vi } from 'vitest'
import { dragging } from '@/components/board/drag-lists'
import { fakeServer } from '@/core/testing/fake-server'
import { figuresOf } from './reports/time-figures'
import { useTmStore, type BoardTask, type GroupedTasks } from './store'

const task = (id: number, group_id: number) => ({ id, group_id, name: `T${id}` }) as BoardTask

const loadBoard = async (groups: object[]) => {
  const server = fakeServer({ 'GET modules/tm/tasks/grouped': { data: groups } })
  const store = useTmStore()
  await store.fetchGroupedTasks({ project_id: 9 })
  return { server, store }
}
const twoGroups = () =>
  loadBoard([
    { id: 1, project_id: 9, tasks: [task(11, 1), task(12, 1)] },
    { id: 2, project_id: 9 },
  ])
/**
 * A group may come without a list of tasks, as the second of twoGroups does, and then counts as an
 * empty column.
 */
const ids = ({ data }: { data: GroupedTasks[] }) => data.map(({ tasks }) => (tasks ?? []).map(({ id }) => id))

test('a task that a colleague has moved stands in one column, and the next page of the other skips nobody', async () => {
  const { server, store } = await twoGroups()
  server.replies['GET modules/tm/tasks/grouped/1'] = [task(13, 1)]
  await store.fetchGroupTasks('1', {})
  expect(server.requests.at(-1)).toBe('GET modules/tm/tasks/grouped/1?page=2')
  expect(store.grouped_tasks.data[0].loader_page).toBe(3)

  // The task now carries group 2, so the store has to take it out of group 1 as well. With one
  // task fewer there, those not yet loaded move up by one, so the page counter steps back from 3
  // to 2.
  store.addOrUpdateGroupTask(task(11, 2))
  expect(ids(store.grouped_tasks)).toEqual([[12, 13], [11]])
  expect(store.grouped_tasks.data[0].loader_page).toBe(2)
  for (const id of [12, 13]) store.removeGroupTask(task(id, 1))
  expect(store.grouped_tasks.data[0].loader_page).toBe(1)
})

test('a page that was asked for under former filters joins no board', async () => {
  const { server, store } = await twoGroups()
  // The reply itself reloads the board with a search, so the page arrives after the filters have
  // changed and task 13 has to be dropped.
  server.replies['GET modules/tm/tasks/grouped/1'] = async () => {
    await store.fetchGroupedTasks({ project_id: 9, search: 'T1' })
    return [task(13, 1)]
  }
  await store.fetchGroupTasks(1, { page: 2 })
  expect(ids(store.grouped_tasks)).toEqual([[11, 12], []])
})

test('a late answer brings no task back that a search has left out, but shows a new one', async () => {
  const { server, store } = await twoGroups()
  // Runs a search that leaves task 11 alone on the board before it gives the answer. Task 12 was
  // there before the search and stays out, while 14 was unknown and joins.
  const searched = (answer: object) => async () => {
    server.replies['GET modules/tm/tasks/grouped'] = { data: [{ id: 1, project_id: 9, tasks: [task(11, 1)] }] }
    await store.fetchGroupedTasks({ project_id: 9, search: 'T11' })
    return { data: answer }
  }
  server.replies['PUT modules/tm/tasks/12/toggle-complete'] = searched(task(12, 1))
  server.replies['POST modules/tm/tasks'] = searched(task(14, 1))
  await store.markTaskAsCompleted(12)
  expect(ids(store.grouped_tasks)).toEqual([[11]])
  await store.storeTask({ name: 'T14' })
  expect(ids(store.grouped_tasks)).toEqual([[11, 14]])
})

test('a new task stays behind the pages that are still to come', async () => {
  const { server, store } = await twoGroups()
  server.replies['POST modules/tm/tasks'] = { data: task(15, 1) }
  await store.storeTask({ name: 'T15' })
  server.replies['GET modules/tm/tasks/grouped/1'] = [task(13, 1), task(14, 1)]
  await store.fetchGroupTasks(1, { page: 2 })
  // Task 15 stood right behind 12 once it was stored. The second page has to go in between, or the
  // order would differ from that of the server.
  expect(ids(store.grouped_tasks)).toEqual([[11, 12, 13, 14, 15], []])
})

test('an answer that comes while a card is held waits for its drop', async () => {
  const { server, store } = await twoGroups()
  const at = 'PUT modules/tm/tasks/12/toggle-complete'
  server.replies[at] = { data: task(12, 2) }
  dragging.value = true
  const completed = store.markTaskAsCompleted(12)
  await vi.waitFor(() => expect(server.requests).toContain(at))
  // One turn of the timers lets the code behind the answer run. Without it the next check could
  // pass merely because the answer had not been handled yet.
  await new Promise(resolve => setTimeout(resolve))
  expect(ids(store.grouped_tasks)).toEqual([[11, 12], []])
  dragging.value = false
  await completed
  expect(ids(store.grouped_tasks)).toEqual([[11], [12]])
})

test('a new group joins the board of its own project, also the first one', async () => {
  // An empty board has no group that could tell its project, so the 9 has to come from the fetch.
  const { store } = await loadBoard([])
  for (const group of [
    { id: 5, project_id: 9 },
    { id: 6, project_id: 8 },
  ])
    store.addOrUpdateGroupedGroup(group as GroupedTasks)
  expect(store.grouped_tasks.data.map(({ id }) => id)).toEqual([5])
})

test('only the two views are known', () => {
  fakeServer()
  const store = useTmStore()
  store.changeViewType('board')
  store.changeViewType('grid')
  expect([store.view_type, localStorage.getItem('qv_tasks_view')]).toEqual(['board', 'board'])
})

test('figures of reports: late, over time, and the ratio to what was estimated', () => {
  const rows = [
    { is_overdue: 1, is_overtime: 0, total_tasks: '3', total_duration: 5400, total_overtime: 0 },
    { is_overdue: 0, is_overtime: 1, total_tasks: 2, total_duration: '1800', total_overtime: 45 },
  ]
  // The flags apply to all tasks of a row, so the first row gives 3 overdue. Text counts as a
  // number: '3' + 2 = 5. Durations are divided, (5400 + 1800) / 60 = 120, but the overtime of 45
  // is not.
  expect(figuresOf(rows)).toEqual({ tasks: 5, duration: 120, overdue: 3, overtime: 45, overtimeTasks: 2 })
  // 60 * 60 / 4800 gives 75 percent. No time or an estimate of zero gives 0.
  expect([performanceRatio(60, 4800), performanceRatio(null, 4800), performanceRatio(60, 0)]).toEqual([75, 0, 0])
  // A completed task is measured by its completion, an open one by the given date of 1 June.
  // Without a deadline nothing is late.
  const deadline = '2026-05-01T12:00:00Z'
  expect(
    [
      { deadline, completed_at: '2026-05-03T12:00:00Z' },
      { deadline, completed_at: '2026-04-30T12:00:00Z' },
      { deadline },
      {},
    ].map(due => isLate(due, new Date('2026-06-01'))),
  ).toEqual([true, false, true, false])
})
