import type { AppSection } from '@/core/router/app-module'
import type { reportPages } from '@/core/router/report-pages'
import { targetReports } from '../targets'

/** Each group is a file that exports `reportPages('crm', { can, key, label, icon }, { … })`. */
// prettier-ignore
const groups: ReturnType<typeof reportPages>[] = [
  targetReports,
]

export const reports: AppSection = {
  routes: groups.flatMap(({ routes }) => routes),
  menu: [{ key: 'crm_reports', label: 'shared.reports', icon: 'chart-bar', children: groups.map(({ menu }) => menu) }],
}
