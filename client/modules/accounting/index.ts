/*
 * Registers general accounting as an app with its pages and menu, and adds two dialogs to the
 * customer panel. The routes and menu combine entries written here with those of the dashboard and
 * reports from ./reports. Each menu key written here equals the name of a route, so the two must
 * be renamed together. Pages and dialogs are given as functions with a dynamic import, so their
 * code loads only when they are needed.
 */
import { defineApp } from '@/core/router/app-module'
import { extendCustomerPanel, type Asking } from '@/modules/customers/panel'
import { dashboard, reports } from './reports'

export const accounting = defineApp({
  key: 'ga_app',
  name: 'ga.app_name',
  icon: 'balance-scale',
  group: 'erp',
  display_apps: ['ga'],
  routes: [
    {
      path: '/general-accounting',
      name: 'ga_app_root',
      children: [
        { path: '', name: 'ga_app', redirect: 'ga_dashboard' },
        dashboard.route,
        ...reports.routes,
        {
          path: 'accounts',
          name: 'ga_accounts',
          title: 'ga.accounts',
          page: () => import('./pages/GaAccountsPage.vue'),
        },
        {
          path: 'cost-centers',
          name: 'ga_cost_centers',
          title: 'ga.cost_centers',
          page: () => import('./pages/GaCostCentersPage.vue'),
        },
        {
          path: 'journals',
          name: 'ga_journals',
          title: 'ga.journals',
          page: () => import('./pages/GaJournalsPage.vue'),
        },
      ],
    },
  ],
  menu: [
    dashboard.entry,
    { key: 'ga_accounts', label: 'ga.accounts', icon: 'sitemap' },
    { key: 'ga_journals', label: 'ga.journals', icon: 'book' },
    { key: 'ga_cost_centers', label: 'ga.cost_centers', icon: 'code-branch' },
    reports.menu,
  ],
})

/** Who opens the balances of customers keeps the money. A seller could write off what his own customers owe. */
const keepsBalances = ({ $can, $worksIn }: Asking) =>
  $can('common_update_customers') && $worksIn('general-finances', 'ga')

// Runs as soon as this module is imported, so the customer panel gets these actions without
// knowing about accounting. Both actions share keepsBalances.
extendCustomerPanel({
  actions: [
    {
      label: 'shared.adjust_beginning_balance',
      icon: 'la-balance-scale',
      order: 60,
      size: 'small',
      shown: keepsBalances,
      dialog: () => import('./components/CustomerStartBalanceForm.vue'),
    },
    {
      label: 'shared.import_opening_balance',
      icon: 'la-file-import',
      order: 80,
      size: 'small',
      // The import needs the invoices app on top of the right to keep balances. The adjustment
      // above does without that app.
      shown: asking => asking.$hasApps('invoices') && keepsBalances(asking),
      dialog: () => import('./components/CustomersOpeningBalanceImport.vue'),
    },
  ],
})
