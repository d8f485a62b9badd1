/*
 * Gives the accounting statements their shared parameters and filters, so that they all ask for
 * branch, period and cost center in the same way.
 */
import { beginningWith, branchFilter, recordFilter, thisYearFilter } from '@/components/filter/catalogue'
import { t } from '@/core/i18n'
import { useGaStore } from '../store'

/** The common parameters of the six statements. They need the right to the finance reports. */
export const asStatement = { can: 'gf_view_reports', params: { account_id: -1 } } as const

export const costCenterFilter = () => {
  const all = { id: 'all', name: t('ga.all_centers') }
  // The store is looked up only when the options are fetched, not when the filter is built.
  const fetch = beginningWith(all, (params, options) => useGaStore().fetchCostCenters(params, options))
  // Cost centers come as a tree nested under descendants.
  const tree = { tree: true, remote: false, childrenKey: 'descendants', labelKey: 'name', valueKey: 'id' }
  return recordFilter('cost_center_id', 'ga.cost_center', fetch, { ...tree, cacheKey: 'ga-cost_centers' })
}

export const statementFilters = (period?: { whole: boolean }) => [
  branchFilter(),
  thisYearFilter(period),
  costCenterFilter(),
]
