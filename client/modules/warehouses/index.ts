/*
 * Declares the wsm app: its routes below /wsm, its menu and its settings tab. The reports are
 * built first as one bundle, whose routes join the other child routes and whose menu closes the
 * menu list. The other menu keys repeat route names, so a renamed route needs the same change in
 * the menu.
 */
import { transactionRight, wsmTransactionTypes } from '@contract/stock-transactions'
import { defineApp } from '@/core/router/app-module'
import { reportPages } from '@/core/router/report-pages'

/**
 * Each key stands for one report and its loader, and the single right wsm_view_reports is given
 * for the whole group. A new report needs just one more entry here, since routes and menu both
 * come from this result.
 */
const reports = reportPages(
  'wsm',
  { can: 'wsm_view_reports' },
  {
    'item-stock-map': () => import('./reports/WsmItemStockMapReport.vue'),
    'item-avg-costs': () => import('./reports/WsmItemAvgCostsReport.vue'),
    'warehouse-avg-costs': () => import('./reports/WsmWarehouseAvgCostsReport.vue'),
    'item-minimum-alert': () => import('./reports/WsmItemMinimumAlertReport.vue'),
    'slow-item-movement': () => import('./reports/WsmSlowItemMovementReport.vue'),
    'item-history': () => import('./reports/WsmItemHistoryReport.vue'),
    'warehouse-items-history': () => import('./reports/WsmWarehouseItemsHistoryReport.vue'),
    'warehouse-transactions-history': () => import('./reports/WsmWarehouseTransactionsHistoryReport.vue'),
    'item-movement': () => import('./reports/WsmItemMovementReport.vue'),
    'serial-history': () => import('./reports/WsmSerialHistoryReport.vue'),
    'delivery-transactions-details': () => import('./reports/WsmDeliveryTransactionDetailsReport.vue'),
    'receiving-transactions-details': () => import('./reports/WsmReceivingTransactionDetailsReport.vue'),
  },
)

export const warehouses = defineApp({
  key: 'wsm_app',
  name: 'wsm.app_name',
  icon: 'warehouse',
  group: 'erp',
  display_apps: ['wsm'],
  routes: [
    {
      path: '/wsm',
      children: [
        { path: '', name: 'wsm_app', redirect: 'wsm_transactions' },
        {
          path: 'transactions',
          name: 'wsm_transactions',
          title: 'wsm.transactions',
          // The import sits inside a function, so the code of the page is loaded when that
          // function is called and not together with this module.
          page: () => import('./pages/WsmTransactionsPage.vue'),
        },
        {
          path: 'transactions/create/:transaction_type?',
          name: 'wsm_transactions_create_type',
          title: 'wsm.create_transaction',
          permissions: wsmTransactionTypes.map(transactionRight),
          // The type in the path is optional, so both /wsm/transactions/create and
          // /wsm/transactions/create/receiving_note lead here. The rights are derived from the
          // list of types, so a new type adds its own.
          page: () => import('./pages/WsmCreateTransactionPage.vue'),
        },
        {
          path: 'requests',
          name: 'wsm_requests',
          title: 'wsm.requests',
          page: () => import('./pages/WsmRequestsPage.vue'),
        },
        {
          path: 'warehouses',
          name: 'wsm_warehouses',
          title: 'wsm.warehouses',
          permissions: ['wsm_modify_warehouses', 'wsm_view_warehouses_items'],
          page: () => import('./pages/WsmWarehousesPage.vue'),
        },
        ...reports.routes,
      ],
    },
  ],
  menu: [
    { key: 'wsm_transactions', label: 'wsm.transactions', icon: 'exchange-alt' },
    { key: 'wsm_transactions_create_type', label: 'wsm.create_transaction', icon: 'plus-circle' },
    { key: 'wsm_requests', label: 'wsm.requests', icon: 'clipboard-list' },
    { key: 'wsm_warehouses', label: 'wsm.warehouses', icon: 'warehouse' },
    reports.menu,
  ],
  settingsTabs: [{ name: 'wsm', label: 'wsm.app_name', page: () => import('./components/WsmSettingsTab.vue') }],
})
