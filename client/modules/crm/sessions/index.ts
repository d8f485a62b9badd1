/*
 * Describes the section for session plans and consumables: its routes, whose pages are imported
 * when needed, and its menu group. The children of the menu have the `name` of a route as their
 * `key`, so a rename has to change both.
 */
import type { AppSection } from '@/core/router/app-module'

export const sessions: AppSection = {
  routes: [
    {
      path: 'sessions/plans',
      name: 'crm_session_plans',
      title: 'crm.sessions_plans',
      page: () => import('./CrmSessionPlansPage.vue'),
    },
    {
      path: 'sessions/consumables',
      name: 'crm_consumables',
      title: 'crm.consumables',
      page: () => import('./CrmConsumablesPage.vue'),
    },
  ],
  menu: [
    {
      key: 'crm_sessions_group',
      label: 'crm.sessions',
      icon: 'clipboard-list',
      children: [
        { key: 'crm_session_plans', label: 'crm.sessions_plans' },
        { key: 'crm_consumables', label: 'crm.consumables' },
      ],
    },
  ],
}
