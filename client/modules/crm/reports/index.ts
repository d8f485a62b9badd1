import type { AppSection } from '@/core/router/app-module'
import type { reportPages } from '@/core/router/report-pages'
import { targetReports } from '../targets'

/** Each group is a `reportGroup`; they stand in the order of the menu. */
// prettier-ignore
const groups: ReturnType<typeof reportPages>[] = [
  targetReports,
]

export const reports: AppSection = {
  routes: groups.flatMap(({ routes }) => routes),
  menu: [{ key: 'crm_reports', label: 'shared.reports', icon: 'chart-bar', children: groups.map(({ menu }) => menu) }],
}
