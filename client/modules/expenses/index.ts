/*
 * Registers the expenses app with its pages and menu. The reports are defined in the CRM module
 * and only get their place under `/expenses` here.
 */
import { defineApp } from '@/core/router/app-module'
import { reportPages } from '@/core/router/report-pages'
import { expensePages } from '@/modules/crm/reports/expenses'

/**
 * Supplies routes and a menu entry, and both must be placed below for the reports to be reachable
 * from the menu.
 */
const reports = reportPages('expenses', { can: 'crm_view_reports' }, expensePages)

export const expenses = defineApp({
  key: 'expenses_app',
  name: 'apps.expenses',
  icon: 'money-bill-wave',
  group: 'crm',
  display_apps: ['expenses'],
  routes: [
    {
      path: '/expenses',
      name: 'expenses_app',
      module_extension: 'expenses',
      children: [
        {
          path: '',
          name: 'expenses_expenses',
          title: 'shared.expenses',
          permissions: ['admin'],
          // The empty path makes this the page of `/expenses` itself.
          page: () => import('./pages/ExpensesPage.vue'),
        },
        {
          path: 'categories',
          name: 'expenses_categories',
          title: 'shared.expense_categories',
          page: () => import('./pages/ExpenseCategoriesPage.vue'),
        },
        ...reports.routes,
      ],
    },
  ],
  menu: [
    { key: 'expenses_expenses', label: 'shared.expenses', icon: 'money-bill-wave' },
    { key: 'expenses_categories', label: 'shared.expense_categories', icon: 'sitemap' },
    reports.menu,
  ],
})
