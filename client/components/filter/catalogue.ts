import { plainLetters } from '@contract/letters'
import dayjs from 'dayjs'
import type { FetchRecords } from '@/components/select/RecordPicker.vue'
import type { AnyRecord } from '@/core/crud'
import { t } from '@/core/i18n'
import { useBranchStore } from '@/core/stores/branch'
import { useCentralStore } from '@/core/stores/central'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'
import { useStaffStore } from '@/core/stores/staff'
import type { FilterDateOptions, FilterOptions, FilterSelectOptions, Payout, SmartFilterDefinition } from './definition'

/** A typed text. */
export const textFilter = (name: string, label: string): SmartFilterDefinition => ({
  name,
  type: 'input',
  options: { label },
})

export const numberFilter = (name: string, label: string): SmartFilterDefinition => ({
  name,
  type: 'input',
  options: { label, type: 'number' },
})

export const nameFilter = () => textFilter('search', 'shared.name')

const dateFilter = (name: string, label: string, date: FilterDateOptions, usual?: unknown): SmartFilterDefinition => ({
  name,
  type: 'date',
  default: usual,
  options: { label, date },
})

/** From the beginning of the first day to the end of the last. */
export const dateRangeFilter = (name = 'date_range', label = 'shared.date_range') =>
  dateFilter(name, label, { range: true })

/** Days up to the end of the current year. With `whole`, the initial value is the whole year. */
export const thisYearFilter = ({ whole = false } = {}) => {
  const year = [dayjs().startOf('year').toISOString(), dayjs().endOf('year').toISOString()]
  return dateFilter('date_range', 'shared.date_range', { range: true, year_range: true }, whole ? year : undefined)
}

interface PeriodFilter {
  name?: string
  label?: string
  /** Nothing is chosen at first. The default is the present month. */
  empty?: boolean
}

export const dayFilter = ({ name = 'date', label = 'shared.date', empty }: PeriodFilter = {}) =>
  dateFilter(name, label, { noPresets: true }, empty ? undefined : dayjs().toISOString())

/** Its value is an object with `month`, beginning with 0, and `year`. */
export const monthFilter = ({ name = 'month', label = 'shared.month', empty }: PeriodFilter = {}) =>
  dateFilter(name, label, { monthPicker: true }, empty ? undefined : { month: dayjs().month(), year: dayjs().year() })

/** The middle of this month. It is in the same month in every time zone. */
export const middleOfMonth = (chosen?: { month: number; year: number } | null) =>
  chosen ? new Date(chosen.year, chosen.month, 15).toISOString() : undefined

export const monthRangeFilter = (name = 'date_range', label = 'shared.date_range') =>
  dateFilter(name, label, { picker: 'month', range: true, presets: ['yearly', 'monthly', 'quarterly'] })

export const yearFilter = ({ name = 'year', label = 'shared.year', empty }: PeriodFilter = {}) =>
  dateFilter(name, label, { picker: 'year' }, empty ? undefined : dayjs().year())

/** A choice of fixed values. Each has a message key. */
export const choiceFilter = (
  name: string,
  label: string,
  selectable: { label: string; value: unknown }[],
  select?: FilterSelectOptions,
): SmartFilterDefinition => ({ name, type: 'select', options: { label, selectable, select } })

/** Makes a filter required: the page loads nothing until it has a value. */
export const needed = (filter: SmartFilterDefinition): SmartFilterDefinition => ({ ...filter, required: true })

/** The same filter with other options. */
export const refined = (filter: SmartFilterDefinition, more: FilterOptions): SmartFilterDefinition => ({
  ...filter,
  options: { ...filter.options, ...more, select: { ...filter.options?.select, ...more.select } },
})

/** If it is not shown, its value is not sent either. */
export const shownIf = (shown: boolean, filter: SmartFilterDefinition) =>
  refined(filter, { hidden: !shown, disabled: !shown })

export const all = { label: 'shared.all', value: '' }

/** A choice between "All" and these values. Each has a message key. */
export const allOrOneOf = (name: string, label: string, labels: Record<string, string>) =>
  choiceFilter(name, label, [all, ...Object.entries(labels).map(([value, label]) => ({ value, label }))])

export const paymentTypeFilter = (name = 'payment_type', label = 'shared.payment_type') =>
  allOrOneOf(name, label, { cash: 'shared.cash', installment: 'shared.installment' })

interface RecordFilterOptions extends Omit<FilterSelectOptions, 'search'> {
  /** The path in the cache where the first options are kept. */
  cacheKey?: string
}

/** Searches a record by name. `fetch` is a fetch action of a store. */
export const recordFilter = (
  name: string,
  label: string,
  fetch: FetchRecords,
  { cacheKey, ...select }: RecordFilterOptions = {},
): SmartFilterDefinition => ({
  name,
  type: 'select',
  options: {
    label,
    cacheKey,
    select: {
      search: async search => (await fetch({ search }, { dontStore: true }))?.data,
      // Filters by a name or code show what they send.
      ...(!select.valueKey && {
        named: async record_ids => (await fetch({ record_ids }, { dontStore: true }))?.data,
      }),
      remote: true,
      filterable: true,
      ...select,
    },
  },
})

/** The same search, with another option before its records. Once something is typed, it stands behind them. */
export const beginningWith =
  (first: { name: string } | undefined, fetch: FetchRecords): FetchRecords =>
  async (params, options) => {
    const answer = await fetch(params, options)
    if (!answer || !first) return answer
    const typed = plainLetters(params.search?.trim() ?? '')
    if (!typed) return { data: [first, ...answer.data] }
    if (answer.data.length) return { data: [...answer.data, { ...first, givesWay: true }] }
    return { data: plainLetters(first.name).includes(typed) ? [first] : [] }
  }

/** Members for filters. Members who have left are included and marked, because their records still exist. */
export const fetchEveryMember: FetchRecords = async (params, options) => {
  const answer = await useStaffStore().fetchMembers({ ...params, with_former: true }, options)
  const marked = (member: AnyRecord) =>
    member.deleted_at ? { ...member, name: t('team.former_member', { name: member.name }) } : member
  return answer && { data: answer.data.map(marked) }
}

export const memberFilter = (label = 'team.member') =>
  recordFilter('member_id', label, fetchEveryMember, { cacheKey: 'all-members' })

/**
 * With `none`, it also offers records without a country. If its name is `country_id`, it sends the id and not the code.
 */
export const countryFilter = ({ name = 'country_code', none = false } = {}) => {
  const first = none ? { id: 'none', country: 'none', name: t('shared.no_country') } : undefined
  const fetch = beginningWith(first, params => useCentralStore().fetchCountries(params))
  return recordFilter(name, 'shared.country', fetch, { valueKey: name === 'country_id' ? 'id' : 'country' })
}

/** The cities of the country that is chosen in the same panel. */
export const cityFilter = (payout: Payout, { none = false } = {}): SmartFilterDefinition => {
  const first = none ? { id: 'none', name: t('shared.no_city') } : undefined
  const country = payout.country_code ?? payout.country_id
  const fetch = beginningWith(first, params => useCentralStore().fetchStates(country, params))
  return refined(recordFilter('state_id', 'shared.city', fetch), { disabled: !country || country === 'none' })
}

/** The areas of the country and city that are chosen in the same panel, if there are any. */
export const areaFilter = (payout: Payout = {}, { name = 'area_id', multiple = false } = {}) => {
  const fetch: FetchRecords = (params, options) =>
    useSharedResourcesStore().fetchAreas(
      { ...params, country_code: payout.country_code, state_id: payout.state_id },
      options,
    )
  return recordFilter(name, 'shared.area', fetch, { labelKey: 'locale_name', multiple })
}

/** If it is empty, it shows that the working branch is used. */
export const branchFilter = (): SmartFilterDefinition => {
  const all = { id: 'all', name: t('shared.all_branches') }
  const fetch = beginningWith(all, (params, options) => useSharedResourcesStore().fetchBranches(params, options))
  const { options, ...filter } = recordFilter('branch_id', 'shared.branch', fetch, { cacheKey: 'common-branches' })
  const working = useBranchStore()
  return {
    ...filter,
    options: {
      ...options,
      get placeholder() {
        return working.localBranch?.name
      },
    },
  }
}

/**
 * The branch whose records are shown. With the branch store's `onBranchChange`, the filter is cleared when the user
 * changes his branch.
 */
export const useBranchFilters = (
  payout: Payout,
  onBranchChange?: ReturnType<typeof useBranchStore>['onBranchChange'],
): SmartFilterDefinition[] => {
  onBranchChange?.(() => delete payout.branch_id)
  return [branchFilter()]
}
