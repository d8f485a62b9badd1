import { defineApp } from '@/core/router/app-module'

export const hr = defineApp({
  key: 'hr_app',
  name: 'hr.app_name',
  icon: 'users',
  group: 'erp',
  display_apps: ['human-resources'],
  routes: [],
})
