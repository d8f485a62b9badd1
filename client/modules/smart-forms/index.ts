import { defineApp } from '@/core/router/app-module'

export const smartForms = defineApp({
  key: 'sfs_app',
  name: 'apps.sfs',
  icon: 'clipboard-list',
  group: 'other',
  display_apps: ['sfs'],
  routes: [],
})
