import { defineApp } from '@/core/router/app-module'

export const till = defineApp({
  key: 'pos_app',
  name: 'pos.app_name',
  icon: 'cash-register',
  group: 'erp',
  display_apps: ['pos'],
  routes: [],
})
