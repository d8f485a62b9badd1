import { appRegistry } from '@contract/apps'
import { defineApp } from '@/core/router/app-module'

export const crm = defineApp({
  key: 'crm_app',
  name: 'crm.crm',
  icon: 'users-cog',
  group: 'crm',
  display_apps: [appRegistry.CRM.key],
  menu: [{ key: 'crm_location_tracking', label: 'crm.agent_location_tracking', icon: 'map-marker-alt' }],
  routes: [
    {
      path: '/crm',
      children: [
        {
          path: 'location-tracking',
          name: 'crm_location_tracking',
          page: () => import('./pages/LocationTrackingPage.vue'),
        },
        {
          path: 'customer-map/:customer_id',
          name: 'crm_customer_map',
          page: () => import('./pages/CustomerLocationMapPage.vue'),
        },
      ],
    },
  ],
})
