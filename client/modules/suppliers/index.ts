import { defineApp } from '@/core/router/app-module'

/** This page stands in the menu of the shared resources. */
export const suppliers = defineApp({
  key: 'shared_app',
  name: 'shared.resources',
  icon: 'layer-group',
  routes: [
    {
      path: '/resources/suppliers',
      name: 'resources_suppliers',
      title: 'shared.suppliers',
      page: () => import('./pages/SuppliersPage.vue'),
    },
  ],
})
