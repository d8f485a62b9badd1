/*
 * Declares the assets app, with the asset list and one report. The empty path below /ams only
 * redirects to the list, so the route named ams_app leads there. The report is described once, and
 * reportPages makes both its routes and its menu entry.
 */
import { defineApp } from '@/core/router/app-module'
import { reportPages } from '@/core/router/report-pages'

const reports = reportPages(
  'ams',
  { can: 'ams_view_reports' },
  { assets: () => import('./reports/AmsAssetsReport.vue') },
)

export const assets = defineApp({
  key: 'ams_app',
  name: 'apps.ams',
  icon: 'building',
  group: 'other',
  display_apps: ['ams'],
  routes: [
    {
      path: '/ams',
      children: [
        { path: '', name: 'ams_app', redirect: 'ams_assets' },
        {
          path: 'assets',
          name: 'ams_assets',
          title: 'ams.assets',
          permissions: ['ams_assets_view', 'ams_assets_view_all'],
          page: () => import('./pages/AmsAssetsPage.vue'),
        },
        ...reports.routes,
      ],
    },
  ],
  menu: [{ key: 'ams_assets', label: 'ams.assets', icon: 'building' }, reports.menu],
})
