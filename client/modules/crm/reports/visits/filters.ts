import { needed } from '@/components/filter/catalogue'
import { areaFilter, customerFilter, dateRangeFilter, monthFilter, refined, tagsFilter, textFilter } from '../filters'
import { useCrmFilters } from '../frame'

export const useVisitFilters = () =>
  useCrmFilters(dateRangeFilter(), tagsFilter(), areaFilter(), textFilter('call_id', 'crm.call_id'), customerFilter())

/** Left empty it stands for this month, and says so. */
export const anyMonthFilter = () => refined(monthFilter({ empty: true }), { placeholder: 'shared.this_month' })

/** Plans are made month by month, so one is always chosen and in sight. */
export const plannedMonthFilter = () => needed(refined(monthFilter(), { clearable: false }))
