/*
 * Registers the invoice screens with the application: routes, menu entries and a settings tab.
 * Routes and menu entries are both mapped from invoiceTypes, so each document type has its list,
 * its editor and its entry without code of its own. The pages are dynamic imports, loaded when a
 * route or tab needs them.
 */
import { invoiceTypes, isReturn, type InvoiceType } from '@contract/invoices'
import { defineApp, type AppRoute } from '@/core/router/app-module'
import { dashboard, reports } from './reports'

const list = () => import('./pages/InvoicesPage.vue')
const editor = () => import('./pages/InvoiceForm.vue')

/**
 * The Record type makes the compiler demand an entry here as soon as InvoiceType gains a member.
 */
const series: Record<InvoiceType, { path: string; icon: string }> = {
  invoices: { path: 'sales', icon: 'file-invoice-dollar' },
  bounce_invoice: { path: 'returns', icon: 'undo-alt' },
  credit_note_invoice: { path: 'credit-notes', icon: 'file-invoice' },
  quotations: { path: 'quotations', icon: 'file-alt' },
}

/**
 * Only types that isReturn accepts get the route with a reference_id, the document that the return
 * refers to.
 */
const routesOf = (type: InvoiceType): AppRoute => ({
  path: series[type].path,
  type,
  title: `invoices.${type}`,
  children: [
    { path: '', name: `invoices_${type}`, title: `invoices.${type}_title`, page: list },
    { path: 'create', name: `invoices_${type}_create`, page: editor },
    { path: ':invoice_id/edit', name: `invoices_${type}_edit`, page: editor },
    ...(isReturn(type) ? [{ path: 'create/:reference_id', name: `invoices_${type}_create_ref`, page: editor }] : []),
  ],
})

/**
 * The redirect relies on routesOf naming the list of a type `invoices_` plus the type. The menu
 * keys follow the same pattern.
 */
export const invoices = defineApp({
  key: 'invoices_app',
  name: 'invoices.financial_documents',
  icon: 'comments-dollar',
  group: 'erp',
  display_apps: ['invoices'],
  routes: [
    {
      path: '/invoices',
      name: 'invoices_app_root',
      children: [
        { path: '', name: 'invoices_app', redirect: 'invoices_invoices' },
        dashboard.route,
        ...invoiceTypes.map(routesOf),
        ...reports.routes,
      ],
    },
  ],
  menu: [
    dashboard.entry,
    ...invoiceTypes.map(type => ({
      key: `invoices_${type}`,
      label: `invoices.${type}_title`,
      icon: series[type].icon,
    })),
    reports.menu,
  ],
  settingsTabs: [
    {
      name: 'invoices',
      label: 'settings.invoices',
      page: () => import('./pages/InvoiceSettingsTab.vue'),
      // Available without the app too, since orders and templates also print the issuer.
      display_apps: undefined,
    },
  ],
})
