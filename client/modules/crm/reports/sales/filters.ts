import type { Payout } from '@/components/filter/definition'
import { industryFilter, placeFilters, referralFilter, refined, yearFilter } from '../filters'
import { useCrmFilters } from '../frame'

/** A year, and which part of the market. Where no year means another time than all, `placeholder` says so. */
export const useMarketFilters = (payout: Payout, placeholder?: string) =>
  useCrmFilters(
    refined(yearFilter({ empty: true }), { placeholder }),
    industryFilter(),
    referralFilter({ withAll: true }),
    () => placeFilters(payout),
  )
