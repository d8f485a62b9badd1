/*
 * Defines the pages for attendance orders and loan orders, each with a view permission of its own
 * and a component imported on demand.
 */
import type { AppRoute } from '@/core/router/app-module'

export const orderPages: AppRoute[] = [
  {
    path: 'orders/attendances',
    name: 'hr_orders_attendances',
    title: 'hr.attendance_orders',
    permissions: ['hr_view_attendance_orders'],
    page: () => import('./AttendanceOrdersPage.vue'),
  },
  {
    path: 'orders/loans',
    name: 'hr_orders_loans',
    title: 'hr.loan_orders',
    permissions: ['hr_view_loan_orders'],
    page: () => import('./LoanOrdersPage.vue'),
  },
]
