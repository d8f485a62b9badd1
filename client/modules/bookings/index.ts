/*
 * Declares the bookings app: its routes below /pbs, the permissions some of them ask for, and its
 * menu. Menu and routes are tied together by name, since each menu entry that opens a page has the
 * name of a route as its key. Whoever renames a route must rename its menu key too. Pages are
 * given as import functions, so the code of a page is loaded when its function is called and not
 * with this declaration.
 */
import type { PermissionKey } from '@contract/apps'
import { defineApp } from '@/core/router/app-module'

/**
 * The type makes a misspelled permission fail when the code is compiled.
 */
const laysOut: PermissionKey[] = ['pbs_entities_view']
/**
 * Used by the list of reservations and by both management routes, so a change here affects all
 * three.
 */
const seesReservations: PermissionKey[] = ['pbs_reservations_view']

/**
 * Shared by the editor route with a property in its path and the one without. It is spread last
 * into both, so a key added here replaces the same key of the route.
 */
const editor = {
  layoutFooter: false,
  permissions: laysOut,
  // Both editor routes use this one function, so they show the same component and differ only by
  // the `property_id` parameter.
  page: () => import('./pages/PbsPropertyEditorPage.vue'),
}
/**
 * The same arrangement for the management page: one route starts without a property, the other
 * names it in the path.
 */
const management = {
  layoutFooter: false,
  permissions: seesReservations,
  // This page must cope with a missing `property_id`, because the menu opens the route without
  // one.
  page: () => import('./pages/PbsReservationManagementPage.vue'),
}

/**
 * The menu is grouped differently from the paths. `pbs_settings` is no route but only holds three
 * entries, whose pages lie below `entities` and `reservations`.
 */
export const bookings = defineApp({
  key: 'pbs_app',
  name: 'pbs.app_name',
  icon: 'calendar-check',
  group: 'other',
  display_apps: ['pbs'],
  routes: [
    {
      path: '/pbs',
      name: 'pbs_app',
      children: [
        {
          path: 'properties',
          name: 'pbs_properties_parent',
          children: [
            {
              path: '',
              name: 'pbs_properties',
              title: 'pbs.properties',
              // The empty path puts this page at the address of its parent, which has no page of
              // its own.
              page: () => import('./pages/PbsPropertiesPage.vue'),
            },
            { path: 'editor', name: 'pbs_properties_editor_root', title: 'pbs.space_management', ...editor },
            { path: 'editor/:property_id', name: 'pbs_properties_editor', title: 'pbs.space_management', ...editor },
          ],
        },
        {
          path: 'entities/categories',
          name: 'pbs_entities_categories',
          title: 'pbs.entity_categories',
          page: () => import('./pages/PbsEntityCategoriesPage.vue'),
        },
        {
          path: 'reservations',
          children: [
            {
              path: '',
              name: 'pbs_reservations',
              title: 'pbs.reservations',
              permissions: seesReservations,
              // The empty path makes this the page of `reservations` itself, next to its more
              // specific siblings.
              page: () => import('./pages/PbsReservationsPage.vue'),
            },
            {
              path: 'categories',
              name: 'pbs_reservations_categories',
              title: 'pbs.reservation_categories',
              page: () => import('./pages/PbsReservationCategoriesPage.vue'),
            },
            {
              path: 'resources',
              name: 'pbs_reservations_resources',
              title: 'pbs.resources',
              page: () => import('./pages/PbsResourcesPage.vue'),
            },
            {
              path: 'management',
              name: 'pbs_reservations_management_root',
              title: 'pbs.reservation_management',
              ...management,
            },
            {
              path: 'management/:property_id',
              name: 'pbs_reservations_management',
              title: 'pbs.reservation_management',
              ...management,
            },
            {
              path: 'timed-events',
              name: 'pbs_timed_events',
              title: 'pbs.timed_events',
              page: () => import('./pages/PbsTimedEventsPage.vue'),
            },
          ],
        },
        {
          path: 'reports',
          name: 'pbs_reports',
          children: [
            {
              path: 'overview',
              name: 'pbs_reports_overview',
              title: 'shared.reports_overview',
              page: () => import('./reports/PbsOverviewReport.vue'),
            },
          ],
        },
      ],
    },
  ],
  menu: [
    { key: 'pbs_reservations_management_root', label: 'pbs.reservation_management', icon: 'map-marked' },
    { key: 'pbs_reservations', label: 'pbs.reservations', icon: 'calendar-check' },
    { key: 'pbs_properties', label: 'pbs.properties', icon: 'building' },
    { key: 'pbs_properties_editor_root', label: 'pbs.space_management', icon: 'drafting-compass' },
    { key: 'pbs_timed_events', label: 'pbs.timed_events', icon: 'calendar-day' },
    {
      key: 'pbs_settings',
      label: 'shared.resources',
      icon: 'list',
      children: [
        { key: 'pbs_entities_categories', label: 'pbs.entity_categories' },
        { key: 'pbs_reservations_categories', label: 'pbs.reservation_categories' },
        { key: 'pbs_reservations_resources', label: 'pbs.resources' },
      ],
    },
    {
      key: 'pbs_reports_overview',
      label: 'shared.reports_overview',
      icon: 'chart-bar',
      permissions: ['pbs_view_reports'],
    },
  ],
})
