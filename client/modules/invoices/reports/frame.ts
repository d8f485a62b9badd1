import { branchFilter, memberFilter, shownIf } from '@/components/filter/catalogue'
import { useTeamMemberFilter } from '@/components/filter/team-member-filter'
import { t } from '@/core/i18n'
import { useAuthStore } from '@/core/stores/auth'
import { settingOf } from '@/core/stores/settings'

export const forReaders = { can: 'invoices_view_reports' } as const
export const forOverseers = { can: 'invoices_view_others_reports' } as const

/** The first filters of most of these reports: the members and the branch. */
export const useLeadingFilters = () => [useTeamMemberFilter().teamFilters, branchFilter()]

export const representativeFilter = () =>
  shownIf(useAuthStore().$can(forOverseers.can), memberFilter('shared.representative'))

export const homeCountry = (): string | undefined => settingOf('general.app_country_code')

/** The text of a cell with the customer, since a sale may have none. */
export const customerName = ({ value }: { value: string | null }) => value || t('shared.no_customer')

/**
 * A column with everything else on the customers' accounts, such as opening balances and advances. It is hidden if there
 * is none.
 */
export const otherEntriesColumn = <Key extends string>(key: Key, rows: Record<Key, number>[]) =>
  rows.some(row => row[key]) ? [{ key, title: 'invoices.other_entries', kind: 'money' } as const] : []
