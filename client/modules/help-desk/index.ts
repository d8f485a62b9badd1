/*
 * Declares the help desk with two separate areas: `/hd/members` for the staff, with tickets,
 * labels, categories and reports, and `/hd/users` for customers, with their own tickets. Each area
 * has its own menu, `menu` and `customerMenu`. The menu keys equal route names, so the two must be
 * changed together. Pages are imported by functions, which delays loading their code until it is
 * asked for.
 */
import { defineApp } from '@/core/router/app-module'

/**
 * Route names carry the area, as in `hd_members_tickets` and `hd_users_tickets`, because both
 * areas have a path called `tickets`.
 */
export const helpDesk = defineApp({
  key: 'hd_app',
  name: 'apps.hd',
  icon: 'headphones',
  group: 'crm',
  display_apps: ['hd'],
  routes: [
    {
      path: '/hd',
      name: 'hd_app',
      children: [
        {
          path: 'members',
          name: 'hd_members',
          children: [
            {
              path: 'tickets',
              name: 'hd_members_tickets',
              title: 'hd.tickets',
              page: () => import('./pages/TicketsPage.vue'),
            },
            {
              path: 'labels',
              name: 'hd_members_labels',
              title: 'hd.labels',
              // The label field in the ticket form refers to this route by its name.
              page: () => import('./pages/LabelsPage.vue'),
            },
            {
              path: 'categories',
              name: 'hd_members_categories',
              title: 'hd.categories',
              // The category field refers to this route in the same way.
              page: () => import('./pages/CategoriesPage.vue'),
            },
            {
              path: 'reports',
              name: 'hd_members_reports',
              children: [
                {
                  path: 'overview',
                  name: 'hd_members_reports_overview',
                  title: 'hd.reports_overview',
                  // The nested paths add up to `/hd/members/reports/overview`. The menu repeats
                  // this nesting, with `hd_view_reports` set on the parent entry.
                  page: () => import('./pages/OverviewReport.vue'),
                },
                {
                  path: 'member-statistics',
                  name: 'hd_members_reports_member_statistics',
                  title: 'hd.reports_member_statistics',
                  page: () => import('./pages/MemberStatisticsReport.vue'),
                },
              ],
            },
          ],
        },
        {
          path: 'users',
          name: 'hd_users',
          children: [
            {
              path: 'tickets',
              name: 'hd_users_tickets_root',
              children: [
                {
                  path: '',
                  name: 'hd_users_tickets',
                  title: 'hd.tickets',
                  // The page sits on the empty child path, so it opens at `/hd/users/tickets`. The
                  // parent is named with `_root` to leave the plain name to this route, which is
                  // the one the customer menu uses.
                  page: () => import('./pages/PortalTicketsPage.vue'),
                },
              ],
            },
          ],
        },
      ],
    },
  ],
  menu: [
    { key: 'hd_members_tickets', label: 'hd.tickets', icon: 'ticket-alt', permissions: ['hd_view_tickets'] },
    { key: 'hd_members_labels', label: 'hd.labels', icon: 'tags' },
    { key: 'hd_members_categories', label: 'hd.categories', icon: 'sitemap' },
    {
      key: 'hd_members_reports',
      label: 'shared.reports',
      icon: 'chart-bar',
      permissions: ['hd_view_reports'],
      children: [
        { key: 'hd_members_reports_overview', label: 'hd.reports_overview' },
        { key: 'hd_members_reports_member_statistics', label: 'hd.reports_member_statistics' },
      ],
    },
  ],
  customerMenu: [{ key: 'hd_users_tickets', label: 'hd.my_tickets', icon: 'ticket-alt' }],
})
