/*
 * Describes the section for targets, with its pages and menu, and separately the reports on their
 * progress. Pages and reports are both imported only when their functions are called.
 */
import type { AppSection } from '@/core/router/app-module'
import { reportPages } from '@/core/router/report-pages'

export const targets: AppSection = {
  routes: [
    { path: 'targets', name: 'crm_targets', page: () => import('./TargetsPage.vue') },
    {
      path: 'target-commissions',
      name: 'crm_target_commissions',
      permissions: ['crm_manage_targets'],
      page: () => import('./CommissionSchemas.vue'),
    },
  ],
  menu: [
    {
      key: 'crm_targets_group',
      label: 'crm.targets',
      icon: 'bullseye',
      children: [
        { key: 'crm_targets', label: 'crm.targets' },
        { key: 'crm_target_commissions', label: 'crm.commissions_n_schemas' },
      ],
    },
  ],
}

/**
 * These pages name `crm_view_reports`, not the `crm_manage_targets` of the commissions page, so a
 * change to one permission leaves the other as it is.
 */
export const targetReports = reportPages(
  'crm',
  { can: 'crm_view_reports', key: 'crm_target_reports', label: 'crm.targets', icon: 'bullseye' },
  {
    'targets-progress': () => import('./CallTargetProgressReport.vue'),
    'target-items-progress': () => import('./CallTargetItemProgressReport.vue'),
  },
)
