import type { Payout } from '@/components/filter/definition'
import { industryFilter, placeFilters, referralFilter, refined, yearFilter } from '../filters'
import { useCrmFilters } from '../frame'

/** A year and filters for the market. If an empty year does not mean all time, set `placeholder` to say so. */
export const useMarketFilters = (payout: Payout, placeholder?: string) =>
  useCrmFilters(
    refined(yearFilter({ empty: true }), { placeholder }),
    industryFilter(),
    referralFilter({ withAll: true }),
    () => placeFilters(payout),
  )
