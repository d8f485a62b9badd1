/*
 * Registers the task app: its routes below `/tm`, its menu and an additional action in the
 * customer panel. `reportPages` describes the reports once and supplies both their routes and
 * their menu entry, which are then placed into the definition. The customer action is added as a
 * side effect of importing this module, so it exists as soon as the module has been loaded.
 */
import { defineApp } from '@/core/router/app-module'
import { reportPages } from '@/core/router/report-pages'
import { extendCustomerPanel } from '@/modules/customers/panel'

/**
 * The dashboard's menu entry and `can` in `reports/filters.ts` name the same right, so a change of
 * it concerns all three places.
 */
const reports = reportPages(
  'tm',
  { can: 'tm_view_reports' },
  {
    'task-performance': () => import('./reports/TmTaskPerformanceReport.vue'),
    'member-task-performance': () => import('./reports/TmMemberTaskPerformanceReport.vue'),
    'tasks-stats': () => import('./reports/TmTasksStatsReport.vue'),
  },
)

/**
 * The menu keys and the `redirect` values repeat the names of routes. Whoever renames a route has
 * to change them as well.
 */
export const tasks = defineApp({
  key: 'tm_app',
  name: 'tm.app_name',
  icon: 'tasks',
  group: 'other',
  display_apps: ['task-management'],
  routes: [
    {
      path: '/tm',
      children: [
        { path: '', name: 'tm_app', redirect: 'tm_dashboard' },
        {
          path: 'dashboard',
          name: 'tm_dashboard',
          title: 'shared.dashboard',
          // This page lies in the reports folder but is an ordinary route and not one of the pages
          // given to `reportPages`.
          page: () => import('./reports/TmDashboardPage.vue'),
        },
        { path: 'tasks', name: 'tm_tasks', title: 'tm.tasks', page: () => import('./pages/TmRecentProjectsPage.vue') },
        {
          path: 'tasks/view/:task_id',
          name: 'tm_task_view',
          title: 'tm.task_view',
          page: () => import('./pages/TaskView.vue'),
        },
        {
          path: 'tasks/project/:project_id/:view',
          name: 'tm_project_tasks',
          title: 'tm.tasks',
          // The store's `isTaskView` accepts `table` and `board` as views and nothing else.
          page: () => import('./pages/TmProjectTasksPage.vue'),
        },
        {
          path: 'projects',
          name: 'tm_projects',
          title: 'tm.projects',
          page: () => import('./pages/TmProjectsPage.vue'),
        },
        {
          path: 'members',
          name: 'tm_members',
          title: 'tm.members_info',
          page: () => import('./pages/TmMembersPage.vue'),
        },
        {
          path: 'resources',
          children: [
            { path: '', name: 'tm_resources', redirect: 'tm_resources_priorities' },
            {
              path: 'priorities',
              name: 'tm_resources_priorities',
              title: 'shared.priorities',
              // `/tm/resources` itself redirects to this page.
              page: () => import('./pages/TmPrioritiesPage.vue'),
            },
            {
              path: 'statuses',
              name: 'tm_resources_statuses',
              title: 'shared.statuses',
              page: () => import('./pages/TmStatusesPage.vue'),
            },
            {
              path: 'tags',
              name: 'tm_resources_tags',
              title: 'shared.tags',
              page: () => import('./pages/TmTagsPage.vue'),
            },
          ],
        },
        ...reports.routes,
      ],
    },
  ],
  menu: [
    { key: 'tm_dashboard', label: 'shared.dashboard', icon: 'chart-pie', permissions: ['tm_view_reports'] },
    { key: 'tm_tasks', label: 'tm.tasks', icon: 'tasks' },
    { key: 'tm_projects', label: 'tm.projects', icon: 'briefcase' },
    { key: 'tm_members', label: 'tm.members_info', icon: 'user-clock', permissions: ['tm_view_members_info'] },
    {
      key: 'tm_resources',
      label: 'shared.resources',
      icon: 'tags',
      permissions: ['tm_view_resources'],
      children: [
        { key: 'tm_resources_priorities', label: 'shared.priorities' },
        { key: 'tm_resources_statuses', label: 'shared.statuses' },
        { key: 'tm_resources_tags', label: 'shared.tags' },
      ],
    },
    reports.menu,
  ],
})

extendCustomerPanel({
  rowActions: [
    {
      label: 'tm.tasks',
      icon: 'la-tasks',
      order: 42,
      // This is the key from `display_apps` above, not the app's own key `tm_app`.
      shown: ({ $worksIn }) => $worksIn('task-management'),
      // Imported on demand, so loading this module does not load the dialog too.
      dialog: () => import('./components/CustomerTasks.vue'),
    },
  ],
})
