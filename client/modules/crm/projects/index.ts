/*
 * Registers the project list as a section with one lazily loaded page and its menu entry.
 */
import type { AppSection } from '@/core/router/app-module'

export const projects: AppSection = {
  routes: [{ path: 'projects', name: 'crm_projects', page: () => import('./CrmProjectsPage.vue') }],
  menu: [{ key: 'crm_projects', label: 'crm.projects', icon: 'project-diagram' }],
}
