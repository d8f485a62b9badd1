import { needed } from '@/components/filter/catalogue'
import { areaFilter, customerFilter, dateRangeFilter, monthFilter, refined, tagsFilter, textFilter } from '../filters'
import { useCrmFilters } from '../frame'

export const useVisitFilters = () =>
  useCrmFilters(dateRangeFilter(), tagsFilter(), areaFilter(), textFilter('call_id', 'crm.call_id'), customerFilter())

/** If it is empty, it shows that the present month is used. */
export const anyMonthFilter = () => refined(monthFilter({ empty: true }), { placeholder: 'shared.this_month' })

/** Plans are made for a month, so a month is always chosen, and the filter is always visible. */
export const plannedMonthFilter = () => needed(refined(monthFilter(), { clearable: false }))
