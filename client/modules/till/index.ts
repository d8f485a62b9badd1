/*
 * Connects the till with the rest of the client: it registers the order form as a journal source
 * and exports the definition of the app with its routes, menu and settings tab. Both happen when
 * the module is imported. The components are given as functions that import them, so importing
 * this module does not load their code. A menu entry has no path of its own. Its key repeats the
 * name of a route, so the two have to be renamed together.
 */
import { modelClass } from '@contract/models'
import { defineApp } from '@/core/router/app-module'
import { defineJournalSource } from '@/modules/accounting/journal-sources'

// A side effect of the import: without it, accounting would have no form registered for the model
// class of till orders.
defineJournalSource(modelClass.posOrder, {
  title: 'pos.update_order',
  form: () => import('./components/PosOrderForm.vue'),
})

/**
 * Child paths are relative to those of their parents, so 'devices' below 'resources' below '/pos'
 * becomes /pos/resources/devices.
 */
export const till = defineApp({
  key: 'pos_app',
  name: 'pos.app_name',
  icon: 'cash-register',
  group: 'erp',
  display_apps: ['pos'],
  routes: [
    {
      path: '/pos',
      children: [
        {
          path: '',
          name: 'pos_index',
          title: 'pos.operator',
          layoutFooter: false,
          permissions: ['pos_access_operator'],
          page: () => import('./pages/PosOperatorPage.vue'),
        },
        {
          path: 'kds',
          name: 'pos_kds',
          title: 'pos.kitchen_screen',
          layoutFooter: false,
          permissions: ['pos_access_kds'],
          // The kitchen screen has a permission of its own, as has the delivery screen, so either
          // can be granted without the operator page.
          page: () => import('./pages/PosKdsPage.vue'),
        },
        {
          path: 'dms',
          name: 'pos_dms',
          title: 'pos.delivery_operator',
          layoutFooter: false,
          permissions: ['pos_access_dms'],
          page: () => import('./pages/PosDeliveryOperatorPage.vue'),
        },
        {
          path: 'start',
          name: 'pos_session_start',
          title: 'pos.session',
          permissions: ['pos_access_operator'],
          // This route has no entry in the menu below, so it is reached only by its name or its
          // path.
          page: () => import('./pages/PosSessionStartPage.vue'),
        },
        {
          path: 'orders',
          name: 'pos_orders',
          title: 'pos.orders',
          permissions: ['pos_access_operator'],
          page: () => import('./pages/PosOrdersPage.vue'),
        },
        {
          path: 'customers',
          name: 'pos_customers',
          title: 'shared.clients',
          page: () => import('./pages/PosCustomersPage.vue'),
        },
        {
          path: 'resources',
          name: 'pos_resources',
          children: [
            {
              path: 'devices',
              name: 'pos_resources_devices',
              title: 'pos.devices',
              permissions: ['admin'],
              page: () => import('./pages/PosDevicesPage.vue'),
            },
          ],
        },
        {
          path: 'reports',
          name: 'pos_reports',
          permissions: ['pos_view_reports'],
          children: [
            {
              path: 'overview',
              name: 'pos_reports_overview',
              title: 'shared.reports_overview',
              // The permission for the reports is written on the parent route, not here.
              page: () => import('./pages/PosOverviewReport.vue'),
            },
          ],
        },
      ],
    },
  ],
  menu: [
    { key: 'pos_index', label: 'pos.operator', icon: 'cash-register' },
    { key: 'pos_kds', label: 'pos.kitchen_screen', icon: 'utensils' },
    { key: 'pos_dms', label: 'pos.delivery_operator', icon: 'motorcycle' },
    { key: 'pos_orders', label: 'pos.orders', icon: 'receipt' },
    { key: 'pos_customers', label: 'shared.clients', icon: 'users' },
    { key: 'pos_resources_devices', label: 'pos.devices', icon: 'desktop' },
    { key: 'pos_reports_overview', label: 'shared.reports_overview', icon: 'chart-bar' },
  ],
  settingsTabs: [{ name: 'pos', label: 'pos.app_name', page: () => import('./components/PosSettingsTab.vue') }],
})
