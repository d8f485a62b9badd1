/*
 * Registers the sales reports and takes in the subscription pages from their own folder, so that
 * both appear in one group. Each report's component is imported by a function, when that is
 * called.
 */
import { reportGroup } from '../group'
import { subscriptionPages } from '../subscriptions'

/**
 * The subscription pages are spread last, which puts them at the end. A key of theirs that is also
 * used above would replace the entry there, so keys must differ across both lists.
 */
export const salesReports = reportGroup('sales', 'shared.sales', 'coins', {
  'monthly-sales-compare': () => import('./CrmMonthlySalesCompareReport.vue'),
  'yearly-sales-statistics': () => import('./CrmYearlySalesStatisticsReport.vue'),
  'items-sales': () => import('./CrmItemSalesReport.vue'),
  'items-monthly-sales': () => import('./CrmItemsMonthlySalesReport.vue'),
  'items-net-profit': () => import('./CrmItemNetProfitReport.vue'),
  'item-categories-sales': () => import('./CrmItemCategoriesSalesReport.vue'),
  'area-sales-statistics': () => import('./CrmAreaSalesStatisticsReport.vue'),
  'country-sales-statistics': () => import('./CrmCountrySalesStatisticsReport.vue'),
  'country-sales-yearly-statistics': () => import('./CrmCountrySalesYearlyStatisticsReport.vue'),
  'country-item-sales': () => import('./CrmCountryItemSalesReport.vue'),
  'industry-sales': () => import('./CrmIndustrySalesReport.vue'),
  'source-sales': [() => import('./CrmSourceSalesReport.vue'), { title: 'crm.call_source_sales_report' }],
  'sales-order-source-analytics': () => import('./CrmSalesOrderSourceAnalyticsReport.vue'),
  ...subscriptionPages,
})
