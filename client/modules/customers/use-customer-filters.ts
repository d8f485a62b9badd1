import { computed } from 'vue'
import {
  areaFilter,
  branchFilter,
  countryFilter,
  dateRangeFilter,
  refined,
  textFilter,
} from '@/components/filter/catalogue'
import type { Payout, SmartFilterDefinition } from '@/components/filter/definition'
import { useTeamMemberFilter } from '@/components/filter/team-member-filter'
import * as by from './filters'
import { enabledRoots } from './labels'
import { panelAdditions } from './panel'

/** All filters for lists of customers. A list with its own search leaves out the one here. */
export const useCustomerFilters = (payout: Payout = {}, { search = true } = {}) => {
  const { teamFilters } = useTeamMemberFilter()

  return computed<SmartFilterDefinition[]>(() => [
    ...teamFilters.value,
    // All branches share the customers, so an empty filter means all branches.
    refined(branchFilter(), { placeholder: 'shared.all_branches' }),
    ...(search ? [textFilter('search', 'shared.search')] : []),
    by.statusFilter(),
    by.subStatusFilter(),
    by.companyStateFilter(),
    by.kindFilter(),
    by.customerCategoryFilter(),
    by.tagsFilter(),
    countryFilter(),
    areaFilter(payout),
    by.industryFilter(),
    by.referralFilter(),
    by.costingTypeFilter(),
    by.progressFilter(),
    ...(enabledRoots().length > 1 ? [by.rootFilter()] : []),
    dateRangeFilter('date_range', 'shared.created_at'),
    ...panelAdditions.filters.flatMap(filters => filters()),
  ])
}
