/*
 * Registers the dashboard page with the permission it asks for, and a menu entry whose key is the
 * route's name.
 */
import type { AppSection } from '@/core/router/app-module'

export const dashboard: AppSection = {
  routes: [
    {
      path: 'dashboard',
      name: 'crm_dashboard',
      title: 'shared.dashboard',
      permissions: ['crm_view_reports'],
      page: () => import('./CrmDashboardPage.vue'),
    },
  ],
  menu: [{ key: 'crm_dashboard', label: 'shared.dashboard', icon: 'tachometer-alt' }],
}
