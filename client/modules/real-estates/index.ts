import { defineApp } from '@/core/router/app-module'

export const realEstates = defineApp({
  key: 'real_estates_app',
  name: 'real_estates.app_name',
  icon: 'building',
  group: 'other',
  display_apps: ['real_estates'],
  routes: [],
})
