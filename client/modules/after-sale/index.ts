/*
 * Declares the after-sale app with its routes below /afs and its menu. Two tables feed both: the
 * reports go through reportPages, which gives back routes and a menu entry, and the setup pages
 * are mapped to pairs of a route and a menu entry. Pages are given as import functions, so the
 * code of a page is loaded only when its function is called. The menu keys of the main pages
 * repeat their route names, so the two have to be renamed together.
 */
import { defineApp } from '@/core/router/app-module'
import { reportPages } from '@/core/router/report-pages'

/**
 * The right in the second argument is given once for the whole group. Each key stands for one
 * report, with its page first and its title after it.
 */
const reports = reportPages(
  'afs',
  { can: 'afs_view_reports' },
  {
    'client-sales': [() => import('./reports/AfsClientSalesReport.vue'), { title: 'afs.report_client_sales' }],
    contracts: [() => import('./reports/AfsContractsReport.vue'), { title: 'afs.report_contracts_items' }],
    'repair-distance': [() => import('./reports/AfsRepairDistanceReport.vue'), { title: 'afs.report_repair_distance' }],
    'spare-items': [() => import('./reports/AfsSpareItemsReport.vue'), { title: 'afs.report_spare_items' }],
    'client-history': [
      () => import('./reports/AfterSaleClientHistoryReport.vue'),
      { title: 'afs.after_sale_report_client_history' },
    ],
    'device-history': [
      () => import('./reports/AfterSaleDeviceHistoryReport.vue'),
      { title: 'afs.after_sale_report_device_history' },
    ],
    'tech-history': [
      () => import('./reports/AfterSaleTechHistoryReport.vue'),
      { title: 'afs.after_sale_report_tech_history' },
    ],
  },
)

/**
 * Each key is the path below setup/ and also the source of the route name and menu key, so
 * renaming one changes all three. The value holds the title first, then the page.
 */
const setup = {
  'consumption-costs': ['afs.consumption_costs', () => import('./setup/ConsumptionCosts.vue')],
  'coverage-types': ['afs.coverage_types', () => import('./setup/CoverageTypes.vue')],
  faults: ['afs.after_sale_faults', () => import('./setup/Faults.vue')],
  'service-types': ['afs.after_sale_types', () => import('./setup/ServiceTypes.vue')],
  'visit-categories': ['afs.visit_categories', () => import('./setup/VisitCategories.vue')],
  'inquiry-sales-types': ['afs.inquiry_sales_types', () => import('./setup/InquirySalesTypes.vue')],
  'inquiry-after-sale-types': ['afs.inquiry_after_sale_types', () => import('./setup/InquiryAfsTypes.vue')],
} as const
/**
 * Hyphens become underscores in names and keys: 'visit-categories' gives the path
 * setup/visit-categories and the name afs_visit_categories. Route and entry build this string in
 * the same way and must stay equal. The order of the table is also the order in the menu.
 */
const lists = Object.entries(setup).map(([path, [title, page]]) => ({
  route: { path: `setup/${path}`, name: `afs_${path.replaceAll('-', '_')}`, title, page },
  entry: { key: `afs_${path.replaceAll('-', '_')}`, label: title, permissions: ['afs_modify_resources' as const] },
}))

/**
 * Child paths have no leading slash, so they continue the path of the parent: the setup page for
 * faults is found at /afs/setup/faults.
 */
export const afterSale = defineApp({
  key: 'afs_app',
  name: 'afs.app_name',
  icon: 'headset',
  group: 'other',
  display_apps: ['afs'],
  routes: [
    {
      path: '/afs',
      name: 'afs_app',
      children: [
        {
          path: 'dashboard',
          name: 'afs_dashboard',
          title: 'shared.dashboard',
          page: () => import('./pages/Dashboard.vue'),
        },
        {
          path: 'services',
          name: 'afs_services',
          title: 'afs.after_sale_services',
          permissions: ['afs_services_view', 'afs_services_modify', 'afs_services_repairs'],
          page: () => import('./pages/AfterSaleServices.vue'),
        },
        {
          path: 'contracts',
          name: 'afs_contracts',
          title: 'afs.service_contracts',
          permissions: ['afs_contracts_view', 'afs_contracts_modify', 'afs_contracts_view_all', 'afs_services_modify'],
          page: () => import('./pages/ServiceContracts.vue'),
        },
        {
          path: 'inquiries',
          name: 'afs_inquiries',
          title: 'afs.inquiries',
          permissions: ['afs_inquiries_view', 'afs_inquiries_modify', 'afs_modify_inquiries_all'],
          page: () => import('./pages/Inquiries.vue'),
        },
        {
          path: 'customers',
          name: 'afs_customers',
          title: 'shared.companies',
          page: () => import('./pages/AfsCustomersPage.vue'),
        },
        ...lists.map(({ route }) => route),
        ...reports.routes,
      ],
    },
  ],
  menu: [
    { key: 'afs_dashboard', label: 'shared.dashboard', icon: 'tachometer-alt', permissions: ['afs_view_reports'] },
    { key: 'afs_services', label: 'afs.after_sale_services', icon: 'tools' },
    { key: 'afs_contracts', label: 'afs.service_contracts', icon: 'file-contract' },
    { key: 'afs_inquiries', label: 'afs.inquiries', icon: 'phone' },
    { key: 'afs_customers', label: 'shared.customers', icon: 'users' },
    {
      key: 'afs_resources',
      label: 'afs.after_sale_resources',
      icon: 'sliders-h',
      children: lists.map(({ entry }) => entry),
    },
    reports.menu,
  ],
})
