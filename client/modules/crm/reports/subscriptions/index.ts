/**
 * Holds the subscription reports, which `salesReports` spreads into its own group.
 */
export const subscriptionPages = {
  'sales-subscription-stats': () => import('./CrmSalesSubscriptionStatsReport.vue'),
  'sales-subscription-members-stats': () => import('./CrmSalesSubscriptionMembersStatsReport.vue'),
}
