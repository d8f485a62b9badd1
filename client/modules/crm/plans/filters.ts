import { computed } from 'vue'
import { areaFilter, middleOfMonth } from '@/components/filter/catalogue'
import type { SmartFilterDefinition } from '@/components/filter/definition'
import { useTeamMemberFilter } from '@/components/filter/team-member-filter'
import { customerFilter, namedRecordFilter } from '@/modules/customers/filters'

/** The month as requests name it; the present one where none is chosen. */
export const monthAnchor = (chosen?: { month: number; year: number } | null) =>
  middleOfMonth(chosen) ?? new Date().toISOString()

/** Whose plans, and for which customers; then those of the page. */
export const usePlanFilters = (...more: SmartFilterDefinition[]) => {
  const { teamFilters } = useTeamMemberFilter()
  const classFilter = namedRecordFilter('class', 'crm.customer_class')
  Object.assign(classFilter.options!.select!, { multiple: true, tag: true })
  const own = [customerFilter(), areaFilter(), classFilter, ...more]
  return computed(() => [...teamFilters.value, ...own])
}
