import { defineApp } from '@/core/router/app-module'

export const education = defineApp({
  key: 'lms_app',
  name: 'lms.app_name',
  icon: 'school',
  group: 'other',
  display_apps: ['lms'],
  routes: [],
})
