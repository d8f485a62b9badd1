/*
 * Puts together one list of filters, headed by the one for record access, with separate ranges for
 * the report's dates and the customer's creation.
 */
import {
  callOrderFilter,
  countryFilter,
  creationRangeFilter,
  dateRangeFilter,
  referralFilter,
  resultFilter,
  tagIdsFilter,
} from '../filters'
import { useCrmFilters } from '../frame'

export const useClientSalesFilters = () =>
  useCrmFilters(
    resultFilter(),
    referralFilter(),
    dateRangeFilter(),
    callOrderFilter(),
    tagIdsFilter(),
    creationRangeFilter(),
    countryFilter({ none: true }),
  )
