/*
 * Describes the shared app to the router and the navigation: one menu tree and the routes for
 * resources, for the app's own addresses and for data filters. Menu and routes are joined by text
 * alone. A menu key such as `resources_areas` equals the `name` of a route below, so a rename has
 * to be made in both places. Labels and titles are translation keys, not display text.
 */
import { appRegistry } from '@contract/apps'
import { defineApp } from '@/core/router/app-module'

/**
 * The menu has at most two levels: an entry with `children` groups others under its own label and
 * icon, and the children carry no icons. Approval cycles is the one menu entry that names a
 * permission.
 */
export const common = defineApp({
  key: 'shared_app',
  name: 'shared.shared_app',
  icon: 'layer-group',
  group: 'other',
  menu: [
    {
      key: 'customer_records',
      label: 'shared.customers',
      icon: 'address-book',
      children: [
        { key: 'resources_customers', label: 'shared.companies' },
        { key: 'resources_customer_categories', label: 'shared.customer_categories' },
        { key: 'resources_customer_statuses', label: 'shared.customer_statuses' },
        { key: 'resources_customer_kinds', label: 'shared.customer_kinds' },
        { key: 'resources_customer_meetings', label: 'shared.customer_meetings' },
        { key: 'resources_sms_messages', label: 'shared.sms_messages' },
      ],
    },
    { key: 'resources_suppliers', label: 'shared.suppliers', icon: 'dolly' },
    {
      key: 'resources_catalogue',
      label: 'shared.items',
      icon: 'boxes',
      children: [
        { key: 'resources_items', label: 'shared.items' },
        { key: 'resources_items_categories', label: 'shared.categories' },
        { key: 'resources_items_pricing', label: 'shared.items_pricing' },
      ],
    },
    {
      key: 'resources_sales',
      label: 'shared.sales',
      icon: 'receipt',
      children: [
        { key: 'resources_sales_orders', label: 'shared.sales_orders' },
        { key: 'resources_sales_offers', label: 'shared.sales_offers' },
        { key: 'core_transaction_chains', label: 'shared.transaction_chains' },
      ],
    },
    { key: 'resources_currency_exchange_rates', label: 'shared.currency_exchange_rates', icon: 'exchange-alt' },
    { key: 'resources_treasuries', label: 'shared.treasuries', icon: 'cash-register' },
    { key: 'resources_bank_accounts', label: 'shared.bank_accounts', icon: 'university' },
    { key: 'resources_files', label: 'shared.files', icon: 'folder-open' },
    { key: 'resources_branches', label: 'shared.branches', icon: 'code-branch' },
    { key: 'resources_areas', label: 'shared.areas', icon: 'map-marked-alt' },
    { key: 'resources_shipping_companies', label: 'shared.shipping_companies', icon: 'truck' },
    { key: 'resources_printable_templates', label: 'shared.printable_templates', icon: 'print' },
    { key: 'core_approvals_cycles', label: 'shared.approval_cycles', icon: 'user-check', permissions: ['admin'] },
    { key: 'core_events', label: 'shared.events', icon: 'bolt' },
    { key: 'core_audits', label: 'shared.audits', icon: 'history' },
    { key: 'core_export_orders', label: 'shared.export_requests', icon: 'file-export' },
  ],
  routes: [
    {
      path: '/shared',
      name: 'shared_app',
      children: [
        { path: 'resources', name: 'shared_resources' },
        { path: 'core', name: 'shared_core' },
      ],
    },
    {
      path: '/resources',
      children: [
        {
          path: 'areas',
          name: 'resources_areas',
          title: 'shared.areas',
          // The arrow function puts off `import()` until it is called, so the page's code is not
          // loaded together with this definition. A static import at the top would load it at
          // once.
          page: () => import('./pages/AreasPage.vue'),
        },
        {
          path: 'branches',
          name: 'resources_branches',
          title: 'shared.branches',
          page: () => import('./pages/BranchesPage.vue'),
        },
        {
          path: 'currency-exchange-rates',
          name: 'resources_currency_exchange_rates',
          title: 'shared.currency_exchange_rates',
          permissions: ['common_modify_currency_exchange_rates'],
          // The permission for changing exchange rates is stated on the route and not on the menu
          // entry with the same key, so a change of access belongs here.
          page: () => import('./pages/CurrencyExchangeRatesPage.vue'),
        },
        {
          path: 'files',
          name: 'resources_files',
          // The page comes from the files module, not from this folder's pages, so changes to it
          // also affect whatever else that module uses it for.
          page: () => import('@/modules/files/FilesPage.vue'),
        },
        {
          path: 'shipping-companies',
          name: 'resources_shipping_companies',
          title: 'shared.shipping_companies',
          display_apps: [appRegistry.Ot.key],
          // `display_apps` takes the app's key from the registry in the contract instead of
          // repeating it as text, so the route follows if the key changes there.
          page: () => import('./pages/ShippingCompaniesPage.vue'),
        },
      ],
    },
    {
      path: '/team/data-filters',
      name: 'team_data_filters',
      module: 'team_app',
      title: 'team.data_filters',
      permissions: ['admin'],
      // The page lives in this folder, but its path, name and title belong to the team area, and
      // `module` assigns the route to `team_app`. Keep these in step when moving it.
      page: () => import('./pages/DataFiltersPage.vue'),
    },
  ],
})
