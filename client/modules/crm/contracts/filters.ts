/*
 * Combines the filters for contract lists: team members, type, id, date, customer and the
 * company's own fields. It only reads `contract_fields` from the store and does not load them;
 * their filters appear once the fields arrive, because the list is computed.
 */
import { computed } from 'vue'
import { ownFieldFilters } from '@/components/custom-fields/filters'
import { choiceFilter, dateRangeFilter, refined, textFilter } from '@/components/filter/catalogue'
import { useTeamMemberFilter } from '@/components/filter/team-member-filter'
import { contractTypeOptions } from '@/core/helpers/contracts'
import { customerFilter } from '@/modules/customers/filters'
import { useCrmContractsStore } from './store'

/** The filters for a list with one type of contracts, or with all types. */
export const useContractFilters = (type?: string) => {
  const store = useCrmContractsStore()
  const { teamFilters } = useTeamMemberFilter()
  // With a fixed type, the type filter is left out and only that type's own fields remain. Without
  // one, all fields are offered.
  return computed(() => [
    ...teamFilters.value,
    ...(type ? [] : [choiceFilter('type', 'shared.type', contractTypeOptions())]),
    textFilter('id', 'shared.id'),
    dateRangeFilter(),
    refined(customerFilter(), { label: 'shared.customer_name' }),
    ...ownFieldFilters(store.contract_fields.data.filter(field => !type || field.contract_type === type)),
  ])
}
