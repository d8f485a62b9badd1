/*
 * Declares the routes of the items, their categories and their pricing under `/resources`. The
 * child paths are relative, so `items` opens at `/resources/items`, and the code of a page is
 * imported when its route needs it.
 */
import { defineApp } from '@/core/router/app-module'

/** These pages stand in the menu of the shared resources. */
export const items = defineApp({
  key: 'shared_app',
  name: 'shared.resources',
  icon: 'layer-group',
  routes: [
    {
      path: '/resources',
      children: [
        { path: 'items', name: 'resources_items', title: 'shared.items', page: () => import('./pages/ItemsPage.vue') },
        {
          path: 'item-categories',
          name: 'resources_items_categories',
          title: 'shared.categories',
          page: () => import('./pages/ItemCategoriesPage.vue'),
        },
        {
          path: 'item-pricing',
          name: 'resources_items_pricing',
          title: 'shared.items_pricing',
          page: () => import('./pages/PricingPage.vue'),
        },
      ],
    },
  ],
})
