/*
 * Defines the finance dashboard and the report pages, each with a route and a place in the menu.
 * Reports whose path has parameters get one menu entry for each listed combination, so one
 * component serves several entries.
 */
import type { AppRoute, MenuEntry } from '@/core/router/app-module'
import { reportPages } from '@/core/router/report-pages'

/**
 * The name `gf_dashboard` ties together the route, the menu entry and the redirect from the start
 * of the app.
 */
export const dashboard = {
  route: {
    path: 'dashboard',
    name: 'gf_dashboard',
    title: 'gf.reports_overview',
    page: () => import('./GfOverviewReport.vue'),
  } satisfies AppRoute,
  entry: {
    key: 'gf_dashboard',
    label: 'gf.reports_overview',
    icon: 'tachometer-alt',
    permissions: ['gf_view_reports'],
  } satisfies MenuEntry,
}

/**
 * These values end up in the path and in the translation keys.
 */
const wallets = ['treasury', 'bank_account']
/**
 * Gives two entries, one for each kind of wallet. The names in `params` must equal the
 * placeholders in the report's path.
 */
const balances = wallets.map(wallet_type => ({
  label: `gf.reports_wallet_${wallet_type}_balance_statement`,
  params: { wallet_type },
}))
// The statement by "types" has the same title as that of all transactions. So the menu needs another name for it.
const categories = wallets.flatMap(wallet_type =>
  ['revenue', 'expense', 'all'].map(transaction_type => ({
    label: `gf.reports_wallet_${wallet_type}_${transaction_type}_category_transactions`,
    params: { wallet_type, transaction_type },
  })),
)

/**
 * The category statement has six entries, two wallets times three transaction types. For
 * `treasury` and `all` the label is `gf.reports_wallet_treasury_all_category_transactions`.
 */
export const reports = reportPages(
  'gf',
  { can: 'gf_view_reports' },
  {
    'under-collection-checks': () => import('./GfUnderCollectionChecksReport.vue'),
    'treasury-statement': () => import('./GfTreasuryStatementReport.vue'),
    'wallet-balance-statement/:wallet_type': [
      () => import('./GfWalletBalanceStatementReport.vue'),
      { entries: balances },
    ],
    'wallet-category-statement/:wallet_type/:transaction_type': [
      () => import('./GfWalletCategoryStatementReport.vue'),
      { entries: categories },
    ],
  },
)
