/*
 * Declares the routes of the customer pages: the list itself, and the pages for statuses, kinds
 * and categories under `/resources/customer`. The bare `/resources` leads to the list. Statuses
 * and kinds ask for the `admin` permission, while categories and the list name none.
 */
import { defineApp } from '@/core/router/app-module'

/** They are in the menu of the shared resources. */
export const customers = defineApp({
  key: 'shared_app',
  name: 'shared.customers',
  icon: 'address-book',
  routes: [
    { path: '/resources', redirect: 'resources_customers' },
    {
      path: '/resources/customers',
      name: 'resources_customers',
      title: 'shared.companies',
      // Pages are imported inside functions, so their code is loaded only when somebody needs it.
      page: () => import('./pages/CustomersPage.vue'),
    },
    {
      path: '/resources/customer',
      children: [
        {
          path: 'statuses',
          name: 'resources_customer_statuses',
          title: 'shared.customer_statuses',
          permissions: ['admin'],
          page: () => import('./pages/CustomerStatusesPage.vue'),
        },
        {
          path: 'kinds',
          name: 'resources_customer_kinds',
          title: 'shared.customer_kinds',
          permissions: ['admin'],
          page: () => import('./pages/CustomerKindsPage.vue'),
        },
        {
          path: 'categories',
          name: 'resources_customer_categories',
          title: 'shared.categories',
          page: () => import('./pages/CustomerCategoriesPage.vue'),
        },
      ],
    },
  ],
})
