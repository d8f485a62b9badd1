import { defineApp } from '@/core/router/app-module'

export const planner = defineApp({
  key: 'opsi_app',
  name: 'apps.opsi',
  icon: 'calendar-alt',
  group: 'other',
  display_apps: ['opsi'],
  routes: [],
})
