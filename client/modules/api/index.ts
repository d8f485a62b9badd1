import { defineApp } from '@/core/router/app-module'

/** At the bottom of the sidebar, next to the settings. */
export const api = defineApp({
  key: 'api_app',
  name: 'settings.api',
  icon: 'plug',
  routes: [
    {
      path: '/settings/api',
      name: 'api_settings',
      title: 'settings.api_settings',
      module: undefined,
      permissions: ['superAdmin'],
      page: () => import('./pages/ApiSettings.vue'),
    },
  ],
})
