import type { Payout } from '@/components/filter/definition'
import { industryFilter, placeFilters, referralFilter, yearFilter } from '../filters'
import { useCrmFilters } from '../frame'

/** A year, and which part of the market. */
export const useMarketFilters = (payout: Payout) =>
  useCrmFilters(yearFilter({ empty: true }), industryFilter(), referralFilter({ withAll: true }), () =>
    placeFilters(payout),
  )
