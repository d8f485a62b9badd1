/*
 * Registers the social media app with its routes and its menu. The bare `/social-media` path
 * redirects to the dashboard. The menu key equals the name of the conversations route, so the two
 * have to be renamed together. The pages are given as import functions and are not loaded along
 * with this module.
 */
import { appRegistry } from '@contract/apps'
import { defineApp } from '@/core/router/app-module'

export const socialMedia = defineApp({
  key: 'social_media_app',
  name: 'social_media.app_name',
  icon: 'comments',
  group: 'crm',
  display_apps: [appRegistry.SocialMedia.key],
  menu: [{ key: 'social_media_conversations', label: 'social_media.conversations', icon: 'comments' }],
  routes: [
    {
      path: '/social-media',
      layoutFooter: false,
      children: [
        { path: '', name: 'social_media_app', redirect: 'social_media_dashboard' },
        {
          path: 'dashboard',
          name: 'social_media_dashboard',
          title: 'social_media.app_name',
          page: () => import('./pages/SocialMediaDashboardPage.vue'),
        },
        {
          path: 'conversations',
          name: 'social_media_conversations',
          title: 'social_media.conversations',
          permissions: ['social_media_access_conversations'],
          page: () => import('./pages/ConversationsPage.vue'),
        },
      ],
    },
  ],
})
