import { defineApp } from '@/core/router/app-module'

const formPage = () => import('./pages/WebPageFormPage.vue')

export const website = defineApp({
  key: 'web_app',
  name: 'web.app_name',
  icon: 'globe',
  group: 'other',
  display_apps: ['web'],
  menu: [
    { key: 'web_pages', label: 'web.web_pages', icon: 'file-alt' },
    { key: 'web_menus', label: 'web.web_menus', icon: 'sitemap' },
    { key: 'web_theme_colors', label: 'web.theme_colors', icon: 'palette' },
  ],
  routes: [
    {
      path: '/website',
      children: [
        { path: '', name: 'web_app', redirect: 'web_pages' },
        {
          path: 'pages',
          name: 'web_pages_parent',
          children: [
            { path: '', name: 'web_pages', title: 'web.web_pages', page: () => import('./pages/WebPagesPage.vue') },
            { path: 'create', name: 'web_pages_create', title: 'web.create_web_pages', page: formPage },
            { path: 'edit/:page_id', name: 'web_pages_edit', title: 'web.edit_web_pages', page: formPage },
            {
              path: 'web-editor/:page_id',
              name: 'web_pages_web_editor',
              title: 'web.open_web_editor',
              layout: 'web-editor',
              page: () => import('./builder/WebEditor.vue'),
            },
          ],
        },
        {
          path: 'theme/colors',
          name: 'web_theme_colors',
          title: 'web.theme_colors',
          page: () => import('./pages/WebThemeColorsPage.vue'),
        },
        { path: 'menus', name: 'web_menus', title: 'web.web_menus', page: () => import('./pages/WebMenusPage.vue') },
      ],
    },
  ],
})
