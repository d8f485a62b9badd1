/*
 * Registers the quotation pages twice: as a section for the CRM menu and as a separate app with
 * its own routes and menu. Both open the same list page and the same reports, but under different
 * route names. The reports come from one table, pagesOf, which is passed to a different helper for
 * each app.
 */
import { appRegistry } from '@contract/apps'
import { defineApp, type AppSection } from '@/core/router/app-module'
import { reportPages } from '@/core/router/report-pages'
import { reportGroup } from '../reports/group'

/**
 * Has no path or name on purpose: it is spread into three routes, and each adds its own, because
 * the router needs unique names.
 */
const list = { title: 'crm.customer_quotations', page: () => import('./CustomerQuotationsPage.vue') }
const listEntry = { label: list.title, icon: 'file-signature' }

/** The list in the menu of the CRM. */
export const customerQuotations: AppSection = {
  routes: [{ ...list, path: 'customer-quotations', name: 'crm_customer_quotations' }],
  menu: [{ ...listEntry, key: 'crm_customer_quotations' }],
}

/** The pages for one app. Each app with quotations has its own names for them. */
const pagesOf = (app: string): Parameters<typeof reportPages>[2] => ({
  'quotations/client-analyze': [
    () => import('./reports/CrmClientQuotationsAnalyzeReport.vue'),
    { title: 'crm.reports_client_quotation_analyze' },
  ],
  'quotations/member-quotation-stats': [
    () => import('./reports/CrmMemberQuotationStatsReport.vue'),
    { name: `${app}_reports_quotation_member_stats`, title: 'crm.reports_quotation_member_stats' },
  ],
  'quotations/client-refuse': [
    () => import('./reports/CrmQuotationRefuseReport.vue'),
    { title: 'crm.quotations_refuse_report' },
  ],
})

/**
 * With the prefix 'crm', the member report gets the name crm_reports_quotation_member_stats.
 */
export const quotationReports = reportGroup('quotation', 'crm.quotations', listEntry.icon, pagesOf('crm'))

/**
 * The same pages for the separate app, where the member report is named
 * quotations_reports_quotation_member_stats. The routes and the menu entry of this result are both
 * needed below, as an entry without its routes would lead nowhere.
 */
const reports = reportPages('quotations', { can: 'crm_view_reports' }, pagesOf('quotations'))

/**
 * The empty path and 'customer-quotations' both show the list, so /quotations/customer and
 * /quotations/customer/customer-quotations open the same page under two names. The menu uses the
 * second. The keys of the other menu entries written out here also equal route names, so rename
 * both together.
 */
export const quotations = defineApp({
  key: 'quotations_app',
  name: 'shared.quotations_app',
  icon: 'file-signature',
  group: 'crm',
  display_apps: [appRegistry.Quotations.key],
  routes: [
    {
      path: '/quotations',
      name: 'quotations_app',
      module_extension: 'quotations',
      children: [
        {
          path: 'customer',
          children: [
            { ...list, path: '', name: 'quotations_quotations' },
            { ...list, path: 'customer-quotations', name: 'quotations_customer_quotations' },
            {
              path: 'customer-scheduled-quotations',
              name: 'quotations_customer_scheduled_quotations',
              title: 'crm.customer_scheduled_quotations',
              page: () => import('./ScheduledCustomerQuotationsPage.vue'),
            },
            {
              path: 'customer-delayed-quotations',
              name: 'quotations_customer_delayed_quotations',
              title: 'crm.customer_delayed_quotations',
              page: () => import('./DelayedCustomerQuotationsPage.vue'),
            },
            {
              path: 'supplier-quotations',
              name: 'quotations_supplier_quotations',
              title: 'crm.supplier_quotations',
              // This page belongs to the neighbouring folder; only its route in this app is
              // declared here.
              page: () => import('../supplier-quotations/CrmSupplierQuotationsPage.vue'),
            },
          ],
        },
        ...reports.routes,
      ],
    },
  ],
  menu: [
    { ...listEntry, key: 'quotations_customer_quotations' },
    {
      key: 'quotations_customer_scheduled_quotations',
      label: 'crm.customer_scheduled_quotations',
      icon: 'calendar-check',
    },
    { key: 'quotations_customer_delayed_quotations', label: 'crm.customer_delayed_quotations', icon: 'calendar-times' },
    { key: 'quotations_supplier_quotations', label: 'crm.supplier_quotations', icon: 'truck-loading' },
    reports.menu,
  ],
})
