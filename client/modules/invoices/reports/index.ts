/*
 * Lists the report pages of the invoices module and describes its dashboard. The dashboard is a
 * pair of a route and a menu entry that share one name, while the reports are built together by
 * `reportPages` from a table of path keys. Pages are given as functions that import them, so their
 * code is loaded when the function is called and not with this list.
 */
import type { AppRoute, MenuEntry } from '@/core/router/app-module'
import { reportPages } from '@/core/router/report-pages'

export const dashboard = {
  route: {
    path: 'dashboard',
    name: 'invoices_dashboard',
    title: 'shared.dashboard',
    page: () => import('./InvoicesDashboard.vue'),
  } satisfies AppRoute,
  entry: {
    key: 'invoices_dashboard',
    label: 'shared.dashboard',
    icon: 'tachometer-alt',
    permissions: ['invoices_view_reports'],
  } satisfies MenuEntry,
}

/**
 * Two reports name this right for themselves, net profit and days overdue. The shorthand `can` in
 * their options refers to this constant, so renaming it would change the option's key.
 */
const can = 'invoices_view_others_reports'

/**
 * An entry is either a bare import function or a pair of that function and its options.
 * `payments-due` also sets its route name by hand.
 */
export const reports = reportPages(
  'invoices',
  { can: 'invoices_view_reports' },
  {
    clients: [() => import('./InvoiceClientsReport.vue'), { title: 'invoices.clients_report' }],
    balances: [() => import('./InvoiceCustomerBalanceReport.vue'), { title: 'shared.customer_balances_report' }],
    'client-category-sales': () => import('./InvoicesClientCategorySalesReport.vue'),
    documents: [() => import('./InvoicesReport.vue'), { title: 'invoices.documents_report' }],
    'item-sales': [() => import('./InvoiceItemSalesReport.vue'), { title: 'shared.item_sales_report' }],
    'item-netsales': [() => import('./InvoiceItemsNetsaleReport.vue'), { title: 'shared.item_net_sale_report' }],
    items: [() => import('./InvoiceItemsReport.vue'), { title: 'shared.items_report' }],
    'items-stats': () => import('./InvoiceItemsStatsReport.vue'),
    'item-tax-details': () => import('./InvoiceItemTaxDetailsReport.vue'),
    'item-net-profit': [() => import('./InvoicesNetProfitReport.vue'), { title: 'invoices.net_profit_report', can }],
    payments: [() => import('./InvoicePaymentsReport.vue'), { title: 'invoices.payments_report' }],
    'payments-due': [
      () => import('./InvoicePaymentsDueReport.vue'),
      { title: 'invoices.payments_overdue_report', name: 'invoices_payments_due_report' },
    ],
    'days-overdue': [() => import('./InvoicesDaysOverdueReport.vue'), { title: 'invoices.days_overdue', can }],
    'collection-details': [
      () => import('./InvoicesCollectionDetailsReport.vue'),
      { title: 'invoices.collection_details_report' },
    ],
    'member-statistics': () => import('./InvoicesMemberStatisticsReport.vue'),
  },
)
