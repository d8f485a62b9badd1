import { defineApp } from '@/core/router/app-module'

const page = () => import('./pages/AppSettingsPage.vue')

/** The sidebar links to these pages at its foot, so the app has no menu of its own. */
export const settings = defineApp({
  key: 'settings_app',
  name: 'settings.settings',
  icon: 'cog',
  routes: [
    {
      path: '/settings',
      module: undefined,
      children: [
        { path: '', name: 'app_settings', title: 'settings.app_settings', page },
        { path: ':groupName', name: 'app_settings_group', title: 'settings.app_settings', page },
      ],
    },
  ],
})
