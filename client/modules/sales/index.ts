/*
 * Registers the routes of the sales orders, the sales offers and the transaction chains under one
 * app key, with a title key for each page. The orders route also names the permission for its
 * page.
 */
import { defineApp } from '@/core/router/app-module'

/** These pages stand in the menu of the shared resources. */
export const sales = defineApp({
  key: 'shared_app',
  name: 'shared.resources',
  icon: 'layer-group',
  routes: [
    {
      path: '/resources/sales',
      children: [
        {
          path: 'orders',
          name: 'resources_sales_orders',
          title: 'shared.sales_orders',
          permissions: ['common_sales_orders_view'],
          // The import runs inside a function, so loading the routes does not load the page
          // component with them.
          page: () => import('./pages/SalesOrdersPage.vue'),
        },
        {
          path: 'offers',
          name: 'resources_sales_offers',
          title: 'shared.sales_offers',
          page: () => import('./pages/SalesOffersPage.vue'),
        },
      ],
    },
    {
      path: '/core/transaction-chains',
      name: 'core_transaction_chains',
      title: 'shared.transaction_chains',
      page: () => import('./pages/TransactionChainsPage.vue'),
    },
  ],
})
