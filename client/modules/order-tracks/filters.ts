/*
 * Builds the filter definitions for lists of order tracks. Callers pass the current values of the
 * panel, since the city and area filters depend on what is already chosen. Options for date types
 * and cancelation reasons are derived from the contract, so a new entry there appears here without
 * a change, but needs its text under `shared`.
 */
import { orderTrackCancelationReasons, shownSteps } from '@contract/order-tracks'
import {
  areaFilter,
  choiceFilter,
  cityFilter,
  countryFilter,
  dateRangeFilter,
  recordFilter,
  textFilter,
} from '@/components/filter/catalogue'
import type { Payout, SmartFilterDefinition } from '@/components/filter/definition'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'

/**
 * The same group name limits the source filter below to its own records.
 */
export const sourceGroup = 'order_track-source'

/**
 * Each reason doubles as its message key: a reason `x` gets the label `shared.x`.
 */
export const reasons = orderTrackCancelationReasons.map(value => ({ value, label: `shared.${value}` }))

/** Filters for the country, for the cities in the chosen country, and for the areas in the chosen city. */
export const placeFilters = (payout: Payout) => [countryFilter(), cityFilter(payout), areaFilter(payout)]

/** The filters of a list of tracks that follow those for the members. */
export const trackFilters = (payout: Payout): SmartFilterDefinition[] => {
  // Taken on each call, not while the module loads; the search functions below keep using it.
  const store = useSharedResourcesStore()
  // The array order is the order of the definitions, with the date range first.
  return [
    dateRangeFilter(),
    textFilter('track_id', 'shared.track_id'),
    {
      ...choiceFilter(
        'date_type',
        'shared.date_type',
        [
          { value: 'created_at', label: 'shared.creation_date' },
          ...shownSteps.map(value => ({ value, label: `shared.${value}_date` })),
        ],
        { clearable: false },
      ),
      default: 'created_at',
    },
    recordFilter(
      'customer_id',
      'shared.customer_name',
      params => store.searchCustomers({ ...params, searchBy: 'company_name' }),
      { labelKey: 'company_name' },
    ),
    {
      name: 'only_canceled',
      type: 'checkbox',
      options: { label: 'shared.only_canceled_orders', checkbox: { switch: true } },
    },
    choiceFilter('cancelation_reason', 'shared.cancelation_reason', reasons),
    textFilter('sales_order_id', 'shared.sales_order_id'),
    ...placeFilters(payout),
    recordFilter(
      'source',
      'shared.source',
      (params, options) => store.fetchNamedRecords({ ...params, group: sourceGroup }, options),
      { valueKey: 'name', multiple: true, tag: true },
    ),
  ]
}
