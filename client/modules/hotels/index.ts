/*
 * Declares the hotel app: its routes under /hms, its menu and two groups of reports. Each group
 * yields both routes and a menu entry, so a report added to a group reaches the two places
 * together. Pages are given as functions that import them, so their code is not loaded with this
 * module.
 */
import { defineApp } from '@/core/router/app-module'
import { reportPages } from '@/core/router/report-pages'

/**
 * The keys in the last argument name the reports. A report is either an import alone or an import
 * with settings. The profit report needs the longer form because it names a permission of its own,
 * hms_view_profit_reports.
 */
const stays = reportPages(
  'hms',
  { can: 'hms_view_reports', key: 'hms_reservations_reports', label: 'hms.reservations_reports' },
  {
    reservations: [
      () => import('./reports/HmsReservationsReport.vue'),
      { entries: [{ label: 'hms.reservations_report' }], title: 'hms.reports_reservations' },
    ],
    'reservations-profit': [
      () => import('./reports/HmsReservationsProfitReport.vue'),
      {
        entries: [{ label: 'hms.reservations_profit_report' }],
        title: 'hms.reports_reservations_profit',
        permissions: ['hms_view_profit_reports'],
      },
    ],
    'marketing-agency-sales': () => import('./reports/HmsMarketingAgencySalesReport.vue'),
    'monthly-room-reservations': () => import('./reports/HmsMonthlyRoomReservationsReport.vue'),
  },
)
/**
 * A group takes one permission for its menu entry and label. This one names crm_view_reports, so
 * its report cannot simply move into the group above, which names hms_view_reports.
 */
const clients = reportPages(
  'hms',
  { can: 'crm_view_reports', key: 'hms_guests_reports', label: 'shared.clients' },
  { 'client-due-payments': () => import('./reports/HmsClientDuePaymentsReportReport.vue') },
)

/**
 * Two routes share the path /hms. The first carries the app's name and redirects to the list of
 * hotels, and the second only holds the children, whose paths are relative to it. The reports
 * entry of the menu has no route of its own name, just the two groups as children.
 */
export const hotels = defineApp({
  key: 'hms_app',
  name: 'hms.app_name',
  icon: 'hotel',
  group: 'crm',
  display_apps: ['hms'],
  routes: [
    { path: '/hms', name: 'hms_app', redirect: 'hms_hotels' },
    {
      path: '/hms',
      children: [
        { path: 'hotels', name: 'hms_hotels', title: 'hms.hotels', page: () => import('./pages/HmsHotelsPage.vue') },
        {
          path: 'hotels/form',
          name: 'hms_hotels_create',
          title: 'hms.create_hotel',
          // The form for a new hotel. Its path has no hotel_id.
          page: () => import('./pages/HmsHotelFormPage.vue'),
        },
        {
          path: 'hotels/form/:hotel_id',
          name: 'hms_hotels_edit',
          title: 'hms.update_hotel',
          // The same page as for a new hotel, so a change to it affects both routes. Here hotel_id
          // comes from the path.
          page: () => import('./pages/HmsHotelFormPage.vue'),
        },
        {
          path: 'hotels/reservations',
          name: 'hms_hotels_reservations',
          title: 'hms.room_reservations',
          page: () => import('./pages/HmsRoomReservationsPage.vue'),
        },
        { path: 'rates', name: 'hms_rates', title: 'hms.rates', page: () => import('./pages/HmsRatesPage.vue') },
        {
          path: 'reservations',
          name: 'hms_reservations',
          title: 'hms.reservations',
          page: () => import('./pages/HmsReservationsPage.vue'),
        },
        {
          path: 'sales-orders',
          name: 'hms_sales_orders',
          title: 'shared.sales_orders',
          page: () => import('./pages/HmsSalesOrdersPage.vue'),
        },
        {
          path: 'reports/overview',
          name: 'hms_reports_overview',
          title: 'shared.dashboard',
          page: () => import('./reports/HmsOverviewReport.vue'),
        },
        ...stays.routes,
        ...clients.routes,
      ],
    },
  ],
  menu: [
    {
      key: 'hms_reports_overview',
      label: 'shared.dashboard',
      icon: 'tachometer-alt',
      permissions: ['hms_view_reports'],
    },
    { key: 'hms_hotels', label: 'hms.hotels', icon: 'hotel' },
    { key: 'hms_hotels_reservations', label: 'hms.room_reservations', icon: 'bed' },
    { key: 'hms_reservations', label: 'hms.reservations', icon: 'ticket-alt' },
    { key: 'hms_reports', label: 'shared.reports', icon: 'chart-bar', children: [stays.menu, clients.menu] },
  ],
})
