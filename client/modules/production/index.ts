import { defineApp } from '@/core/router/app-module'

export const production = defineApp({
  key: 'prod_app',
  name: 'prod.app_name',
  icon: 'industry',
  group: 'erp',
  display_apps: ['prod'],
  routes: [],
})
