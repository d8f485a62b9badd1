/*
 * Builds the filter for picking suppliers and the set of filters for a list of suppliers. The set
 * is a computed list, since the team filters in front can change while the component is shown.
 */
import { computed } from 'vue'
import { dateRangeFilter, recordFilter } from '@/components/filter/catalogue'
import type { FilterSelectOptions, FilterType, SmartFilterDefinition } from '@/components/filter/definition'
import { useTeamMemberFilter } from '@/components/filter/team-member-filter'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'

/** Shows the records of one supplier, or with `multiple` of several. */
export const supplierFilter = (name = 'supplier_id', select?: FilterSelectOptions) =>
  recordFilter(name, 'shared.supplier', useSharedResourcesStore().fetchSuppliers, select)

/** The filters of a list of suppliers. */
export const useSupplierFilters = () => {
  const { teamFilters } = useTeamMemberFilter()
  // For filters that need no more than a name, a type and two texts. Date ranges and records to
  // pick from come from the catalogue.
  const typed = (name: string, type: FilterType, label: string, placeholder: string): SmartFilterDefinition => ({
    name,
    type,
    options: { label, placeholder },
  })
  // Made once for each call; a change of the team filters reuses these same objects.
  const own = [
    typed('search', 'input', 'shared.name', 'crm.search_suppliers_by_name'),
    typed('contact_email', 'input', 'shared.email', 'crm.search_suppliers_by_contact_email'),
    dateRangeFilter(),
    typed('phone_number', 'phone_number', 'shared.phone_number', 'crm.search_suppliers_by_phone_number'),
    recordFilter('area_id', 'shared.area', useSharedResourcesStore().fetchAreas, { labelKey: 'locale_name' }),
  ]
  return computed(() => [...teamFilters.value, ...own])
}
