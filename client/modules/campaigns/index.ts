/*
 * Declares the campaigns app with its list, its form and a menu entry that leads to the list by
 * its route name. The view permissions stand on the parent route, and creating asks for a further
 * one.
 */
import { appRegistry } from '@contract/apps'
import { defineApp } from '@/core/router/app-module'

/**
 * Creating and editing share this page. The `campaign_id` parameter, present only when editing,
 * tells them apart.
 */
const formPage = () => import('./pages/EmsCampaignFormPage.vue')

export const campaigns = defineApp({
  key: 'ems_app',
  name: 'shared.ems_app',
  icon: 'envelope-open-text',
  group: 'crm',
  display_apps: [appRegistry.Ems.key],
  menu: [{ key: 'ems_campaigns', label: 'ems.campaigns', icon: 'mail-bulk' }],
  routes: [
    {
      path: '/ems',
      name: 'ems_app',
      permissions: ['ems_view_campaigns', 'ems_view_campaigns_all'],
      children: [
        {
          path: 'campaigns',
          name: 'ems_campaigns',
          title: 'ems.campaigns',
          page: () => import('./pages/EmsCampaignsPage.vue'),
        },
        {
          path: '/form',
          name: 'ems_campaigns_create',
          title: 'ems.create_campaign',
          permissions: ['ems_create_campaigns'],
          page: formPage,
        },
        { path: '/form/:campaign_id', name: 'ems_campaigns_edit', title: 'ems.update_campaign', page: formPage },
      ],
    },
  ],
})
