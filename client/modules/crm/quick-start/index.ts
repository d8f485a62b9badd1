/*
 * Adds the quick start page as a section with one route and one menu entry.
 */
import type { AppSection } from '@/core/router/app-module'

export const quickStart: AppSection = {
  routes: [
    {
      path: 'quick-start',
      name: 'crm_quick_start',
      title: 'crm.quick_start',
      page: () => import('./CrmQuickStartPage.vue'),
    },
  ],
  menu: [{ key: 'crm_quick_start', label: 'crm.quick_start', icon: 'rocket' }],
}
