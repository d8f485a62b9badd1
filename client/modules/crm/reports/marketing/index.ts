/*
 * Registers the pages on marketing as one group, from which the CRM section takes the routes and
 * the menu part.
 */
import { reportGroup } from '../group'

/**
 * The keys must be unique, since a repeated key in an object literal is an error in TypeScript.
 * Each page is imported only when its function is called.
 */
export const marketingReports = reportGroup('marketing', 'crm.marketing', 'bullhorn', {
  'client-marketing-agency-sales': () => import('./CrmClientMarketingAgencySalesReport.vue'),
  'client-referral-sales': () => import('./CrmClientReferralSalesReport.vue'),
  'marketing-agency-results': () => import('./CrmMarketingAgencyResultsReport.vue'),
  'marketing-agency-sales': () => import('./CrmMarketingAgencySalesReport.vue'),
  'clients-daily-referral-statistics': () => import('./CrmClientReferralDailyStatisticsReport.vue'),
  'clients-daily-tag-statistics': () => import('./CrmClientTagDailyStatisticsReport.vue'),
  'leads-campaign-sales': () => import('./CrmLeadsCampaignSalesReport.vue'),
  'leads-campaign-statistics': () => import('./CrmLeadsCampaignStatisticsReport.vue'),
})
