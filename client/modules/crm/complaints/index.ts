/*
 * Adds the complaints page with its menu entry, and a group of three complaint reports.
 */
import type { AppSection } from '@/core/router/app-module'
import { reportGroup } from '../reports/group'

export const complaints: AppSection = {
  routes: [{ path: 'complaints', name: 'crm_complaints', page: () => import('./CrmComplaintsPage.vue') }],
  menu: [{ key: 'crm_complaints', label: 'crm.complaints', icon: 'comment-slash' }],
}

/**
 * A report is either just a function that loads its page, or a pair of that function and options,
 * used here to set a title.
 */
export const complaintReports = reportGroup('complaint', 'crm.complaints', 'comment-slash', {
  'complaints-overview': [() => import('./CrmComplaintsOverviewReport.vue'), { title: 'crm.complaints_overview' }],
  'area-complaints-statistics': () => import('./CrmComplaintsAreaStatisticsReport.vue'),
  'member-complaints-statistics': () => import('./CrmComplaintsMemberStatisticsReport.vue'),
})
