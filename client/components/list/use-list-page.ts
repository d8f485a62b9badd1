import { until } from '@vueuse/core'
import { computed, onMounted, reactive, ref, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import type { AnyRecord, Id, ListState } from '@/core/crud'
import { crudOf, type CollectionCrud, type CollectionOf, type RowIn } from '@/core/store'
import { useFilteredLoad } from './use-filtered-load'

export interface ListPageOptions {
  /** Sent with every request, beside the filters and the page; a change, as of the tab, begins again at page 1. */
  params?: MaybeRefOrGetter<AnyRecord>
  /** Further requests that belong to the same filters, as figures above the list. */
  alongside?: (query: AnyRecord) => unknown
  /** In place of the collection's own. */
  actions?: Partial<CollectionCrud>
  /** Chosen rows stay chosen while other pages are shown. */
  keepsChosen?: boolean
}

/**
 * A store's collection as a page shows it: emptied and fetched when the page opens, fetched anew from page 1 when
 * the filters change. What is asked for while a request runs is fetched when that has ended.
 */
export const useListPage = <Store extends object, Key extends CollectionOf<Store>>(
  store: Store,
  collection: Key,
  options?: ListPageOptions,
) => listPage(store, collection, options) as ListPageState<RowIn<Store, Key>>

const listPage = (store: object, collection: string, options: ListPageOptions = {}) => {
  const { params, alongside, actions: own, keepsChosen } = options
  const actions = { ...crudOf(store, collection), ...own }
  const state = computed(() => (store as AnyRecord)[collection] as ListState)
  const loader = useFilteredLoad(async (page, filters) => {
    // What a picker or a page just left has asked for is not what this page shows, not even if its own request fails.
    if (state.value.loading) {
      await until(() => state.value.loading).toBe(false)
      if (loader.isLeft()) return
      await actions.reset()
    }
    const query: AnyRecord = { page, ...toValue(params), ...filters }
    await Promise.all([actions.fetch(query), alongside?.(query)])
  })
  const { payout, applied, loading, failed, refused, load, hold, retry, filter } = loader
  const opened = ref(false)

  onMounted(() => {
    opened.value = true
    actions.reset()
    load()
  })
  watch(
    () => JSON.stringify(toValue(params)),
    () => load(),
  )

  const selected = shallowRef<AnyRecord[]>([])

  const refresh = () => load(state.value.pagination.current_page ?? 1)

  /** After a change: the rows stay where they are, and what is told over all pages follows. */
  const addUp = async () => {
    const answer = await actions.fetch({ ...toValue(params), ...applied.value }, { dontStore: true })?.catch(() => {})
    if (answer) state.value.extra = answer.extra
  }

  return reactive({
    actions,
    rows: computed(() => state.value.data),
    loading: computed(() => !opened.value || loading.value || state.value.loading),
    failed,
    refused,
    pagination: computed(() => state.value.pagination),
    extra: computed(() => state.value.extra),
    payout,
    /** The rows chosen for an action on all of them; whatever is no longer shown is no longer chosen. */
    selected: computed(() =>
      keepsChosen
        ? selected.value.map(row => state.value.data.find(({ id }) => id === row.id) ?? row)
        : selected.value.filter(row => state.value.data.includes(row)),
    ),
    select: (rows: AnyRecord[]) => void (selected.value = rows),
    load,
    refresh,
    addUp,
    retry,
    hold,
    filter,
    async remove(id: Id) {
      const deleted = await actions.destroy(id).then(
        () => true,
        () => false,
      )
      if (deleted) selected.value = selected.value.filter(row => row.id !== id)
      const { current_page: page = 1, last_page: pages = 1 } = state.value.pagination
      // The last row of a page leaves an empty page behind, though there are others.
      if (deleted && !state.value.data.length && pages > 1) await load(page < pages ? page : page - 1)
      return deleted
    },
  })
}

export interface ListPageState<Row = any> extends Omit<ReturnType<typeof listPage>, 'rows' | 'selected'> {
  rows: Row[]
  selected: Row[]
}
