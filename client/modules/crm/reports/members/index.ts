/*
 * Registers the member reports as a map from a page's key to a function that imports its
 * component. A component is loaded when its function is called, not together with this list. The
 * import paths are literal text, which lets the bundler find the components and split them off.
 */
import { reportGroup } from '../group'

/**
 * A key cannot be derived from its file's name: `members-net-profit` loads
 * `CrmMemberNetProfitReport.vue`. Take care with `members-monthly-sales` and
 * `member-monthly-sales`, which differ by one letter and load different reports.
 */
export const memberReports = reportGroup('members', 'team.members', 'users', {
  'member-statistics': () => import('./CrmMemberStatisticsReport.vue'),
  'member-detailed-statistics': () => import('./CrmMemberDetailedStatisticsReport.vue'),
  'member-daily-overview': () => import('./CrmMemberDailyOverviewReport.vue'),
  'members-monthly-sales': () => import('./CrmMembersMonthlySalesReport.vue'),
  'member-monthly-sales': () => import('./CrmMemberMonthlySalesReport.vue'),
  'members-net-profit': () => import('./CrmMemberNetProfitReport.vue'),
  'member-client-sales': () => import('./CrmMemberClientSalesReport.vue'),
  'member-item-sales': () => import('./CrmMemberItemSalesReport.vue'),
  'member-country-sales': () => import('./CrmMemberCountrySalesReport.vue'),
  'member-call-forecasted-sales': () => import('./CrmMemberCallForecastedSalesReport.vue'),
  'member-client-status-stats': () => import('./CrmMemberClientStatusStatsReport.vue'),
  'member-call-result': () => import('./CrmMemberCallResultReport.vue'),
  'member-monthly-calls': () => import('./CrmMemberMonthlyCallsReport.vue'),
  'member-call-durations': () => import('./CrmMemberCallDurationReport.vue'),
  'member-call-item-stats': () => import('./CrmMemberCallItemStatsReport.vue'),
  'member-scheduled-actions': () => import('./CrmMemberScheduledActionsReport.vue'),
  'member-delayed-actions': () => import('./CrmMemberDelayedActionsReport.vue'),
  'member-visit-overview': () => import('./CrmMemberVisitOverviewReport.vue'),
  'member-avg-visit-time': () => import('./CrmMemberAvgVisitTimeReport.vue'),
})
