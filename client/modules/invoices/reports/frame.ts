import { branchFilter, memberFilter, shownIf } from '@/components/filter/catalogue'
import { useTeamMemberFilter } from '@/components/filter/team-member-filter'
import { t } from '@/core/i18n'
import { useAuthStore } from '@/core/stores/auth'
import { settingOf } from '@/core/stores/settings'

export const forReaders = { can: 'invoices_view_reports' } as const
export const forOverseers = { can: 'invoices_view_others_reports' } as const

/** What most of these reports begin with: whose documents, and of which branch. */
export const useLeadingFilters = () => [useTeamMemberFilter().teamFilters, branchFilter()]

export const representativeFilter = () =>
  shownIf(useAuthStore().$can(forOverseers.can), memberFilter('shared.representative'))

export const homeCountry = (): string | undefined => settingOf('general.app_country_code')

/** A cell's text where a sale may have no customer. */
export const customerName = ({ value }: { value: string | null }) => value || t('shared.no_customer')

/** Money on a customer's account that belongs to no invoice, less what was given back to him. Most companies have none. */
export const onAccountColumn = <Key extends string>(key: Key, rows: Record<Key, number>[]) =>
  rows.some(row => row[key]) ? [{ key, title: 'invoices.on_account', kind: 'money' } as const] : []
