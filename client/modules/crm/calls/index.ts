/*
 * Contributes the pages for customers, calls, follow-up actions and meeting rooms as two sections,
 * each with its routes and matching menu entries. Importing the module also has an effect of its
 * own: it adds a filter by call result to the customer panel.
 */
import { callResultOptions } from '@contract/crm'
import type { AppSection } from '@/core/router/app-module'
import { extendCustomerPanel } from '@/modules/customers/panel'

export const calls: AppSection = {
  routes: [
    {
      path: 'customers',
      name: 'crm_companies',
      title: 'shared.companies',
      page: () => import('../pages/CrmCustomersPage.vue'),
    },
    {
      path: 'customers/:customerId/calls',
      name: 'crm_customer_calls',
      title: 'crm.calls',
      page: () => import('./CustomerCallsPage.vue'),
    },
    {
      path: 'calls',
      // This route has no name because it is only the frame for its four children. The child with
      // the empty path is what opens at `calls` itself, so links use the name `crm_calls`. The
      // `tabId` values 0 to 3 number the children in order.
      page: () => import('./CallsLayout.vue'),
      children: [
        { path: '', name: 'crm_calls', title: 'crm.sales_pipelines', tabId: 0, page: () => import('./CallsPage.vue') },
        {
          path: 'unanswered',
          name: 'crm_unanswered_comments_calls',
          title: 'crm.unanswered_sales_pipelines',
          tabId: 1,
          page: () => import('./UnansweredCallsPage.vue'),
        },
        {
          path: 'scheduled',
          name: 'crm_scheduled_actions',
          title: 'shared.scheduled_actions',
          tabId: 2,
          page: () => import('../follow-ups/ScheduledActionsPage.vue'),
        },
        {
          path: 'delayed',
          name: 'crm_delayed_actions',
          title: 'shared.delayed_actions',
          tabId: 3,
          page: () => import('../follow-ups/DelayedActionsPage.vue'),
        },
      ],
    },
    {
      path: 'dated-actions',
      name: 'crm_dated_actions',
      title: 'shared.dated-actions',
      // Dated actions stand beside the `calls` route and not inside it, so they appear without its
      // layout, have no `tabId` and get a menu entry of their own.
      page: () => import('../follow-ups/DatedActionsPage.vue'),
    },
  ],
  menu: [
    { key: 'crm_companies', label: 'crm.clients', icon: 'building' },
    { key: 'crm_calls', label: 'crm.sales_pipelines', icon: 'phone' },
    { key: 'crm_dated_actions', label: 'shared.dated-actions', icon: 'calendar-alt' },
  ],
}

export const meetingRooms: AppSection = {
  routes: [
    {
      path: 'meeting-rooms',
      name: 'crm_meeting_rooms',
      title: 'crm.meeting_rooms',
      page: () => import('./MeetingRoomsPage.vue'),
    },
  ],
  menu: [{ key: 'crm_meeting_rooms', label: 'crm.meeting_rooms', icon: 'door-open' }],
}

/**
 * `flatMap` drops options without a value and narrows the type in one step, so no cast is needed
 * here.
 */
const selectable = callResultOptions.flatMap(({ label, value }) => (value ? { label, value } : []))

// Runs once, when this module is first evaluated. The panel lacks the result filter until then.
extendCustomerPanel({
  filters: [
    () => [
      { name: 'result', type: 'select', options: { label: 'crm.result', selectable, select: { filterable: true } } },
    ],
  ],
})
