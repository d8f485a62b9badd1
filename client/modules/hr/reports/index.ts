/*
 * Declares the report pages of the `hr` app, all handed to `reportPages` with the one permission
 * `hr_view_reports`. Each entry holds a function around a dynamic import, so a report's code loads
 * when that function is called.
 */
import { reportPages } from '@/core/router/report-pages'

export const reports = reportPages(
  'hr',
  { can: 'hr_view_reports' },
  {
    // The first entry of the app's menu leads to this report.
    overview: [() => import('./HrOverviewReport.vue'), { entries: [] }],
    'employee-performance': () => import('./HrEmployeePerformanceReport.vue'),
    'employees-performance': () => import('./HrEmployeesPerformanceReport.vue'),
    'employee-attendance': () => import('./HrEmployeeAttendanceReport.vue'),
    'attendance-penalties': () => import('./HrAttendancePenaltiesReport.vue'),
    'activity-tracks': () => import('./HrActivityTrackReport.vue'),
    'salary-monthly-stats': () => import('./HrSalaryMonthlyStatsReport.vue'),
    'employee-overtime': () => import('./HrEmployeeOvertimeReport.vue'),
  },
)
