import { defineApp } from '@/core/router/app-module'

export const orderTracks = defineApp({
  key: 'ot_app',
  name: 'apps.ot',
  icon: 'shipping-fast',
  group: 'other',
  display_apps: ['ot'],
  routes: [],
})
