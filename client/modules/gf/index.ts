/*
 * Declares a finance app that consists of the dashboard and the reports, with the empty path
 * redirecting to the dashboard.
 */
import { defineApp } from '@/core/router/app-module'
import { dashboard, reports } from './reports'

export const gf = defineApp({
  key: 'gf_app',
  name: 'gf.app_name',
  icon: 'wallet',
  group: 'erp',
  display_apps: ['general-finances'],
  routes: [
    {
      path: '/general-finances',
      name: 'gf_app_root',
      children: [{ path: '', name: 'gf_app', redirect: 'gf_dashboard' }, dashboard.route, ...reports.routes],
    },
  ],
  menu: [dashboard.entry, reports.menu],
})
