/*
 * Declares the real estate app with its routes, its menu and its reports. The table of reports
 * goes through reportPages, which gives back both the routes and the menu entry that the app
 * includes below.
 */
import { viewingKeys } from '@contract/real-estates'
import { defineApp } from '@/core/router/app-module'
import { reportPages } from '@/core/router/report-pages'

/**
 * The second argument holds the right for the reports in general. A report written as a pair, such
 * as member-call-item-stats, names another right in its own options.
 */
const reports = reportPages(
  'real_estates',
  { can: 'real_estates_view_reports' },
  {
    'item-statistics': () => import('./reports/RealEstateItemStatisticsReport.vue'),
    'member-call-item-stats': [
      () => import('./reports/RealEstateMemberCallItemStatsReport.vue'),
      { can: 'crm_view_reports' },
    ],
    'item-project-stats': () => import('./reports/RealEstateItemProjectStatsReport.vue'),
  },
)

/**
 * Both redirects use the name of the projects route, and the menu keys equal the route names, so a
 * renamed route has to change there too.
 */
export const realEstates = defineApp({
  key: 'real_estates_app',
  name: 'real_estates.app_name',
  icon: 'building',
  group: 'other',
  display_apps: ['real_estates'],
  routes: [
    {
      path: '/real-estates',
      children: [
        { path: '', name: 'real_estates_app', redirect: 'real_estates_projects' },
        { path: 'resources', name: 'real_estates_resources', redirect: 'real_estates_projects' },
        {
          path: 'projects',
          name: 'real_estates_projects',
          title: 'real_estates.projects',
          // The page is imported when this function is called, not when the app is declared.
          page: () => import('./pages/RealEstateProjectsPage.vue'),
        },
        {
          path: 'items',
          name: 'real_estates_items',
          title: 'real_estates.items',
          page: () => import('./pages/RealEstateItemsPage.vue'),
        },
        ...reports.routes,
      ],
    },
  ],
  menu: [
    { key: 'real_estates_projects', label: 'real_estates.projects', icon: 'city', permissions: viewingKeys },
    { key: 'real_estates_items', label: 'real_estates.items', icon: 'home', permissions: viewingKeys },
    reports.menu,
  ],
})
