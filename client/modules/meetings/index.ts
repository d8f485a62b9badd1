/*
 * Declares two apps around meetings and adds an action to the lists of customers. The first app
 * has pages for customers in their portal and one for members, and the second has a page that
 * opens without signing in. The row action links the two sides, as members use it to make links
 * for visitors.
 */
import { defineApp } from '@/core/router/app-module'
import { extendCustomerPanel } from '@/modules/customers/panel'

export const customerPortal = defineApp({
  key: 'ciu',
  name: 'apps.content',
  icon: 'star',
  group: 'other',
  routes: [
    {
      path: '/ciu',
      name: 'customer_internal_user',
      children: [
        {
          path: 'meetings',
          name: 'ciu_customer_meetings_parent',
          title: 'shared.customer_meetings',
          children: [
            { path: '', name: 'ciu_customer_meetings', page: () => import('./pages/CustomerPortalMeetingsPage.vue') },
            {
              path: 'view/:meeting_id',
              name: 'ciu_customer_meeting_view',
              title: 'shared.view_meeting',
              // The parent repeats no page of its own: the list has the empty path, and this one
              // stands beside it.
              page: () => import('./pages/CustomerMeetingPage.vue'),
            },
          ],
        },
      ],
    },
    // Stands in the menu of the shared resources, where members arrange their meetings.
    {
      path: '/resources/customer/meetings',
      name: 'resources_customer_meetings',
      module: 'shared_app',
      title: 'shared.customer_meetings',
      // `module` places the route in another app than the one that declares it.
      page: () => import('./pages/CustomerMeetingsPage.vue'),
    },
  ],
  customerMenu: [{ key: 'ciu_customer_meetings', label: 'shared.my_meetings', icon: 'handshake' }],
})

/** The only page is for visitors. Members create links to it in any list of customers. */
export const appointments = defineApp({
  key: 'appointments',
  name: 'appointments.app_name',
  icon: 'calendar-check',
  routes: [
    {
      path: '/schedule-meeting',
      name: 'appointments_app',
      layout: 'appointment-schedule',
      requiresAuth: false,
      children: [
        { path: '', name: 'appointment_schedule_void', redirect: 'home' },
        {
          path: 'view/:meeting_id',
          name: 'appointment_schedule',
          title: 'appointments.app_name',
          page: () => import('./pages/AppointmentSchedulePage.vue'),
        },
      ],
    },
  ],
})

extendCustomerPanel({
  rowActions: [
    {
      label: 'appointments.create_meeting_link',
      title: 'appointments.meeting_link',
      icon: 'la-calendar-plus',
      order: 40,
      // The action is hidden from whoever doesn't work in the `appointments` app.
      shown: ({ $worksIn }) => $worksIn('appointments'),
      dialog: () => import('./components/MeetingLink.vue'),
    },
  ],
})
