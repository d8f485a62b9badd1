/*
 * Defines two apps, production and quality, with their routes, menus and permissions. Production
 * also takes in a set of reports, some with a page of their own and some that share one empty page
 * with different columns. The reports are built before the app, which spreads their routes into
 * its children and puts their menu entry last. Menu entries name routes by `key`, so both sides
 * must change together.
 */
import { defineComponent, h } from 'vue'
import { defineApp } from '@/core/router/app-module'
import { reportPages } from '@/core/router/report-pages'

/** A report with columns but without rows, since the suite stores no data for it yet. */
const emptyReport = (...columns: string[]) =>
  [
    async () => {
      // Imported inside the loader, so the shared page is fetched only when such a report is
      // opened, not when the reports are declared.
      const { default: EmptyReport } = await import('./reports/EmptyReport.vue')
      // The loader has to resolve like an imported module, hence the object with `default`. The
      // wrapper component passes the columns on as a prop: `production-lines-divergence` gives
      // four of them, and `department-profits-and-losses` five.
      return { default: defineComponent(() => () => h(EmptyReport, { columns })) }
    },
    { entries: [] },
  ] as [() => Promise<any>, { entries: [] }]

/**
 * The keys name the reports. The entries made by `emptyReport` are pairs of loader and options,
 * while the others are plain loaders.
 */
const reports = reportPages(
  'prod',
  { can: 'prod_view_reports' },
  {
    'items-under-production': () => import('./reports/ProdUnderProductionItemsReport.vue'),
    'divergence-comparison': () => import('./reports/ProdComparisonDivergenceReport.vue'),
    'expense-divergence': () => import('./reports/ProdExpensesDivergenceReport.vue'),
    'items-profit': () => import('./reports/ProdItemsProfitReport.vue'),
    'items-prod-sales': () => import('./reports/ProdItemsProdSalesReport.vue'),
    'production-lines-divergence': emptyReport(
      'production_line_per_department',
      'standard_cost_per_hour',
      'actual_cost_per_hour',
      'divergence',
    ),
    'department-profits-and-losses': emptyReport(
      'department',
      'department_revenues',
      'cogs_per_department',
      'operation_expenses_per_department',
      'net_profit_or_loss_per_department',
    ),
    'cogs-analysis-per-department': emptyReport(
      'row_materials',
      'row_materials_amount',
      'direct_wages_amount',
      'indirect_industrial_expenses',
    ),
    'raw-mats-forecast': () => import('./reports/ProdRawMatsForecastReport.vue'),
  },
)

/**
 * Lists the production pages under `/prod`. Some routes carry permissions themselves, and some
 * menu entries add their own, so check both places when access to a page changes.
 */
export const production = defineApp({
  key: 'prod_app',
  name: 'prod.app_name',
  icon: 'industry',
  group: 'erp',
  display_apps: ['prod'],
  routes: [
    {
      path: '/prod',
      children: [
        {
          path: 'boms',
          name: 'prod_boms',
          title: 'prod.boms',
          permissions: ['prod_view_boms'],
          page: () => import('./pages/ProdBomsPage.vue'),
        },
        {
          path: 'lines',
          name: 'prod_lines',
          title: 'prod.lines',
          permissions: ['prod_view_lines'],
          page: () => import('./pages/ProdLinesPage.vue'),
        },
        {
          path: 'orders',
          name: 'prod_orders',
          title: 'prod.orders',
          permissions: ['prod_view_orders'],
          page: () => import('./pages/ProdOrdersPage.vue'),
        },
        {
          path: 'orders-receipts',
          name: 'prod_orders_receipts',
          title: 'prod.order_receipts',
          permissions: ['prod_view_receipts'],
          page: () => import('./pages/ProdOrderReceiptsPage.vue'),
        },
        {
          path: 'transfer-requests',
          name: 'prod_transfer_requests',
          title: 'prod.transfer_requests',
          display_apps: ['wsm'],
          // The page comes from the warehouses module, which is why the route names `wsm` and not
          // `prod`.
          page: () => import('@/modules/warehouses/pages/WsmRequestsPage.vue'),
        },
        {
          path: 'purchase-requests',
          name: 'prod_purchase_requests',
          title: 'prod.purchase_requests',
          // Borrowed from the purchases module; its menu entry below names `pms` and the
          // permissions of that app.
          page: () => import('@/modules/purchases/pages/PmsRequestsPage.vue'),
        },
        {
          path: 'requests',
          name: 'prod_requests',
          title: 'prod.requests',
          page: () => import('./pages/ProdRequestsPage.vue'),
        },
        {
          path: 'resources',
          name: 'prod_resources',
          children: [
            {
              path: 'overheads',
              name: 'prod_resources_overheads',
              title: 'prod.overheads',
              permissions: ['admin'],
              // The parent route has no page of its own, so the full path is
              // `/prod/resources/overheads`.
              page: () => import('./pages/ProdOverheadsPage.vue'),
            },
          ],
        },
        ...reports.routes,
      ],
    },
  ],
  menu: [
    { key: 'prod_orders', label: 'prod.orders', icon: 'industry' },
    { key: 'prod_orders_receipts', label: 'prod.order_receipts', icon: 'clipboard-check' },
    { key: 'prod_requests', label: 'prod.requests', icon: 'hand-paper', permissions: ['prod_view_requests'] },
    { key: 'prod_boms', label: 'prod.boms', icon: 'list-alt' },
    { key: 'prod_lines', label: 'prod.lines', icon: 'stream' },
    { key: 'prod_transfer_requests', label: 'prod.transfer_requests', icon: 'exchange-alt' },
    {
      key: 'prod_purchase_requests',
      label: 'prod.purchase_requests',
      icon: 'shopping-basket',
      display_apps: ['pms'],
      permissions: ['pms_view_requests', 'pms_create_requests', 'pms_update_requests', 'pms_delete_requests'],
    },
    { key: 'prod_resources_overheads', label: 'prod.overheads', icon: 'coins' },
    reports.menu,
  ],
  settingsTabs: [{ name: 'prod', label: 'prod.app_name', page: () => import('./components/ProdSettingsTab.vue') }],
})

/**
 * A separate app with its own key and menu, though its page lives among those of production. It
 * names `quality` in `display_apps`, so it doesn't hang on `prod`.
 */
export const quality = defineApp({
  key: 'quality_app',
  name: 'apps.quality',
  icon: 'clipboard-check',
  group: 'erp',
  display_apps: ['quality'],
  routes: [
    {
      path: '/quality',
      name: 'quality_app',
      children: [
        {
          path: 'prod-orders',
          name: 'quality_prod_orders',
          title: 'quality.prod_orders',
          // The route name must match the `key` in the menu below.
          page: () => import('./pages/QualityOrdersPage.vue'),
        },
      ],
    },
  ],
  menu: [{ key: 'quality_prod_orders', label: 'quality.prod_orders', icon: 'clipboard-check' }],
})
