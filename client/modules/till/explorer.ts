import { onBeforeUnmount } from 'vue'
import type { LoadHandler } from '@/components/feedback/InfiniteLoading.vue'
import type { AnyRecord, Fetched } from '@/core/crud'
import { usePosStore, type PosExplorerList } from './store'

/** The filter of the search bar, for all lists. */
export interface PosExplorerFilter {
  search?: string
  /** The main category of the items, and the category below it. */
  category_id?: number
  subcategory_id?: number
}

/** Empties a list and loads it again. The answer to an earlier request is ignored. */
export const restartList = (list: PosExplorerList<any>, filter: PosExplorerFilter = {}) =>
  void Object.assign(list, {
    filter,
    data: [],
    pagination: undefined,
    loading: false,
    infiniteLoadingId: list.infiniteLoadingId + 1,
  })

type FetchPage<Row> = (params: AnyRecord) => Promise<Fetched<Row[]> | undefined>

/** Loads the next page when the user has scrolled to the end of a list. */
export const pageLoader =
  <Row extends AnyRecord>(list: () => PosExplorerList<Row>, fetch: FetchPage<Row>) =>
  async (state: LoadHandler) => {
    const shown = list()
    const { infiniteLoadingId: turn, pagination: { current_page = 0, last_page } = {} } = shown
    if (shown.loading) return
    if (current_page && current_page >= last_page!) return state.complete()
    shown.loading = true
    const answer = await fetch({ page: current_page + 1, ...shown.filter }).catch(() => undefined)
    if (shown.infiniteLoadingId !== turn) return
    shown.loading = false
    if (!answer) return state.error()
    // If a record was created meanwhile, the next page begins with one that is already shown.
    const known = new Set(shown.data.map(({ id }) => id))
    shown.data.push(...(answer.data as typeof shown.data).filter(({ id }) => !known.has(id)))
    shown.pagination = answer.pagination
    if (answer.pagination.current_page! >= answer.pagination.last_page!) state.complete()
    else state.loaded()
  }

/** Clears the filters when the user leaves, since the search bar is empty on his next visit. */
export const forgetSearchOnLeaving = () =>
  onBeforeUnmount(() => {
    const { items, orders, clients, subcategories } = usePosStore().operator
    for (const list of [items, orders, clients]) if (Object.keys(list.filter ?? {}).length) restartList(list)
    restartList(subcategories)
  })
