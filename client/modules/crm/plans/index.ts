/*
 * Registers the pages for action plans and customer classes from one table. Routes and menu
 * entries are both made from its rows, so their names and order can't drift apart.
 */
import type { AppSection } from '@/core/router/app-module'

/**
 * Each row is path, name, title and page. Without `as const` the rows would be plain arrays, and
 * each value would have the type string or function.
 */
const pages = [
  [
    'action-plans/monthly-slots',
    'crm_action_plans_monthly_slots',
    'crm.monthly_planned_visits',
    () => import('./MonthlySlotsPage.vue'),
  ],
  [
    'action-plans/customers',
    'crm_action_plans_customers',
    'crm.action_plans_customers',
    () => import('./PlanCustomersPage.vue'),
  ],
  [
    'action-plans/calendar',
    'crm_action_plans_calendar',
    'crm.planned_visits_calendar',
    () => import('./PlansCalendarPage.vue'),
  ],
  ['customer-classes', 'crm_customer_classes', 'shared.customer_class', () => import('./CrmCustomerClassesPage.vue')],
] as const

export const plans: AppSection = {
  routes: pages.map(([path, name, title, page]) => ({ path, name, title, page })),
  menu: [
    {
      key: 'crm_action_plans_group',
      label: 'crm.action_plans',
      icon: 'route',
      children: pages.map(([, key, label]) => ({ key, label })),
    },
  ],
}
