import type { PermissionKey } from '@contract/apps'
import type { Report } from '@server/core/report'
import { computed, reactive, ref, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import type { Sort } from '@/components/list/columns'
import { useFilteredLoad } from '@/components/list/use-filtered-load'
import type { AnyRecord, Pagination } from '@/core/crud'
import { valueAt } from '@/core/helpers/copy'
import { apiClient, downloadExport } from '@/core/http'
import { useChosen } from '@/core/router/chosen'
import { useAuthStore } from '@/core/stores/auth'

export type AnyReport = Report<string, any, any>

export type AnswerOf<R extends AnyReport> = NonNullable<R['holds']>['answer']
export type RowOf<R extends AnyReport> = NonNullable<R['holds']>['row']

/** A path in the answer, with one or two levels. */
type Place<Answer> = {
  [K in keyof Answer & string]: K | `${K}.${keyof NonNullable<Answer[K]> & string}`
}[keyof Answer & string]

export interface ReportOptions<Answer> {
  /** The user needs one of these rights. Without it, nothing is loaded. */
  can: PermissionKey | PermissionKey[]
  /** The path to the rows, or to their page, in the answer. By default the answer itself contains them. */
  rows?: Place<Answer>
  /**
   * Sent with every request and export. When they change, for example through a switch, the report begins with page 1.
   */
  params?: MaybeRefOrGetter<AnyRecord>
  /** Converts the values of the filters for the request. */
  convert?: (filters: AnyRecord) => AnyRecord
  /** The initial order of the table. */
  sort?: Sort
  /** The column for which only the direction of sorting is sent, without its key. */
  unnamed?: string
  /** The name under which the direction of sorting is sent. The default is `sort_desc`. */
  direction?: 'sort_method'
  /** Further pages are added to the visible ones. This function combines two answers into one. */
  append?: (shown: Answer, next: Answer) => Answer
}

/** The requests and the state of a report page. The server's `report(...)` or `figures(...)` provides the types. */
export const useReport = <R extends AnyReport = AnyReport>(path: R['path'], options: ReportOptions<AnswerOf<R>>) => {
  const auth = useAuthStore()
  const allowed = computed(() => auth.$can(...[options.can].flat()))
  const answer = shallowRef<AnswerOf<R>>()
  /**
   * The filters and parameters of the present answer. While a request is running or after it has failed, they differ
   * from those in the panel.
   */
  const answered = shallowRef<AnyRecord>({})
  let answeredFilters: AnyRecord | undefined
  const sort = useChosen(`${path} sort`, options.sort)
  const exporting = ref(false)

  /** Values for filters that the page does not offer. */
  let standing: AnyRecord = {}

  const queryOf = (filters: AnyRecord) => ({
    ...standing,
    // A choice such as "all" has an empty text as its value. It is not sent.
    ...Object.fromEntries(
      Object.entries({ ...filters, ...options.convert?.(filters) }).filter(([, value]) => value !== ''),
    ),
    ...toValue(options.params),
  })
  const order = () =>
    sort.value && {
      sort_by: sort.value.key === options.unnamed ? undefined : sort.value.key,
      [options.direction ?? 'sort_desc']: sort.value.descending ? 'desc' : 'asc',
    }
  const ask = async (filters: AnyRecord, more: AnyRecord) =>
    (await apiClient.get<AnswerOf<R>>(path, { params: { page: 1, ...queryOf(filters), ...order(), ...more } })).data

  const ownParams = computed(() => JSON.stringify(toValue(options.params)))
  let askedWith: string | undefined

  const { applied, ...loader } = useFilteredLoad(
    async (page, filters) => {
      if (!allowed.value) return
      const params = { ...toValue(options.params) }
      askedWith = ownParams.value
      const next = await ask(filters, { page })
      const goesOn = options.append && page > 1 && answeredFilters === filters
      // Only changed parts of the answer are drawn again.
      if (goesOn) answer.value = options.append!(answer.value, next)
      else if (JSON.stringify(next) !== JSON.stringify(answer.value)) answer.value = next
      answeredFilters = filters
      answered.value = { ...filters, ...params }
    },
    // If pages were added to each other, an update would read only the last one. So there are no updates.
    { name: path, renew: options.append && false },
  )
  // A calendar reports its range while it is drawn, just before the first request. That must not cause a second
  // request.
  watch(ownParams, now => now !== askedWith && applied.value && loader.load())

  const list = computed(() => (options.rows ? valueAt(answer.value, options.rows) : answer.value))
  const pagination = computed<Pagination | undefined>(() => {
    const { data: _, ...paginator } = list.value?.current_page ? list.value : (answer.value?.pagination ?? {})
    return paginator
  })

  const rows = computed<RowOf<R>[]>(() => [list.value, list.value?.data].find(Array.isArray) ?? [])

  return reactive({
    ...loader,
    allowed,
    answer,
    rows,
    answered,
    sort,
    exporting,
    pagination,
    appends: Boolean(options.append),
    assume: (params: AnyRecord) => void (standing = params),
    sortBy(next: Sort | undefined) {
      sort.value = next
      return loader.load()
    },
    /**
     * Saves a spreadsheet from the server, with the present values of the filter panel. Parts have the server's own
     * order.
     */
    async download(params: AnyRecord, fileName?: string) {
      if (!allowed.value || exporting.value) throw new Error('The report cannot be exported now')
      exporting.value = true
      const query = { ...params, ...queryOf(loader.payout), ...(!params.should_export && order()) }
      await downloadExport({ url: path, params: query, fileName }).finally(() => (exporting.value = false))
    },
    /**
     * Loads more for the present answer, such as the rows below one row: the same request with additional parameters.
     */
    askMore: (params: AnyRecord) => ask(answered.value, params),
  })
}

export type ReportState<Answer = any> = Omit<ReturnType<typeof useReport>, 'answer'> & { answer: Answer | undefined }
