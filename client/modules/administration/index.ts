/*
 * Registers the pages for events, audits, approval cycles and export requests below /core. The app
 * defines no menu of its own, so the menu that lists these pages depends on their route names.
 * Each page is imported when its route is opened.
 */
import { defineApp } from '@/core/router/app-module'

/** Tools for the records of all apps. They are in the menu of the shared resources. */
export const administration = defineApp({
  key: 'shared_app',
  name: 'shared.resources',
  icon: 'layer-group',
  routes: [
    {
      path: '/core',
      children: [
        {
          path: 'events',
          name: 'core_events',
          title: 'shared.events',
          permissions: ['admin'],
          page: () => import('./events/EventsPage.vue'),
        },
        {
          path: 'audits',
          name: 'core_audits',
          title: 'shared.audits',
          permissions: ['admin'],
          page: () => import('./pages/AuditsPage.vue'),
        },
        {
          path: 'approvals/cycles',
          name: 'core_approvals_cycles',
          title: 'shared.approval_cycles',
          // The path has two parts but is a single route, so approvals alone leads to no page
          // here.
          page: () => import('./pages/ApprovalCyclesPage.vue'),
        },
        {
          path: 'export-orders',
          name: 'core_export_orders',
          title: 'shared.export_requests',
          permissions: ['admin'],
          page: () => import('./pages/ExportOrdersPage.vue'),
        },
      ],
    },
  ],
})
