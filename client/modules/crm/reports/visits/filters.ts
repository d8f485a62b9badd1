import { areaFilter, customerFilter, dateRangeFilter, tagsFilter, textFilter } from '../filters'
import { useCrmFilters } from '../frame'

export const useVisitFilters = () =>
  useCrmFilters(dateRangeFilter(), tagsFilter(), areaFilter(), textFilter('call_id', 'crm.call_id'), customerFilter())
