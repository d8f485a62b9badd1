/*
 * Declares the shop's app: its routes, its menu and its settings tab. Importing it also registers
 * where a journal entry that stems from an order leads. Menu entries and journal links find their
 * pages by route name, so a name that changes here must change in those places too.
 */
import { modelClass } from '@contract/models'
import { defineApp } from '@/core/router/app-module'
import { defineJournalSource } from '@/modules/accounting/journal-sources'

// Runs once on import. The parameter must be called `order_id`, as in the path of
// `ecom_orders_view`: for order 15 the link leads to `/ecommerce/orders/view/15`.
defineJournalSource(modelClass.ecomOrder, order_id => ({ name: 'ecom_orders_view', params: { order_id } }))

/**
 * Two routes share the path `/ecommerce`. The first sends the bare address on to the dashboard,
 * and the second carries the pages. An entry that opens a page has the name of its route as key,
 * whereas `ecom_catalog` and `ecom_marketing_group` just gather their children.
 */
export const marketplace = defineApp({
  key: 'ecom_app',
  name: 'ecom.app_name',
  icon: 'store-alt',
  group: 'other',
  display_apps: ['ecom'],
  routes: [
    { path: '/ecommerce', name: 'ecom_app', redirect: 'ecom_dashboard' },
    {
      path: '/ecommerce',
      name: 'ecom_app_root',
      children: [
        {
          path: 'dashboard',
          name: 'ecom_dashboard',
          title: 'shared.dashboard',
          page: () => import('./pages/EComDashboardPage.vue'),
        },
        {
          path: 'catalog/brands',
          name: 'ecom_brands',
          title: 'ecom.brands',
          page: () => import('./pages/EComBrandsPage.vue'),
        },
        {
          path: 'catalog/categories',
          name: 'ecom_categories',
          title: 'shared.categories',
          page: () => import('./pages/EComCategoriesPage.vue'),
        },
        {
          path: 'catalog/slides',
          name: 'ecom_slides',
          title: 'ecom.slides',
          page: () => import('./pages/EComSlidesPage.vue'),
        },
        {
          path: 'products',
          name: 'ecom_products',
          title: 'ecom.products',
          page: () => import('./pages/EComProductsPage.vue'),
        },
        {
          path: 'products/create',
          name: 'ecom_products_create',
          // Creating and editing use the same page. Here the route has no `product_id`, and that
          // is what tells the two apart in the parameters.
          page: () => import('./pages/EComProductFormPage.vue'),
        },
        {
          path: 'products/edit/:product_id',
          name: 'ecom_products_edit',
          page: () => import('./pages/EComProductFormPage.vue'),
        },
        { path: 'orders', name: 'ecom_orders', title: 'ecom.orders', page: () => import('./pages/EComOrdersPage.vue') },
        {
          path: 'orders/view/:order_id',
          name: 'ecom_orders_view',
          title: 'ecom.order_x_details',
          // Links from the journal arrive here as well as those from within the shop.
          page: () => import('./pages/EComOrderViewPage.vue'),
        },
        {
          path: 'marketing/coupons',
          name: 'ecom_marketing_coupons',
          title: 'ecom.coupons',
          page: () => import('./pages/EComCouponsPage.vue'),
        },
      ],
    },
  ],
  // The pages require no right themselves. Each entry names the one without which the server refuses the page.
  menu: [
    {
      key: 'ecom_dashboard',
      label: 'shared.dashboard',
      icon: 'tachometer-alt',
      permissions: ['ecom_view_reports'],
    },
    {
      key: 'ecom_catalog',
      label: 'ecom.catalog',
      icon: 'tags',
      children: [
        { key: 'ecom_brands', label: 'ecom.brands', permissions: ['ecom_view_brands'] },
        { key: 'ecom_categories', label: 'shared.categories', permissions: ['ecom_view_categories'] },
        { key: 'ecom_slides', label: 'ecom.slides', permissions: ['ecom_view_slides'] },
      ],
    },
    { key: 'ecom_products', label: 'shared.products', icon: 'box', permissions: ['ecom_view_products'] },
    { key: 'ecom_orders', label: 'ecom.orders', icon: 'shopping-cart', permissions: ['ecom_view_orders'] },
    {
      key: 'ecom_marketing_group',
      label: 'ecom.marketing',
      icon: 'bullhorn',
      children: [{ key: 'ecom_marketing_coupons', label: 'ecom.coupons', permissions: ['ecom_view_coupons'] }],
    },
  ],
  settingsTabs: [{ name: 'ecom', label: 'ecom.app_name', page: () => import('./components/EComSettingsTab.vue') }],
})
