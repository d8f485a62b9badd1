/*
 * Registers the visit reports with functions that import their components when called. The map and
 * the timeline are pairs, because they bring a title of their own, while the others give the
 * function alone.
 */
import { reportGroup } from '../group'

export const visitReports = reportGroup('visit', 'crm.visits', 'map-marked-alt', {
  'visit-map': [() => import('./VisitMapReport.vue'), { title: 'crm.visits_map' }],
  'visit-timeline': [() => import('./VisitTimelineReport.vue'), { title: 'crm.visits_timeline' }],
  'planned-visit-status': () => import('./CrmPlannedVisitStatusReport.vue'),
  'member-planned-visits-comparison': () => import('./MemberPlannedVisitCompareReport.vue'),
  'planned-visits-coverage': () => import('./PlannedVisitCoverageReport.vue'),
  'area-planned-visits-coverage': () => import('./AreaPlannedVisitCoverageReport.vue'),
  'visits-catalogue-views': () => import('./CrmVisitsCatalogueViewsReport.vue'),
})
