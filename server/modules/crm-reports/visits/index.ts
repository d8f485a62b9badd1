/*
 * Gathers the reports on visits made and on planned visits into one list for export.
 */
import { visitMap, visitsCatalogueViews, visitTimeline } from './made'
import { areaVisitsCoverage, plannedVisitCoverage, plannedVisitsComparison, plannedVisitStatus } from './planned'

export default [
  visitMap,
  visitTimeline,
  visitsCatalogueViews,
  plannedVisitStatus,
  plannedVisitsComparison,
  plannedVisitCoverage,
  areaVisitsCoverage,
]
