/*
 * Lists the pages for employee custodies and for custody properties. The second names the
 * permission admin in place of an hr one.
 */
import type { AppRoute } from '@/core/router/app-module'

export const custodyPages: AppRoute[] = [
  {
    path: 'custodies',
    name: 'hr_custodies',
    title: 'hr.employee_custodies',
    permissions: ['hr_view_employee_custodies'],
    page: () => import('./CustodiesPage.vue'),
  },
  {
    path: 'custody-properties',
    name: 'hr_custody_properties',
    title: 'hr.custody_properties',
    permissions: ['admin'],
    page: () => import('./CustodyPropertiesPage.vue'),
  },
]
