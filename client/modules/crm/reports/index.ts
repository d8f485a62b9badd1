/*
 * Joins the groups of report pages into one section with routes and a menu. Each group brings its
 * own routes and its own menu part, so a page is added in its group and only a new group has to be
 * added here. The order of the array decides the order in the menu.
 */
import type { AppSection } from '@/core/router/app-module'
import type { reportPages } from '@/core/router/report-pages'
import { complaintReports } from '../complaints'
import { quotationReports } from '../quotations'
import { targetReports } from '../targets'
import { callReports } from './calls'
import { clientReports } from './clients'
import { collectionReports } from './collection'
import { expenseReports } from './expenses'
import { marketingReports } from './marketing'
import { memberReports } from './members'
import { projectReports } from './projects'
import { salesReports } from './sales'
import { visitReports } from './visits'

/** Each group is a `reportGroup`. They are in the order of the menu. */
// prettier-ignore
const groups: ReturnType<typeof reportPages>[] = [
  salesReports,
  clientReports,
  collectionReports,
  memberReports,
  callReports,
  visitReports,
  marketingReports,
  targetReports,
  quotationReports,
  projectReports,
  complaintReports,
  expenseReports,
]

/**
 * Used twice, as the route of the landing page and as the first child in the menu, so the name,
 * label and permission agree.
 */
const landing = {
  key: 'crm_reports',
  label: 'shared.all_reports',
  icon: 'th-list',
  permissions: ['crm_view_reports' as const],
}

/**
 * Routes are flattened into one list, but the menu keeps one child for each group: the landing
 * page and twelve groups make thirteen children.
 */
export const reports: AppSection = {
  routes: [
    {
      path: 'reports',
      name: landing.key,
      title: landing.label,
      permissions: landing.permissions,
      page: () => import('./CrmReportsPage.vue'),
    },
    ...groups.flatMap(({ routes }) => routes),
  ],
  menu: [
    {
      key: 'crm_reports',
      label: 'shared.reports',
      icon: 'chart-bar',
      children: [landing, ...groups.map(({ menu }) => menu)],
    },
  ],
}
