/*
 * Registers the pages on calls as one group, which supplies both routes and a part of the reports
 * menu. Each entry is a function that imports the page, alone or in a pair with options such as a
 * title.
 */
import { reportGroup } from '../group'

/**
 * The imports stay inside functions, so a page's code is loaded when it is needed and not together
 * with this list.
 */
export const callReports = reportGroup('call', 'crm.calls', 'phone', {
  'call-results': [() => import('./CallResultsReport.vue'), { title: 'crm.call_results_report' }],
  'call-canceled': [() => import('./CallCanceledReport.vue'), { title: 'crm.call_canceled_report' }],
  'call-no-interest': [() => import('./CallNoInterestReport.vue'), { title: 'crm.call_not_interested_report' }],
  'call-result-marketing-agency': () => import('./CrmCallResultMarketingAgencyReport.vue'),
  'call-progress-statistics': () => import('./CrmCallProgressStatisticsReport.vue'),
  'call-sources': [() => import('./CallSourcesReport.vue'), { title: 'crm.call_sources_report' }],
  'area-call-statistics': () => import('./CrmAreaCallStatisticsReport.vue'),
  'call-customer-statuses': () => import('./CrmCallCustomerStatusesReport.vue'),
  'duration-daily-timeline': () => import('./CrmCallDurationDailyTimelineReport.vue'),
  'call-favorite-items': () => import('./CrmCallFavoriteItemsReport.vue'),
  'call-tag-sales': () => import('./CrmCallTagSalesReport.vue'),
  'dated-actions-timeline': () => import('./CrmDatedActionsTimeline.vue'),
})
