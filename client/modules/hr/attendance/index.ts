/*
 * Lists the attendance pages as routes with relative paths, for use among the children of another
 * route. The pages for attendance and holidays name no permission here, while the others name one
 * each. Their components are imported when the page function is called.
 */
import type { AppRoute } from '@/core/router/app-module'

/**
 * The page of penalty types is named penalty_types, without the prefix hr_ that the other names
 * have, so links to it must leave it out.
 */
export const attendancePages: AppRoute[] = [
  { path: 'attendance', name: 'hr_attendance', title: 'hr.attendance', page: () => import('./AttendancePage.vue') },
  {
    path: 'attendance-penalties',
    name: 'hr_attendance_penalties',
    title: 'hr.attendance_penalties',
    permissions: ['hr_view_employees_attendance_penalties'],
    page: () => import('./AttendancePenaltiesPage.vue'),
  },
  {
    path: 'absences',
    name: 'hr_absences',
    title: 'hr.absences',
    permissions: ['hr_view_absences'],
    page: () => import('./AbsencesPage.vue'),
  },
  {
    path: 'shifts',
    name: 'hr_shifts',
    title: 'hr.attendance_shifts',
    permissions: ['hr_view_attendance_shifts'],
    page: () => import('./ShiftsPage.vue'),
  },
  { path: 'holidays', name: 'hr_holidays', title: 'hr.holidays', page: () => import('./HolidaysPage.vue') },
  {
    path: 'delay-slices',
    name: 'hr_delay_slices',
    title: 'hr.delay_slices',
    permissions: ['hr_view_delay_slices'],
    page: () => import('./DelaySlicesPage.vue'),
  },
  {
    path: 'penalty-types',
    name: 'penalty_types',
    title: 'hr.penalty-types',
    permissions: ['hr_view_penalty_types'],
    page: () => import('./PenaltyTypesPage.vue'),
  },
]
