/*
 * Keeps projects, tasks, comments and the board in step with the server. The board is a list of
 * columns, each with the tasks loaded so far; `fetchGroupedTasks` fills it and `fetchGroupTasks`
 * adds further pages to one column. A changed task is sent first, and the server's answer is then
 * merged into the task list and the board. Such answers and pages wait for `dropped()` before they
 * touch the columns. The counter `boards` shows whether the board was loaded again in the
 * meantime, and `last` holds the tasks that stand at the end of a column ahead of their page.
 */
import type { BoardGroup, BoardTask } from '@server/modules/tasks/board'
import type { TaskClass } from '@server/modules/tasks/classes'
import type { TaskComment } from '@server/modules/tasks/comments'
import type { TaskGroup } from '@server/modules/tasks/groups'
import type { TaskProject } from '@server/modules/tasks/projects'
import type { Contents } from '@server/modules/tasks/removal'
import type { MemberRate } from '@server/modules/tasks/rates'
import type { Task } from '@server/modules/tasks/tasks'
import { valueCasts } from '@contract/values'
import { computed, ref } from 'vue'
import { dropped } from '@/components/board/drag-lists'
import { build } from '@/core/build'
import type { AnyRecord, Id } from '@/core/crud'
import { apiClient, type RequestConfig } from '@/core/http'
import { t } from '@/core/i18n'
import { appStore, collection, type FetchOptions } from '@/core/store'

export type { BoardTask, MemberRate, Task, TaskClass, TaskComment, TaskGroup, TaskProject }

/** A column of the board with the tasks that have been loaded. */
export type GroupedTasks = Omit<BoardGroup, 'tasks'> & {
  /**
   * May be missing, which the code here treats as an empty column.
   */
  tasks?: BoardTask[]
  /** The page to load next. The first one comes with the board. */
  loader_page?: number
}

export type TaskView = 'table' | 'board'
export const isTaskView = (name: unknown): name is TaskView => name === 'table' || name === 'board'

const viewKey = 'qv_tasks_view'
const storedView = () => localStorage.getItem(viewKey)
/**
 * A valid stored view wins. Without one, a mobile build starts with the board and any other build
 * with the table.
 */
const firstView = (): TaskView => {
  const stored = storedView()
  return isTaskView(stored) ? stored : build.isMobile ? 'board' : 'table'
}

/**
 * Compares as text, so 7 and '7' are the same id. A null `group_id` therefore finds a column whose
 * id is null, but null and undefined do not match.
 */
const sameId = (one: unknown, other: unknown) => String(one) === String(other)
const withId =
  (id: unknown) =>
  (row: { id: unknown }): boolean =>
    sameId(row.id, id)

/**
 * Deleting a project or a group also deletes its tasks and their recorded time, so the question says how much that is.
 */
const askWithContents = (kind: 'projects' | 'task_groups') => async (ids: Id[]) => {
  const { data } = await apiClient.get<{ data: Contents }>(`modules/tm/${kind}/contents`, { params: { ids } })
  // 5400 seconds are passed on as 1.5 hours. Without tasks there is nothing to add to the
  // question, so the key of the general one is returned.
  const { tasks, seconds } = data.data
  return tasks
    ? t('tm.delete_with_tasks', { tasks, hours: valueCasts.number(seconds / 3600, 1) })
    : 'shared.soft_delete_alert'
}

export const useTmStore = appStore(
  'tm',
  'modules/tm',
  {
    projects: collection<TaskProject>({ alertMessage: askWithContents('projects') }),
    priorities: collection<TaskClass>(),
    statuses: collection<TaskClass>(),
    tags: collection<TaskClass>(),
    tasks: collection<Task>(),
    task_comments: collection<TaskComment>({ path: '/tasks/{task_id}/comments', formData: true, forcePost: true }),
    task_groups: collection<TaskGroup>({ path: '/task_groups' }),
    grouped_tasks: collection<GroupedTasks>({ path: '/tasks/grouped' }),
    tm_members: collection<MemberRate>({ path: '/members' }),
  },
  ({ projects, tasks, task_comments, task_groups, grouped_tasks }) => {
    // A function, because the array is replaced when a group is removed or the board is loaded. A
    // reference kept from earlier would point to the old columns.
    const columns = () => grouped_tasks.list.data

    // The set drops a task object that stands in several columns. Two different objects with the
    // same id would both stay.
    const allTasks = computed(() => [...new Set(columns().flatMap(group => group.tasks ?? []))])
    const findGroupTask = (id?: Id) => allTasks.value.find(withId(id))

    /**
     * When a task leaves a column, the tasks after it move up. So the next page to load is one page earlier, or a task
     * would be missed.
     */
    const leaveGroup = (group: GroupedTasks, id: unknown) => {
      // The page is counted back only if the task really was in this column, so a second call for
      // the same task changes nothing.
      if (!group.tasks?.some(withId(id))) return
      group.tasks = group.tasks.filter(task => !sameId(task.id, id))
      goBack(group)
    }
    const goBack = (group?: GroupedTasks) => {
      // A column at page 4 goes back to 3. Without a page the next one would be 2, so it becomes
      // 1, which is also the lowest. Tasks that are then loaded a second time replace themselves
      // in `addOrUpdateGroupTask` and do not appear twice.
      if (group) group.loader_page = Math.max(1, (group.loader_page ?? 2) - 1)
    }

    /** Tasks that were added at the end of a column. They stay behind all tasks that are loaded later. */
    const last = new Set<string>()

    // Leaves the task in the column of its `group_id` and takes it out of the others. A task
    // already there is replaced in its place, so the order stays; a new one goes to the end and is
    // remembered in `last`. If its group is not on the board, the task is shown nowhere.
    const addOrUpdateGroupTask = (task: BoardTask) => {
      for (const group of columns()) if (!sameId(group.id, task.group_id)) leaveGroup(group, task.id)
      const group = columns().find(withId(task.group_id))
      if (!group) return
      const place = (group.tasks ??= []).findIndex(withId(task.id))
      if (place >= 0) return void group.tasks.splice(place, 1, task)
      group.tasks.push(task)
      last.add(String(task.id))
    }
    // Puts a loaded page before the tasks in `last`. With 1, 2 and 9 in the column, 9 being in
    // `last`, a page of 3 and 4 gives 1, 2, 3, 4, 9. If the page is 3 and 9, then 9 has reached
    // its real place: the column becomes 1, 2, 3, 9 and 9 is no longer in `last`.
    const addPage = (group: GroupedTasks, page: BoardTask[]) => {
      const isLast = ({ id }: BoardTask) => last.has(String(id))
      const behind = (group.tasks ?? []).filter(isLast)
      group.tasks = (group.tasks ?? []).filter(task => !isLast(task))
      page.forEach(addOrUpdateGroupTask)
      // `addOrUpdateGroupTask` has just put the new tasks of the page into `last`, but they stand
      // where the server placed them.
      for (const { id } of page) last.delete(String(id))
      group.tasks.push(...behind.filter(({ id }) => !page.some(withId(id))))
    }
    const removeGroupTask = ({ id, group_id }: Pick<BoardTask, 'id' | 'group_id'>) => {
      const group = columns().find(withId(group_id))
      if (group) leaveGroup(group, id)
    }

    /** Grows each time the board is loaded, so that answers for earlier filters can be ignored. */
    let boards = 0
    /**
     * Waits until the user has dropped a dragged card, since changing the columns would take it away. A changed task
     * that the filters no longer show is not added again; a new task is always shown.
     */
    const merged = async <T extends AnyRecord>(change: Promise<T>, isNew = false) => {
      const asked = boards
      const task = await change
      await dropped()
      const loaded = tasks.list.data.find(withId(task.id))
      // The object in the list is changed itself, so whoever holds it sees the new values. On the
      // board the object is replaced instead.
      if (loaded) Object.assign(loaded, task)
      if (isNew || asked === boards || findGroupTask(task.id)) addOrUpdateGroupTask(task as unknown as BoardTask)
      return task
    }

    /** The project of the board. Groups of other projects are not shown. */
    let shownProject: unknown
    const addOrUpdateGroupedGroup = (group: GroupedTasks | TaskGroup) => {
      // This also takes a shown group off the board once it has moved to another project.
      if (!sameId(group.project_id, shownProject)) return removeGroupedGroup(group.id)
      const groups = columns()
      const place = groups.findIndex(withId(group.id))
      if (place < 0) groups.push({ ...group, tasks: [] } as GroupedTasks)
      else groups.splice(place, 1, { ...group, tasks: groups[place].tasks } as GroupedTasks)
    }
    const removeGroupedGroup = (id: Id) => {
      grouped_tasks.list.data = columns().filter(group => !sameId(group.id, id))
    }
    // The board changes only after the server has answered; if the request fails, it stays as it
    // was.
    const placed = async (change: Promise<TaskGroup>) => {
      const group = await change
      addOrUpdateGroupedGroup(group)
      return group
    }

    const view_type = ref<TaskView>(firstView())

    return {
      view_type,
      changeViewType: (type: unknown) => {
        if (!isTaskView(type)) return
        view_type.value = type
        // Compared with the storage and not with `view_type`, so that choosing the view that is
        // already shown by default is stored too.
        if (type !== storedView()) localStorage.setItem(viewKey, type)
      },

      fetchProjectMembers: (params: AnyRecord) => projects.at(`/${params.project_id}/members`).fetch(params, true),

      allTasks,
      findGroupTask,
      addOrUpdateGroupTask,
      removeGroupTask,
      /** A dragged card has already been removed from its old column. */
      taskLeftGroup: (group_id: Id) => goBack(columns().find(withId(group_id))),

      addOrUpdateGroupedGroup,
      removeGroupedGroup,
      storeTaskGroup: (body: AnyRecord, config?: RequestConfig) => placed(task_groups.store(body, {}, config)),
      updateTaskGroup: (body: AnyRecord) => placed(task_groups.update(body)),
      deleteTaskGroup: async (id: Id) => {
        // The column is removed only after this has resolved. If it rejects, the column stays.
        await task_groups.destroy(id, true, { alertMessage: askWithContents('task_groups') })
        removeGroupedGroup(id)
      },
      reorderTaskGroup: (id: Id, new_order: number, after_id?: Id | null) =>
        task_groups.client.patch(`${task_groups.address}/${id}/reorder`, { new_order, after_id }),

      fetchGroupedTasks: async (params: AnyRecord = {}, { dontStore }: FetchOptions = {}) => {
        const { list } = grouped_tasks
        const asked = grouped_tasks.fetch(params, true)
        // The caller gets the answer in these cases too, but it is not put on the board.
        if (dontStore || list.loading) return asked
        list.loading = true
        try {
          const answer = await asked
          await dropped()
          if (answer) Object.assign(list, answer)
          // Pages asked for before this point hold a smaller number and are no longer put into a
          // column. The entries in `last` belonged to the old columns.
          boards++
          last.clear()
          shownProject = params.project_id
          return answer
        } finally {
          // Also needed after a failure, since no later answer would be stored while `loading` is
          // true.
          list.loading = false
        }
      },
      fetchGroupTasks: async (group_id: Id, params: AnyRecord = {}): Promise<BoardTask[]> => {
        // The default is written into the caller's own object, so `params` should not be shared
        // between columns.
        params.page ||= 2
        const { page } = params
        const asked = boards
        const found = await grouped_tasks.read<BoardTask[]>(`/${group_id}`, params)
        await dropped()
        if (asked !== boards) return found
        const group = columns().find(withId(group_id))
        if (!group || !found.length) return found
        // `page` may be text; without `Number`, '2' would become '21' and not 3. An empty page has
        // returned above and leaves the next page unchanged.
        group.loader_page = Number(page) + 1
        addPage(group, found)
        return found
      },

      // A task found on the board is returned without a request. Pass `useCache: false` to skip
      // the board and ask for the task itself.
      getTask: async (id: Id, { useCache = true } = {}): Promise<Task | BoardTask> =>
        (useCache && findGroupTask(id)) || tasks.get(id, {}, { forceFetch: !useCache }),
      // The `true` marks the task as new, so it is added even if the board was loaded again during
      // the request.
      storeTask: (body: AnyRecord, config?: RequestConfig) =>
        merged(tasks.store(body, { useFormData: true, crudUpdate: false }, config), true),
      updateTask: (body: AnyRecord) =>
        merged(tasks.update(body, { useFormData: true, forcePost: true, crudUpdate: false })),
      archiveTask: (task: BoardTask) => merged(tasks.updateParam(task, 'archived', true)),
      unarchiveTask: (task: BoardTask) => merged(tasks.updateParam(task, 'archived', false)),
      updateTaskStatus: (task: BoardTask, id: Id | null) => merged(tasks.updateParam(task, 'status_id', id)),
      updateTaskPriority: (task: BoardTask, id: Id | null) => merged(tasks.updateParam(task, 'priority_id', id)),
      updateTaskTags: (task: BoardTask, tag_ids: Id[]) => merged(tasks.at(`/${task.id}/tags`).update({ tag_ids })),
      // Although the path says toggle, the wanted state is sent along, so a repeated call asks for
      // the same state.
      markTaskAsCompleted: (id: Id) => merged(tasks.at(`/${id}/toggle-complete`).update({ completed: true })),
      markTaskAsIncomplete: (id: Id) => merged(tasks.at(`/${id}/toggle-complete`).update({ completed: false })),
      approveTask: (id: Id) => merged(tasks.at(`/${id}/approve`).update()),
      deleteTask: async (id: Id) => {
        // Looked up first, since the question names the task. One that is not on the board has no
        // name to give.
        const task = findGroupTask(id)
        await tasks.destroy(id, true, { record: task?.name })
        for (const group of columns()) leaveGroup(group, id)
      },
      /**
       * `after_id` is the task above the new place. The position alone is not enough, since filters may hide other
       * tasks.
       */
      reorderTask: (id: Id, new_order: number, group_id: Id | null, after_id?: Id | null) => {
        // The user has now chosen its place, so `addPage` must no longer move it behind the pages
        // loaded later.
        last.delete(String(id))
        return tasks.client.patch(`${tasks.address}/${id}/reorder`, { new_order, group_id, after_id })
      },

      fetchTaskComments: async (params: AnyRecord, { dontStore }: FetchOptions = {}) => {
        const { list } = task_comments
        const asked = task_comments.under(params).fetch(params, true)
        if (dontStore || list.loading) return asked
        list.loading = true
        try {
          const answer = await asked
          if (!answer) return
          // The first page starts the list anew, later ones are added to it. Pages can overlap
          // after a deletion, so with 1, 2, 3 shown, a page of 3 and 4 adds only 4.
          const shown = Number(params.page ?? 1) > 1 ? list.data : []
          const added = answer.data.filter(({ id }) => !shown.some(withId(id)))
          Object.assign(list, { data: [...shown, ...added], pagination: answer.pagination })
          return answer
        } finally {
          list.loading = false
        }
      },
      getTaskComment: (id: Id, task_id: Id) => task_comments.under({ task_id }).get(id),
      storeTaskComment: async (body: AnyRecord, config?: RequestConfig) => {
        const comment = await task_comments.under(body).store(body, { useFormData: true }, config)
        const task = findGroupTask(comment.task_id)
        if (task && 'comments_count' in task) task.comments_count++
        return comment
      },
      deleteTaskComment: async (comment: TaskComment) => {
        await task_comments.under(comment).destroy(comment.id, true)
        // Later comments move up, so the last page has to be loaded again.
        const { pagination } = task_comments.list
        // With three pages loaded this goes back to 2, so the next page is 3 again.
        // `fetchTaskComments` leaves out the comments of it that are already shown.
        if (pagination.current_page) pagination.current_page--
        const task = findGroupTask(comment.task_id)
        // A count that is missing or zero is left alone, so it does not become negative.
        if (task?.comments_count) task.comments_count--
      },
    }
  },
)
