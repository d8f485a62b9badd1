import { computed } from 'vue'
import { areaFilter, middleOfMonth } from '@/components/filter/catalogue'
import type { SmartFilterDefinition } from '@/components/filter/definition'
import { useTeamMemberFilter } from '@/components/filter/team-member-filter'
import { customerFilter, namedRecordFilter } from '@/modules/customers/filters'

/** The month in the form for requests. The default is the present one. */
export const monthAnchor = (chosen?: { month: number; year: number } | null) =>
  middleOfMonth(chosen) ?? new Date().toISOString()

/** Filters for the members and customers of the plans, followed by the page's own filters. */
export const usePlanFilters = (...more: SmartFilterDefinition[]) => {
  const { teamFilters } = useTeamMemberFilter()
  const classFilter = namedRecordFilter('class', 'crm.customer_class')
  Object.assign(classFilter.options!.select!, { multiple: true, tag: true })
  const own = [customerFilter(), areaFilter(), classFilter, ...more]
  return computed(() => [...teamFilters.value, ...own])
}
