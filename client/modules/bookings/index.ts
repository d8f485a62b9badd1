import { defineApp } from '@/core/router/app-module'

export const bookings = defineApp({
  key: 'pbs_app',
  name: 'pbs.app_name',
  icon: 'calendar-check',
  group: 'other',
  display_apps: ['pbs'],
  routes: [],
})
