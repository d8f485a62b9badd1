/*
 * Registers smart forms as an app with its routes and menu, and adds an action to the rows of the
 * customer panel. Pages and the dialog are imported on demand, so loading this module doesn't load
 * them. Menu entries use the names of routes as their keys, so a route that is renamed has to be
 * renamed in the menu too.
 */
import type { PermissionKey } from '@contract/apps'
import { defineApp } from '@/core/router/app-module'
import { extendCustomerPanel } from '@/modules/customers/panel'

/**
 * Creating and editing share this page. Only the edit path carries a formId, which is what tells
 * the two apart in the address.
 */
const editor = () => import('./pages/FormEditorPage.vue')

/**
 * Kept as lists because the menu and the customer action below both spread them; a change here
 * affects both places.
 */
const readsSubmissions: PermissionKey[] = ['sfs_view_submissions', 'sfs_view_submissions_all']
const readsForms: PermissionKey[] = ['sfs_view_forms', 'sfs_view_forms_all']

export const smartForms = defineApp({
  key: 'sfs_app',
  name: 'apps.sfs',
  icon: 'clipboard-list',
  group: 'other',
  display_apps: ['sfs'],
  routes: [
    {
      path: '/sfs',
      name: 'sfs_app',
      children: [
        {
          path: 'forms',
          children: [
            { path: '', name: 'sfs_forms', title: 'sfs.forms', page: () => import('./pages/FormsPage.vue') },
            {
              path: 'create',
              name: 'sfs_forms_create',
              title: 'sfs.create_new_form',
              layoutOptions: { sidebar: false },
              page: editor,
            },
            {
              path: 'edit/:formId',
              name: 'sfs_forms_edit',
              title: 'sfs.update_form',
              layoutOptions: { sidebar: false },
              page: editor,
            },
            {
              path: 'submission/:formSlug',
              name: 'sfs_forms_submission',
              title: 'sfs.form',
              layout: 'sfs-submission',
              requiresAuth: false,
              // This route needs no login and has a layout of its own, so the page can't count on
              // a logged-in member. It finds its form by the slug, unlike the editor, which gets
              // an id.
              page: () => import('./pages/SubmissionPage.vue'),
            },
          ],
        },
        {
          path: 'submissions',
          name: 'sfs_submissions',
          title: 'sfs.submissions',
          page: () => import('./pages/SubmissionsPage.vue'),
        },
        {
          path: 'reports',
          name: 'sfs_reports',
          children: [
            {
              path: 'overview',
              name: 'sfs_reports_overview',
              title: 'sfs.submissions',
              // The parent route has no page itself; the reports are its two children, and the
              // menu repeats this nesting.
              page: () => import('./pages/OverviewReport.vue'),
            },
            {
              path: 'form-summary',
              name: 'sfs_reports_form_summary',
              title: 'sfs.form_summary',
              page: () => import('./pages/FormSummaryReport.vue'),
            },
          ],
        },
      ],
    },
  ],
  menu: [
    {
      key: 'sfs_forms',
      label: 'sfs.forms',
      icon: 'clipboard-list',
      permissions: [...readsForms, ...readsSubmissions, 'sfs_view_reports'],
    },
    { key: 'sfs_submissions', label: 'sfs.submissions', icon: 'inbox', permissions: readsSubmissions },
    {
      key: 'sfs_reports',
      label: 'shared.reports',
      icon: 'chart-bar',
      permissions: ['sfs_view_reports'],
      children: [
        { key: 'sfs_reports_overview', label: 'shared.overview' },
        { key: 'sfs_reports_form_summary', label: 'sfs.reports_form_summary' },
      ],
    },
  ],
})

// Runs as a side effect of importing this module, so the customer panel has the action only once
// the import has happened.
extendCustomerPanel({
  rowActions: [
    {
      label: 'sfs.form_submission',
      icon: 'la-clipboard-list',
      order: 45,
      // Both conditions must hold: the sfs app has to be in use, and the member needs rights to
      // forms or submissions. The checks arrive as arguments, so no store is read here.
      shown: ({ $worksIn, $can }) => $worksIn('sfs') && $can(...readsForms, ...readsSubmissions),
      dialog: () => import('./submissions/CustomerSubmission.vue'),
      size: 'large',
    },
  ],
})
