import { reportPages } from '@/core/router/report-pages'

/** A group in the menu of reports, such as `reportGroup('sales', 'shared.sales', 'coins', { … })`. */
export const reportGroup = (name: string, label: string, icon: string, pages: Parameters<typeof reportPages>[2]) =>
  reportPages('crm', { can: 'crm_view_reports', key: `crm_${name}_reports`, label, icon }, pages)
