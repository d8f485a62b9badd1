/*
 * Registers the location tracking page and the map of one customer. The map has no menu entry,
 * because its path needs a `customer_id`.
 */
import type { AppSection } from '@/core/router/app-module'

export const locations: AppSection = {
  routes: [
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
  menu: [{ key: 'crm_location_tracking', label: 'crm.agent_location_tracking', icon: 'map-marker-alt' }],
}
