import { defineApp } from '@/core/router/app-module'

export const website = defineApp({
  key: 'web_app',
  name: 'web.app_name',
  icon: 'globe',
  group: 'other',
  display_apps: ['web'],
  routes: [],
})
