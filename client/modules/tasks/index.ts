import { defineApp } from '@/core/router/app-module'

export const tasks = defineApp({
  key: 'tm_app',
  name: 'tm.app_name',
  icon: 'tasks',
  group: 'other',
  display_apps: ['task-management'],
  routes: [],
})
