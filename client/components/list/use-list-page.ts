import { until } from '@vueuse/core'
import { computed, onMounted, reactive, ref, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { renewList, type AnyRecord, type Id, type ListState } from '@/core/crud'
import { crudOf, type CollectionCrud, type CollectionOf, type RowIn } from '@/core/store'
import { useFilteredLoad } from './use-filtered-load'

export interface ListPageOptions<Row = any> {
  /**
   * Sent with every request besides filters and page. When they change, for example because of another tab, the list
   * begins with page 1.
   */
  params?: MaybeRefOrGetter<AnyRecord>
  /** Used instead of the collection's own actions. */
  actions?: Partial<CollectionCrud>
  /** Selected rows stay selected when another page is shown. */
  keepsChosen?: boolean
  /** False: the user works in the rows themselves, so they change only when they are loaded again. */
  follows?: boolean
  /** For a collection that is in memory as a whole: decides here which rows the filters show, not on the server. */
  isWanted?: (row: Row, filters: AnyRecord) => boolean
}

/**
 * Shows a store's collection on a page. The list is cleared and loaded when the page opens, loaded from page 1 when the
 * filters change, and updated in the background after each change anywhere. If something is requested while another
 * request is running, it is loaded afterwards.
 */
export const useListPage = <Store extends object, Key extends CollectionOf<Store>>(
  store: Store,
  collection: Key,
  options?: ListPageOptions<RowIn<Store, Key>>,
) => listPage(store, collection, options) as ListPageState<RowIn<Store, Key>>

const listPage = (store: object, collection: string, options: ListPageOptions = {}) => {
  const { params, actions: own, keepsChosen, follows = true, isWanted } = options
  const usual = crudOf(store, collection)
  const whole = isWanted && { reset: async () => {}, fetch: () => usual.fetch() }
  const actions = { ...usual, ...whole, ...own }
  const state = computed(() => (store as AnyRecord)[collection] as ListState)
  /** Counts how often the rows were updated in the background. */
  const renewals = ref(0)
  const renew = async () => {
    await renewList(state.value)
    renewals.value++
  }
  const loader = useFilteredLoad(
    async (page, filters) => {
      // The running request belongs to a picker or to the page before. Its result is not for this page, even if it
      // fails.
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
  const selected = shallowRef<AnyRecord[]>([])
  watch(
    () => JSON.stringify(toValue(params)),
    () => {
      selected.value = []
      return load()
    },
  )

  const refresh = () => load(state.value.pagination.current_page ?? 1)

  return reactive({
    actions,
    rows: computed(() => (isWanted ? state.value.data.filter(row => isWanted(row, payout)) : state.value.data)),
    loading: computed(() => !opened.value || loading.value || state.value.loading),
    failed,
    refused,
    renewals,
    pagination: computed(() => state.value.pagination),
    extra: computed(() => state.value.extra),
    payout,
    /**
     * The rows that are selected for an action on all of them. Rows that are no longer visible are no longer selected.
     */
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
      // If the last row of a page was deleted, the page is empty although there are other pages.
      if (deleted && !state.value.data.length && (state.value.pagination.last_page ?? 1) > 1) await refresh()
      return deleted
    },
  })
}

export interface ListPageState<Row = any> extends Omit<ReturnType<typeof listPage>, 'rows' | 'selected'> {
  rows: Row[]
  selected: Row[]
}
