import { tasksOfAPage } from '@contract/tasks'
import { computed } from 'vue'
import type { LoadHandler } from '@/components/feedback/InfiniteLoading.vue'
import type { Payout } from '@/components/filter/definition'
import type { BoardTask, GroupedTasks } from '../store'
import { useTmStore } from '../store'

export interface BoardProps {
  /** Grows each time the board is loaded. Each column then loads its tasks again. */
  filtersRefreshKey: number
  filtersPayout: Payout
}

export interface GroupProps extends BoardProps {
  group: GroupedTasks
}

export interface GroupEvents {
  'req:task_form': [group: GroupedTasks]
  'req:task_drawer': [task: BoardTask]
  'moved:task': [task: BoardTask, place: number, group: GroupedTasks]
}

export interface BoardEvents {
  'req:task_form': [group: GroupedTasks]
  'req:task_drawer': [task: BoardTask]
  'moved:task': [task: BoardTask, place: number, group: GroupedTasks]
  'moved:group': [group: GroupedTasks, place: number]
}

/** One column with its loaded tasks, for the board and for the table. */
export const useTaskGroup = (props: GroupProps) => {
  const store = useTmStore()
  const groupOf = () => props.group
  const tasks = computed({
    get: () => groupOf().tasks ?? [],
    set: changed => void (groupOf().tasks = changed),
  })

  const loadMore = async (loader: LoadHandler) => {
    const { filtersRefreshKey: asked, filtersPayout, group } = props
    const found = await store
      .fetchGroupTasks(group.id, { page: group.loader_page, ...filtersPayout })
      .catch(() => undefined)
    // The board was loaded again meanwhile, so this answer is out of date.
    if (asked !== props.filtersRefreshKey) return
    if (!found) loader.error()
    else loader[found.length < tasksOfAPage ? 'complete' : 'loaded']()
  }

  const loaderIdentity = computed(() => `group-loader-${props.group.id}-${props.filtersRefreshKey}`)

  return { tasks, loadMore, loaderIdentity }
}
