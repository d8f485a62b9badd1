/*
 * Collects the call reports in one list. The tests beside it go through this list to check the
 * rights, so they miss a report that is not entered.
 */
import { areaCallStatistics, callCustomerStatuses, callFavoriteItems, callSources, callTagSales } from './dimensions'
import { callCanceled, callNoInterest, callProgress, callResultsByProvider, callResultsReport } from './results'
import { callDurationTimeline, datedActionsTimeline } from './timelines'

export default [
  callResultsReport,
  callCanceled,
  callNoInterest,
  callResultsByProvider,
  callProgress,
  callSources,
  areaCallStatistics,
  callCustomerStatuses,
  callFavoriteItems,
  callTagSales,
  callDurationTimeline,
  datedActionsTimeline,
]
