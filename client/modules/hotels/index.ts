import { defineApp } from '@/core/router/app-module'

export const hotels = defineApp({
  key: 'hms_app',
  name: 'hms.app_name',
  icon: 'hotel',
  group: 'crm',
  display_apps: ['hms'],
  routes: [],
})
