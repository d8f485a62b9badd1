import { appRegistry } from '@contract/apps'
import { defineApp, type AppRoute } from '@/core/router/app-module'
import { attendancePages } from './attendance'
import { contractPages } from './contracts'
import { custodyPages } from './custodies'
import { employeePages } from './employees'
import { jobPages } from './jobs'
import { menu } from './menu'
import { orderPages } from './orders'
import { organizationPages } from './organization'
import { ratingPages } from './ratings'
import { reports } from './reports'
import { salaryPages } from './salaries'

/** Each part of the app has its pages in its own folder. Their order in the menu is defined in `menu.ts`. */
// prettier-ignore
const pages: AppRoute[][] = [
  employeePages,
  organizationPages,
  jobPages,
  salaryPages,
  orderPages,
  contractPages,
  custodyPages,
  attendancePages,
  reports.routes,
  ratingPages,
]

export const hr = defineApp({
  key: 'hr_app',
  name: 'hr.app_name',
  icon: 'users',
  group: 'erp',
  display_apps: [appRegistry.HR.key],
  routes: [{ path: '/hr', children: pages.flat() }],
  menu,
  settingsTabs: [{ name: 'hr', label: 'hr.app_name', page: () => import('./HrSettingsTab.vue') }],
})
