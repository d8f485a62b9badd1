/*
 * Routes for departments, branches and the organization structure, with components imported on
 * demand. Departments and the structure each name a permission, while the branches route names
 * none.
 */
import type { AppRoute } from '@/core/router/app-module'

export const organizationPages: AppRoute[] = [
  {
    path: 'departments',
    name: 'hr_departments',
    title: 'hr.departments',
    permissions: ['hr_view_departments'],
    page: () => import('./DepartmentsPage.vue'),
  },
  { path: 'branches', name: 'hr_branches', title: 'hr.branches', page: () => import('./BranchesPage.vue') },
  {
    path: 'organization-structure',
    name: 'hr_organization_structure',
    title: 'hr.organization_structure',
    permissions: ['team_update_other_members'],
    page: () => import('./OrganizationStructurePage.vue'),
  },
]
