/*
 * Keeps the expense pages in a table of their own, so that they can be registered in more than one
 * app, and builds the CRM group from that table. The table holds only pages and titles, while the
 * name, label and icon of the group are given separately.
 */
import type { reportPages } from '@/core/router/report-pages'
import { reportGroup } from '../group'

/** The expenses app has these pages too. */
export const expensePages: Parameters<typeof reportPages>[2] = {
  'expense-categories': [() => import('./CrmExpenseCategoriesReport.vue'), { title: 'crm.reports_expense_categories' }],
  'expense-subcategories': [
    () => import('./CrmExpenseSubCategoriesReport.vue'),
    { title: 'crm.reports_expense_subcategories' },
  ],
  'expense-customers': [() => import('./CrmExpenseCustomersReport.vue'), { title: 'crm.reports_expense_customers' }],
  'expense-members': [() => import('./CrmExpenseMembersReport.vue'), { title: 'crm.reports_expense_members' }],
  'expense-categories-yearly': [
    () => import('./CrmExpenseCategoriesYearlyReport.vue'),
    { title: 'crm.reports_expense_categories_yearly' },
  ],
  'expense-members-yearly': [
    () => import('./CrmExpenseMembersYearlyReport.vue'),
    { title: 'crm.reports_expense_members_yearly' },
  ],
}

/**
 * The monthly statistics are added here and are not in `expensePages`, so whoever uses that table
 * does not get them.
 */
export const expenseReports = reportGroup('expenses', 'shared.expenses', 'money-bill-wave', {
  ...expensePages,
  'expenses-monthly-stats': () => import('./CrmExpenseMonthlyStatsReport.vue'),
})
