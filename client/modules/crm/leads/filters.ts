/*
 * Builds the filters for leads as one computed list, with the team filters in front. Most come
 * from shared factories, and `refined` adapts a single one where leads differ, such as the lead
 * id, which is a text filter turned into a number.
 */
import { computed } from 'vue'
import {
  allOrOneOf,
  areaFilter,
  countryFilter,
  dateRangeFilter,
  refined,
  textFilter,
} from '@/components/filter/catalogue'
import type { SmartFilterDefinition } from '@/components/filter/definition'
import { useTeamMemberFilter } from '@/components/filter/team-member-filter'
import { costingTypeFilter, namedRecordFilter, referralFilter, tagsFilter } from '@/modules/customers/filters'

/**
 * Call it in a component's setup, as is usual for composables.
 */
export const useLeadFilters = () => {
  // Taken once, outside the computed, because a composable must not run again at each evaluation.
  // Only its value is read inside.
  const { teamFilters } = useTeamMemberFilter()
  // The list is built anew when `teamFilters` changes. For the three codes near the end, the name
  // also forms the translation key: `client_code` gives `shared.client_code`, while the
  // placeholder comes from the table.
  return computed<SmartFilterDefinition[]>(() => [
    ...teamFilters.value,
    refined(textFilter('lead_id', 'crm.lead_id'), { type: 'number' }),
    textFilter('client', 'shared.company_name'),
    dateRangeFilter(),
    areaFilter(),
    allOrOneOf('status', 'shared.status', { linked: 'crm.linked_leads', unlinked: 'crm.unlinked_leads' }),
    allOrOneOf('reassign_status', 'crm.reassign_status', {
      reassigned: 'crm.reassigned',
      not_reassigned: 'crm.not_reassigned',
    }),
    countryFilter({ none: true }),
    { name: 'phone_number', type: 'phone_number', options: { label: 'shared.phone_number' } },
    tagsFilter(),
    refined(referralFilter(), { label: 'crm.referral' }),
    dateRangeFilter('reassign_date_range', 'crm.reassign_date_range'),
    ...Object.entries({
      client_code: 'shared.search_clients_by_client_code',
      record_number: 'shared.search_clients_by_record_number',
      tax_card_number: 'shared.search_clients_by_tax_card_number',
    }).map(([name, placeholder]) => refined(textFilter(name, `shared.${name}`), { placeholder })),
    refined(namedRecordFilter('marketing_provider', 'crm.marketing_providers', 'marketing_providers'), {
      select: { multiple: true, tag: true },
    }),
    {
      name: 'birthday',
      type: 'date',
      options: { label: 'shared.birthday', date: { format: 'dd/MM/yyyy', noPresets: true } },
    },
    costingTypeFilter(),
  ])
}
