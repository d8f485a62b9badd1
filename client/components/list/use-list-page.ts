import { until } from '@vueuse/core'
import { computed, onMounted, reactive, ref, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import type { AnyRecord, Id, ListState } from '@/core/crud'
import { crudOf, type CollectionCrud, type CollectionOf, type RowIn } from '@/core/store'

export interface ListPageOptions {
  /** Sent with every request, beside the filters and the page; a change, as of the tab, begins again at page 1. */
  params?: MaybeRefOrGetter<AnyRecord>
  /** Further requests that belong to the same filters, as figures above the list. */
  alongside?: (query: AnyRecord) => unknown
  /** In place of the collection's own. */
  actions?: Partial<CollectionCrud>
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

const listPage = (store: object, collection: string, { params, alongside, actions: own }: ListPageOptions = {}) => {
  const actions = { ...crudOf(store, collection), ...own }
  const state = computed(() => (store as AnyRecord)[collection] as ListState)
  /** What the filter panel holds, always the same object, and what of it has been applied. */
  const payout = reactive<AnyRecord>({})
  const applied = ref<AnyRecord>()
  const fetching = ref(true)
  const failed = ref(false)
  let wanted: number | undefined
  let last = 1
  let running = false

  const fetchPage = async (page: number) => {
    // A picker that searches the same collection must not stand in for the page's own request.
    await until(() => state.value.loading).toBe(false)
    applied.value ??= { ...payout }
    const query: AnyRecord = { page, ...toValue(params), ...applied.value }
    await Promise.all([actions.fetch(query), alongside?.(query)])
  }

  const load = async (page = 1) => {
    last = wanted = page
    if (running) return
    running = fetching.value = true
    while (wanted) {
      const next = wanted
      wanted = undefined
      // The failure has been shown; the list keeps what it had.
      failed.value = await fetchPage(next).then(
        () => false,
        () => true,
      )
    }
    running = fetching.value = false
  }

  onMounted(() => {
    actions.reset()
    load()
  })
  watch(
    () => JSON.stringify(toValue(params)),
    () => load(),
  )

  const selected = shallowRef<AnyRecord[]>([])

  const hold = (values: AnyRecord) => {
    for (const name of Object.keys(payout)) if (!(name in values)) delete payout[name]
    Object.assign(payout, values)
  }

  const refresh = () => load(state.value.pagination.current_page ?? 1)

  return reactive({
    actions,
    rows: computed(() => state.value.data),
    loading: computed(() => fetching.value || state.value.loading),
    failed,
    pagination: computed(() => state.value.pagination),
    extra: computed(() => state.value.extra),
    payout,
    /** The rows chosen for an action on all of them; whatever is no longer shown is no longer chosen. */
    selected: computed(() => selected.value.filter(row => state.value.data.includes(row))),
    select: (rows: AnyRecord[]) => void (selected.value = rows),
    load,
    refresh,
    /** Asks again for the page that did not come. */
    retry: () => load(last),
    /** Takes what the filter panel holds, without applying it. */
    hold,
    /** Takes the filter panel's values and begins again at page 1. */
    filter(values: AnyRecord) {
      hold(values)
      applied.value = { ...values }
      return load()
    },
    async remove(id: Id) {
      const deleted = await actions.destroy(id).then(
        () => true,
        () => false,
      )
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
