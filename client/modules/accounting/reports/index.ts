/*
 * Gathers the accounting dashboard and the statements for the app definition, which places their
 * routes and menu entries. The dashboard's entry asks for ga_view_reports, while the statements
 * ask for gf_view_reports.
 */
import type { AppRoute, MenuEntry } from '@/core/router/app-module'
import { reportPages } from '@/core/router/report-pages'

/**
 * Route and entry are kept apart because the app puts one among its routes and the other first in
 * its menu. The entry's key repeats the route's name.
 */
export const dashboard = {
  route: {
    path: 'dashboard',
    name: 'ga_dashboard',
    title: 'shared.dashboard',
    page: () => import('./GaOverviewReport.vue'),
  } satisfies AppRoute,
  entry: {
    key: 'ga_dashboard',
    label: 'shared.dashboard',
    icon: 'tachometer-alt',
    permissions: ['ga_view_reports'],
  } satisfies MenuEntry,
}

export const reports = reportPages(
  'ga',
  { can: 'gf_view_reports' },
  {
    'accounts-trial-balance': () => import('./GaAccountsTrialBalanceReport.vue'),
    'income-statement': () => import('./GaIncomeStatementReport.vue'),
    'balance-sheet': () => import('./GaBalanceSheetReport.vue'),
    ledger: () => import('./GaLedgerReport.vue'),
    'tax-details': () => import('./GaTaxDetailsReport.vue'),
    'cash-flow': () => import('./GaCashFlowReport.vue'),
  },
)
