/*
 * Assembles the CRM app from its sections. Each brings its own routes and menu entries, and both
 * are flattened in the order of one list. A new section therefore has to be imported and put at
 * its place in that list.
 */
import { appRegistry } from '@contract/apps'
import { calls, meetingRooms } from './calls'
import { complaints } from './complaints'
import { contracts } from './contracts'
import { dashboard } from './dashboard'
import { dial } from './dial'
import { leads } from './leads'
import { locations } from './locations'
import { plans } from './plans'
import { projects } from './projects'
import { quickStart } from './quick-start'
import { customerQuotations } from './quotations'
import { reports } from './reports'
import { sessions } from './sessions'
import { targets } from './targets'
import { defineApp, type AppSection } from '@/core/router/app-module'

/** In the order of the menu. */
// prettier-ignore
const sections: AppSection[] = [
  quickStart,
  dashboard,
  calls,
  dial,
  plans,
  leads,
  customerQuotations,
  contracts,
  sessions,
  targets,
  projects,
  complaints,
  locations,
  meetingRooms,
  reports,
]

/**
 * A section's relative path is joined to `/crm`, so `dashboard` opens at `/crm/dashboard`. Nested
 * menu groups stay whole, since only the outer lists are flattened.
 */
export const crm = defineApp({
  key: 'crm_app',
  name: 'crm.crm',
  icon: 'users-cog',
  group: 'crm',
  display_apps: [appRegistry.CRM.key],
  routes: [{ path: '/crm', module_extension: 'crm', children: sections.flatMap(({ routes }) => routes) }],
  menu: sections.flatMap(({ menu }) => menu),
  settingsTabs: [{ name: 'crm', label: 'crm.app_name', page: () => import('./components/CrmSettingsTab.vue') }],
})
