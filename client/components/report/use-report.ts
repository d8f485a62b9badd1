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

/** Where in an answer something can stand, up to two levels down. */
type Place<Answer> = {
  [K in keyof Answer & string]: K | `${K}.${keyof NonNullable<Answer[K]> & string}`
}[keyof Answer & string]

export interface ReportOptions<Answer> {
  /** One of these rights is needed; without it nothing is asked for. */
  can: PermissionKey | PermissionKey[]
  /** Where the rows or their page stand in the answer; by default they are the answer. */
  rows?: Place<Answer>
  /** Sent with every request and export; a change, as of a switch, begins again at page 1. */
  params?: MaybeRefOrGetter<AnyRecord>
  /** Values of the filters in another form than the panel's. */
  convert?: (filters: AnyRecord) => AnyRecord
  /** How the table is sorted at first. */
  sort?: Sort
  /** The column that sorts by its direction alone: its key is not sent. */
  unnamed?: string
  /** The name under which the direction of sorting is sent, where that is not `sort_desc`. */
  direction?: 'sort_method'
  /** Further pages are added to what is shown, and this makes one answer of two. */
  append?: (shown: Answer, next: Answer) => Answer
}

/** What a report page asks for and holds; the server's `report(...)` or `figures(...)` gives the types. */
export const useReport = <R extends AnyReport = AnyReport>(path: R['path'], options: ReportOptions<AnswerOf<R>>) => {
  const auth = useAuthStore()
  const allowed = computed(() => auth.$can(...[options.can].flat()))
  const answer = shallowRef<AnswerOf<R>>()
  /** The filters and parameters that the answer belongs to, which while a request runs or after one has failed are not the panel's. */
  const answered = shallowRef<AnyRecord>({})
  let answeredFilters: AnyRecord | undefined
  const sort = useChosen(`${path} sort`, options.sort)
  const exporting = ref(false)

  /** What the page says for filters that it does not offer. */
  let standing: AnyRecord = {}

  const queryOf = (filters: AnyRecord) => ({
    ...standing,
    // A choice such as "all" is an empty text, and is not sent.
    ...Object.fromEntries(Object.entries(filters).filter(([, value]) => value !== '')),
    ...options.convert?.(filters),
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
      // What has not changed is not drawn anew.
      if (goesOn) answer.value = options.append!(answer.value, next)
      else if (JSON.stringify(next) !== JSON.stringify(answer.value)) answer.value = next
      answeredFilters = filters
      answered.value = { ...filters, ...params }
    },
    // Of pages that were added to each other the last alone would be read again.
    { name: path, renew: options.append && false },
  )
  // A calendar tells its range as it is drawn, and so just before the first request.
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
    /** Saves a spreadsheet that the server makes, by the filters as they stand in the panel. Parts keep the server's own order. */
    async download(params: AnyRecord, fileName?: string) {
      if (!allowed.value || exporting.value) throw new Error('The report cannot be exported now')
      exporting.value = true
      const query = { ...params, ...queryOf(loader.payout), ...(!params.should_export && order()) }
      await downloadExport({ url: path, params: query, fileName }).finally(() => (exporting.value = false))
    },
    /** More of what is shown, as the children of a row: the same request with further parameters. */
    askMore: (params: AnyRecord) => ask(answered.value, params),
  })
}

export type ReportState<Answer = any> = Omit<ReturnType<typeof useReport>, 'answer'> & { answer: Answer | undefined }
