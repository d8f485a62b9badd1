/*
 * Lists the salary routes of the `hr` app as plain data: path, route name, title key, permissions
 * and a loader. Each route names its own permission, and a page's component loads only when its
 * `page` function is called.
 */
import type { AppRoute } from '@/core/router/app-module'

export const salaryPages: AppRoute[] = [
  {
    path: 'salaries',
    name: 'hr_salaries',
    title: 'hr.salaries',
    permissions: ['hr_view_employee_salaries'],
    page: () => import('./SalariesPage.vue'),
  },
  {
    path: 'employee-penalties',
    name: 'hr_employee_penalties',
    title: 'hr.employee_penalties',
    permissions: ['hr_view_salary_penalties'],
    page: () => import('./PenaltiesPage.vue'),
  },
  {
    path: 'salary-items',
    name: 'hr_salary_items',
    title: 'hr.salary_items',
    permissions: ['admin'],
    page: () => import('./SalaryItemsPage.vue'),
  },
  {
    path: 'tax-groups',
    name: 'hr_salaries_tax_groups',
    title: 'hr.salary_tax_groups',
    permissions: ['hr_view_salary_tax_groups'],
    page: () => import('./TaxGroupsPage.vue'),
  },
]
