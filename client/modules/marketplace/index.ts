import { defineApp } from '@/core/router/app-module'

export const marketplace = defineApp({
  key: 'ecom_app',
  name: 'ecom.app_name',
  icon: 'store-alt',
  group: 'other',
  display_apps: ['ecom'],
  routes: [],
})
