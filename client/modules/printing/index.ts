/*
 * Defines the list of printable templates and the pages to create and edit one, all below one
 * parent path.
 */
import { defineApp } from '@/core/router/app-module'

/** These pages stand in the menu of the shared resources. */
export const printing = defineApp({
  key: 'shared_app',
  name: 'shared.resources',
  icon: 'layer-group',
  routes: [
    {
      path: '/resources/printable-templates',
      children: [
        {
          path: '',
          name: 'resources_printable_templates',
          title: 'shared.printable_templates',
          page: () => import('./pages/PrintableTemplatesPage.vue'),
        },
        {
          path: 'create',
          name: 'resources_printable_templates_create',
          title: 'shared.create_template',
          // Creating and editing use the same component; only the edit route carries a
          // `template_id`, so the page must also work without that parameter.
          page: () => import('./pages/PrintableTemplatePage.vue'),
        },
        {
          path: 'edit/:template_id',
          name: 'resources_printable_templates_edit',
          title: 'shared.updated_template',
          page: () => import('./pages/PrintableTemplatePage.vue'),
        },
      ],
    },
  ],
})
