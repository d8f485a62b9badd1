/*
 * Defines the planner app with its three pages under `/opsi` and a menu that points to them by
 * route name. Pages are loaded through import functions, so their code isn't part of this module.
 */
import { defineApp } from '@/core/router/app-module'

export const planner = defineApp({
  key: 'opsi_app',
  name: 'apps.opsi',
  icon: 'calendar-alt',
  group: 'other',
  display_apps: ['opsi'],
  routes: [
    {
      path: '/opsi',
      name: 'opsi_app',
      children: [
        {
          path: 'items',
          name: 'opsi_items',
          title: 'opsi.items',
          permissions: ['opsi_view_items', 'opsi_view_items_all'],
          page: () => import('./items/OpsiItemsPage.vue'),
        },
        {
          path: 'transaction-chains',
          name: 'opsi_transaction_chains',
          title: 'shared.transaction_chains',
          // This page belongs to the sales module and is shared with it, so a change there shows
          // here as well.
          page: () => import('@/modules/sales/pages/TransactionChainsPage.vue'),
        },
        {
          path: 'meetings',
          name: 'opsi_meetings',
          title: 'shared.meetings',
          page: () => import('./meetings/OpsiMeetingsPage.vue'),
        },
      ],
    },
  ],
  menu: [
    { key: 'opsi_items', label: 'opsi.items', icon: 'boxes' },
    { key: 'opsi_transaction_chains', label: 'shared.transaction_chains', icon: 'link' },
    { key: 'opsi_meetings', label: 'shared.meetings', icon: 'handshake' },
  ],
})
