/*
 * Defines the order tracks app: its pages under `/ot`, its menu and its reports. The reports are
 * built first, because their routes go into the children of `/ot` and their menu entry closes the
 * menu. The other menu entries refer to pages by route name, so a renamed route needs the same
 * change in the menu.
 */
import { defineApp } from '@/core/router/app-module'
import { reportPages } from '@/core/router/report-pages'

/**
 * A report is given as a loader alone, or as a pair of loader and options. Canceled orders use the
 * pair to name `ot_view_reports` instead of the shared `crm_view_reports`.
 */
const reports = reportPages(
  'ot',
  { can: 'crm_view_reports' },
  {
    'states-statistics': () => import('./pages/StatesReport.vue'),
    'shipping-statistics': () => import('./pages/ShippingReport.vue'),
    'canceled-shipping-statistics': () => import('./pages/CanceledShippingReport.vue'),
    'canceled-orders': [() => import('./pages/CanceledReport.vue'), { can: 'ot_view_reports' }],
  },
)

export const orderTracks = defineApp({
  key: 'ot_app',
  name: 'apps.ot',
  icon: 'shipping-fast',
  group: 'other',
  display_apps: ['ot'],
  routes: [
    {
      path: '/ot',
      name: 'ot_app',
      children: [
        {
          path: 'order-tracks',
          children: [
            {
              path: '',
              name: 'crm_order_tracks',
              title: 'shared.order_tracks',
              // The empty path puts this page at `/ot/order-tracks` itself.
              page: () => import('./pages/OrderTracksPage.vue'),
            },
          ],
        },
        {
          path: 'customers',
          name: 'ot_companies',
          title: 'shared.companies',
          page: () => import('./pages/OtCustomersPage.vue'),
        },
        {
          path: 'reports/overview',
          name: 'ot_reports_overview',
          title: 'ot.reports_order_tracks_overview',
          page: () => import('./pages/OverviewReport.vue'),
        },
        ...reports.routes,
      ],
    },
  ],
  menu: [
    {
      key: 'ot_reports_overview',
      label: 'shared.dashboard',
      icon: 'tachometer-alt',
      permissions: ['ot_view_reports'],
    },
    {
      key: 'crm_order_tracks',
      label: 'shared.order_tracks',
      icon: 'shipping-fast',
      permissions: ['common_order_tracks_view', 'common_order_tracks_view_all'],
    },
    { key: 'ot_companies', label: 'shared.customers', icon: 'users' },
    reports.menu,
  ],
})
