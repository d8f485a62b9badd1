/*
 * Registers the purchases app with its routes, menu and settings tab, and tells the accounting
 * journal how to reach a return. The routes and menu items of orders, invoices and returns are
 * derived from `purchaseKinds`, so their paths, names, titles and rights follow one pattern. The
 * reports are described once and supply both routes and a menu entry. Pages are dynamic imports,
 * so their code is loaded only on demand.
 */
import { modelClass } from '@contract/models'
import { defineApp, type AppRoute } from '@/core/router/app-module'
import { reportPages } from '@/core/router/report-pages'
import { defineJournalSource } from '@/modules/accounting/journal-sources'
import { purchaseKinds, rightTo, routeOfDocument, viewRights, type PurchaseKind } from './kinds'

// Takes effect as soon as this module is imported. The callback turns the id of a return into its
// `pms_bounce_invoices_view` route.
defineJournalSource(modelClass.pmsBounceInvoice, id => routeOfDocument(purchaseKinds.bounce_invoice, id))

const reports = reportPages(
  'pms',
  { can: 'pms_view_reports' },
  {
    'supplier-balance': () => import('./reports/PmsSupplierBalanceReport.vue'),
    'supplier-transactions': () => import('./reports/PmsSupplierTransactionsReport.vue'),
    'due-days': () => import('./reports/PmsInvoicesDueDaysReport.vue'),
    'supplier-stats': () => import('./reports/PmsSupplierStatsReport.vue'),
    'supplier-item-stats': () => import('./reports/PmsSupplierItemStatsReport.vue'),
    'items-amounts': () => import('./reports/PmsItemsAmountsReport.vue'),
    'items-qty': () => import('./reports/PmsItemsQtyReport.vue'),
    'item-tax-details': () => import('./reports/PmsInvoiceItemTaxDetailsReport.vue'),
  },
)

/**
 * The create and view routes of orders, invoices and returns all use this page.
 */
const form = () => import('./pages/PmsDocumentPage.vue')

/**
 * For `purchase_order` this gives the path `purchase-orders` and the names `pms_purchase_orders`,
 * `pms_purchase_orders_create` and `pms_purchase_orders_view`. `replace` changes only the first
 * underscore, which is enough for the present collections. The digits-only parameter keeps
 * `create` from being read as an id. `routeOfDocument` builds the same view name and parameter, so
 * change them together.
 */
const documentRoutes = (kind: PurchaseKind, list: AppRoute['page']): AppRoute => {
  const { type, collection, route, idName } = kind
  return {
    path: collection.replace('_', '-'),
    type,
    permissions: viewRights(kind),
    children: [
      { path: '', name: route, title: `pms.${collection}`, page: list },
      {
        path: 'create',
        name: `${route}_create`,
        title: `pms.create_${type}`,
        page: form,
        permissions: [rightTo(kind, 'create')],
      },
      { path: `:${idName}(\\d+)`, name: `${route}_view`, title: `pms.view_${type}`, page: form },
    ],
  }
}

/**
 * The menu keys written out below are names of routes, so rename both together. The order of
 * `purchaseKinds` is also the order of its menu items: orders, invoices, returns.
 */
export const purchases = defineApp({
  key: 'pms_app',
  name: 'apps.pms',
  icon: 'shopping-cart',
  group: 'erp',
  display_apps: ['pms'],
  routes: [
    {
      path: '/purchases',
      children: [
        { path: '', name: 'pms_app', redirect: 'pms_dashboard' },
        {
          path: 'dashboard',
          name: 'pms_dashboard',
          title: 'pms.reports_overview',
          page: () => import('./reports/PmsOverviewReport.vue'),
        },
        {
          path: 'requests',
          name: 'pms_requests',
          title: 'pms.purchase_requests',
          permissions: ['pms_view_requests', 'pms_create_requests', 'pms_update_requests', 'pms_delete_requests'],
          page: () => import('./pages/PmsRequestsPage.vue'),
        },
        documentRoutes(purchaseKinds.purchase_order, () => import('./pages/PmsPurchaseOrdersPage.vue')),
        documentRoutes(purchaseKinds.invoice, () => import('./pages/PmsInvoicesPage.vue')),
        documentRoutes(purchaseKinds.bounce_invoice, () => import('./pages/PmsBounceInvoicesPage.vue')),
        {
          path: 'supplier-payments',
          name: 'pms_supplier_payments',
          title: 'pms.supplier_payments',
          permissions: ['pms_supplier_payments_view'],
          page: () => import('./pages/PmsSupplierPaymentsPage.vue'),
        },
        ...reports.routes,
      ],
    },
  ],
  menu: [
    { key: 'pms_dashboard', label: 'pms.reports_overview', icon: 'tachometer-alt', permissions: ['pms_view_reports'] },
    { key: 'pms_requests', label: 'pms.purchase_requests', icon: 'hand-paper' },
    ...Object.values(purchaseKinds).map(({ route, collection, icon }) => ({
      key: route,
      label: `pms.${collection}`,
      icon,
    })),
    { key: 'pms_supplier_payments', label: 'pms.supplier_payments', icon: 'money-check-alt' },
    reports.menu,
  ],
  settingsTabs: [{ name: 'pms', label: 'apps.pms', page: () => import('./pages/PmsSettingsTab.vue') }],
})
