import { branchFilter, choiceFilter, recordFilter } from '@/components/filter/catalogue'
import type { SmartFilterDefinition } from '@/components/filter/definition'
import { useTeamMemberFilter } from '@/components/filter/team-member-filter'
import { t } from '@/core/i18n'
import { useAuthStore } from '@/core/stores/auth'
import { useSettingsStore } from '@/core/stores/settings'
import { useStaffStore } from '@/core/stores/staff'

export const forReaders = { can: 'invoices_view_reports' } as const
export const forOverseers = { can: 'invoices_view_others_reports' } as const

/** What most of these reports begin with: whose documents, and of which branch. */
export const useLeadingFilters = () => [useTeamMemberFilter().teamFilters, branchFilter()]

/** Otherwise it is neither drawn nor sent. */
export const shownIf = (shown: boolean, filter: SmartFilterDefinition): SmartFilterDefinition => ({
  ...filter,
  options: { ...filter.options, hidden: !shown, disabled: !shown },
})

export const memberFilter = (label = 'team.member') =>
  recordFilter('member_id', label, useStaffStore().fetchMembers, { cacheKey: 'all-members' })

export const representativeFilter = () =>
  shownIf(useAuthStore().$can(forOverseers.can), memberFilter('shared.representative'))

export const all = { label: 'shared.all', value: '' }

/** "All", or one of these values, each with its message key. */
export const allOrOneOf = (name: string, label: string, labels: Record<string, string>) =>
  choiceFilter(name, label, [all, ...Object.entries(labels).map(([value, label]) => ({ value, label }))])

export const paymentTypeFilter = (name: string) =>
  allOrOneOf(name, 'shared.payment_type', { cash: 'shared.cash', installment: 'shared.installment' })

export const homeCountry = (): string | undefined => useSettingsStore().find('general.app_country_code')?.value

/** A cell's text where a sale may have no customer. */
export const customerName = ({ value }: { value: string | null }) => value || t('shared.no_customer')
