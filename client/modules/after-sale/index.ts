import { defineApp } from '@/core/router/app-module'

export const afterSale = defineApp({
  key: 'afs_app',
  name: 'afs.app_name',
  icon: 'headset',
  group: 'other',
  display_apps: ['afs'],
  routes: [],
})
