import type { FetchRecords } from '@/components/select/RecordPicker.vue'
import { t } from '@/core/i18n'
import type { useBranchStore } from '@/core/stores/branch'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'
import type { FilterSelectOptions, Payout, SmartFilterDefinition } from './definition'

/** A typed text. */
export const textFilter = (name: string, label: string): SmartFilterDefinition => ({
  name,
  type: 'input',
  options: { label },
})

export const nameFilter = () => textFilter('search', 'shared.name')

/** From the start of one day to the end of another. */
export const dateRangeFilter = (name = 'date_range', label = 'shared.date_range'): SmartFilterDefinition => ({
  name,
  type: 'date',
  options: { label, date: { range: true } },
})

interface RecordFilterOptions extends Omit<FilterSelectOptions, 'search'> {
  /** The first list is kept under this path of the option cache. */
  cacheKey?: string
}

/** A record that is searched for by its name; `fetch` is a fetch action of a store. */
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
      remote: true,
      filterable: true,
      ...select,
    },
  },
})

/** The branch whose records are shown. Given the branch store's `onBranchChange`, a switch of the branch clears it. */
export const useBranchFilters = (
  payout: Payout,
  onBranchChange?: ReturnType<typeof useBranchStore>['onBranchChange'],
): SmartFilterDefinition[] => {
  onBranchChange?.(() => delete payout.branch_id)

  const fetch: FetchRecords = async (params, options) => {
    const answer = await useSharedResourcesStore().fetchBranches(params, options)
    return answer && { data: [{ id: 'all', name: t('shared.all_branches') }, ...answer.data] }
  }
  return [recordFilter('branch_id', 'shared.branch', fetch, { cacheKey: 'common-branches' })]
}
