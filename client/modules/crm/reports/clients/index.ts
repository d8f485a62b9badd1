/*
 * Registers the pages on clients as one group, whose routes and menu part are put into the CRM
 * section with those of the other groups. Entries with options are pairs of an import function and
 * an object, the others are the function alone.
 */
import { reportGroup } from '../group'

/**
 * A new page needs only an entry here, because the section takes the routes and the menu from this
 * group. The last two entries load the same component and have the same title, so only their keys
 * tell them apart.
 */
export const clientReports = reportGroup('clients', 'shared.clients', 'user-tie', {
  'client-sales': () => import('./CrmClientSalesReport.vue'),
  'client-call-sales': () => import('./CrmClientCallSalesReport.vue'),
  'client-item-sales': () => import('./CrmClientItemSalesReport.vue'),
  'client-category-sales': () => import('./CrmClientCategorySalesReport.vue'),
  'clients-monthly-sales': () => import('./CrmClientsMonthlySalesReport.vue'),
  'clients-net-profit': () => import('./CrmClientNetProfitReport.vue'),
  'client-overdue': () => import('./CrmClientOverdueReport.vue'),
  'client-no-sales': () => import('./CrmClientNoSalesReport.vue'),
  'client-status': [() => import('./CrmClientStatusReport.vue'), { title: 'crm.client_status_report' }],
  'client-progress-statistics': () => import('./CrmClientProgressStatisticsReport.vue'),
  'clients-evaluation': () => import('./CrmClientsEvaluationReport.vue'),
  'client-visits': () => import('./CrmClientVisitsReport.vue'),
  'area-customer-share-percentage': () => import('./CrmAreaCustomerSharePercentageReport.vue'),
  'country-clients': () => import('./CrmCountryClientsReport.vue'),
  // These two pages are empty, so they are not in the menu.
  'customer-history': [() => import('./EmptyReport.vue'), { title: 'crm.reports_client_sales', entries: [] }],
  'customer-stats': [() => import('./EmptyReport.vue'), { title: 'crm.reports_client_sales', entries: [] }],
})
