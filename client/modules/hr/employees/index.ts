/*
 * Defines the route of the employee list, guarded by its view permission.
 */
import type { AppRoute } from '@/core/router/app-module'

export const employeePages: AppRoute[] = [
  {
    path: 'employees',
    name: 'hr_employees',
    title: 'hr.employees',
    permissions: ['hr_view_employees'],
    page: () => import('./EmployeesPage.vue'),
  },
]
