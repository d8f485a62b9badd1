import { until } from '@vueuse/core'
import { computed, onMounted, reactive, ref, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { renewList, type AnyRecord, type Id, type ListState } from '@/core/crud'
import { crudOf, type CollectionCrud, type CollectionOf, type RowIn } from '@/core/store'
import { useFilteredLoad } from './use-filtered-load'

export interface ListPageOptions {
  /** Sent with every request, beside the filters and the page; a change, as of the tab, begins again at page 1. */
  params?: MaybeRefOrGetter<AnyRecord>
  /** In place of the collection's own. */
  actions?: Partial<CollectionCrud>
  /** Chosen rows stay chosen while other pages are shown. */
  keepsChosen?: boolean
  /** False: people work in the rows themselves, which stay until they are loaded again. */
  follows?: boolean
}

/**
 * A store's collection as a page shows it: emptied and fetched when the page opens, fetched anew from page 1 when
 * the filters change, and quietly after each change of anything. What is asked for while a request runs is fetched when
 * that has ended.
 */
export const useListPage = <Store extends object, Key extends CollectionOf<Store>>(
  store: Store,
  collection: Key,
  options?: ListPageOptions,
) => listPage(store, collection, options) as ListPageState<RowIn<Store, Key>>

const listPage = (store: object, collection: string, options: ListPageOptions = {}) => {
  const { params, actions: own, keepsChosen, follows = true } = options
  const actions = { ...crudOf(store, collection), ...own }
  const state = computed(() => (store as AnyRecord)[collection] as ListState)
  /** Counts how often the rows were read anew behind what is shown. */
  const renewals = ref(0)
  const renew = async () => {
    await renewList(state.value)
    renewals.value++
  }
  const loader = useFilteredLoad(
    async (page, filters) => {
      // What a picker or a page just left has asked for is not what this page shows, not even if its own request fails.
      if (state.value.loading) {
        await until(() => state.value.loading).toBe(false)
        if (loader.isLeft()) return
        await actions.reset()
      }
      await actions.fetch({ page, ...toValue(params), ...filters })
    },
    { name: `${(store as AnyRecord).$id} ${collection}`, renew: follows && renew },
  )
  const { payout, loading, failed, refused, load, begin, hold, retry, filter } = loader
  const opened = ref(false)

  onMounted(() => {
    opened.value = true
    actions.reset()
    begin()
  })
  watch(
    () => JSON.stringify(toValue(params)),
    () => load(),
  )

  const selected = shallowRef<AnyRecord[]>([])

  const refresh = () => load(state.value.pagination.current_page ?? 1)

  return reactive({
    actions,
    rows: computed(() => state.value.data),
    loading: computed(() => !opened.value || loading.value || state.value.loading),
    failed,
    refused,
    renewals,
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
    retry,
    hold,
    filter,
    async remove(id: Id) {
      const deleted = await actions.destroy(id).then(
        () => true,
        () => false,
      )
      if (deleted) selected.value = selected.value.filter(row => row.id !== id)
      // The last row of a page leaves an empty page behind, though there are others.
      if (deleted && !state.value.data.length && (state.value.pagination.last_page ?? 1) > 1) await refresh()
      return deleted
    },
  })
}

export interface ListPageState<Row = any> extends Omit<ReturnType<typeof listPage>, 'rows' | 'selected'> {
  rows: Row[]
  selected: Row[]
}
