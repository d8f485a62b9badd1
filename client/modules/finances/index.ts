/*
 * Declares the finance app with its routes and menu, and registers the forms for payments,
 * revenues and expenses as journal sources. The registrations run as soon as the module is loaded,
 * so importing it has an effect beyond its export. Pages and forms are passed as functions that
 * import them, which keeps their code out of the first load. The dashboard and the reports bring
 * their own routes and menu entries, which are merged in here.
 */
import { walletApps } from '@contract/apps'
import { modelClass } from '@contract/models'
import { defineApp, type AppRoute } from '@/core/router/app-module'
import { defineJournalSource } from '@/modules/accounting/journal-sources'
import { dashboard, reports } from './reports'

/**
 * Shared by the revenue and expense sources below, which differ only in class, title and the
 * `kind` they pass.
 */
const flowForm = () => import('./components/FlowForm.vue')
// A payment has a form of its own, so it needs no `kind`.
defineJournalSource(modelClass.gfPayment, {
  title: 'shared.update_payment',
  form: () => import('./components/GfPaymentForm.vue'),
})
// The `kind` must be a key of `flows`, here and in the expense source.
defineJournalSource(modelClass.gfRevenue, {
  title: 'shared.update_revenue',
  form: flowForm,
  props: { kind: 'revenue' },
})
defineJournalSource(modelClass.gfExpense, {
  title: 'shared.update_expense',
  form: flowForm,
  props: { kind: 'expense' },
})

/**
 * Title and page only, because each wallet page is reachable by two routes. Path and name are
 * added where it is used: `gf_treasuries` within this app and `resources_treasuries` among the
 * shared resources. Route names have to be unique, so they cannot be part of the shared object.
 */
const treasuries = { title: 'shared.treasuries', page: () => import('./pages/GfTreasuriesPage.vue') }
/**
 * The same split applies here, with `gf_bank_accounts` and `resources_bank_accounts` as the two
 * names.
 */
const bankAccounts = { title: 'shared.bank_accounts', page: () => import('./pages/GfBankAccountsPage.vue') }

/** Wallets are also in the menu of the shared resources, for the apps that pay and collect money. */
const amongResources: AppRoute = {
  path: '/resources',
  module: 'shared_app',
  display_apps: [...walletApps],
  children: [
    { path: 'treasuries', name: 'resources_treasuries', ...treasuries },
    { path: 'bank-accounts', name: 'resources_bank_accounts', ...bankAccounts },
  ],
}

/**
 * The keys of the menu entries written out below equal the names of routes, so a renamed route
 * needs the same change in the menu. The empty path redirects to `gf_dashboard`, the name that
 * `dashboard.route` defines.
 */
export const finances = defineApp({
  key: 'gf_app',
  name: 'gf.app_name',
  icon: 'wallet',
  group: 'erp',
  display_apps: ['general-finances'],
  routes: [
    {
      path: '/general-finances',
      name: 'gf_app_root',
      children: [
        { path: '', name: 'gf_app', redirect: 'gf_dashboard' },
        dashboard.route,
        {
          path: 'payments',
          name: 'gf_payments',
          title: 'gf.payments_amount',
          page: () => import('./pages/GfPaymentsPage.vue'),
        },
        {
          path: 'revenues',
          name: 'gf_revenues',
          title: 'gf.revenues',
          page: () => import('./pages/GfRevenuesPage.vue'),
        },
        {
          path: 'expenses',
          name: 'gf_expenses',
          title: 'gf.expenses',
          page: () => import('./pages/GfExpensesPage.vue'),
        },
        { path: 'bank-accounts', name: 'gf_bank_accounts', ...bankAccounts },
        { path: 'treasuries', name: 'gf_treasuries', ...treasuries },
        {
          path: 'cash-receipts',
          name: 'gf_cash_receipts',
          title: 'shared.cash_receipts',
          page: () => import('./pages/GfCashReceiptsPage.vue'),
        },
        ...reports.routes,
      ],
    },
    amongResources,
  ],
  menu: [
    dashboard.entry,
    {
      key: 'gf_revenues',
      label: 'gf.revenues',
      icon: 'hand-holding-usd',
      permissions: ['gf_view_revenues', 'gf_modify_revenues'],
    },
    {
      key: 'gf_expenses',
      label: 'gf.expenses',
      icon: 'file-invoice-dollar',
      permissions: ['gf_view_expenses', 'gf_modify_expenses'],
    },
    {
      key: 'gf_payments',
      label: 'gf.payments_amount',
      icon: 'money-check-alt',
      permissions: ['gf_view_payments', 'gf_modify_payments'],
    },
    { key: 'gf_treasuries', label: 'shared.treasuries', icon: 'cash-register' },
    { key: 'gf_bank_accounts', label: 'shared.bank_accounts', icon: 'university' },
    { key: 'gf_cash_receipts', label: 'shared.cash_receipts', icon: 'receipt' },
    reports.menu,
  ],
})
