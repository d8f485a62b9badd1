import { defineApp } from '@/core/router/app-module'

export const helpDesk = defineApp({
  key: 'hd_app',
  name: 'apps.hd',
  icon: 'life-ring',
  group: 'crm',
  display_apps: ['hd'],
  routes: [],
})
