import { choiceFilter, recordFilter } from '@/components/filter/catalogue'
import type { Payout, SmartFilterDefinition } from '@/components/filter/definition'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'
import { gfOptionLists } from './options'

/** Fixed values, headed by "all". */
export const allOr = (name: string, label: string, choices: { label: string; value: unknown }[]) =>
  choiceFilter(name, label, [{ label: 'shared.all', value: null }, ...choices])

const shownIf = (shown: boolean, filter: SmartFilterDefinition) => ({
  ...filter,
  options: { ...filter.options, hidden: !shown },
})

/** One treasury, or one bank account. */
export const walletFilter = (name: string, kind: string) => {
  const { fetchTreasuries, fetchBankAccounts } = useSharedResourcesStore()
  return kind === 'treasury'
    ? recordFilter(name, 'shared.treasury', fetchTreasuries, { cacheKey: 'selectable.treasuries-filter' })
    : recordFilter(name, 'shared.bank_account', fetchBankAccounts, { cacheKey: 'selectable.bank_accounts-filter' })
}

/** The kind of wallet, and once that is chosen one wallet of it. */
export const walletFilters = ({ account_type }: Payout): SmartFilterDefinition[] => [
  allOr('account_type', 'shared.account', gfOptionLists.accountTypeOptions()),
  shownIf(account_type === 0, walletFilter('treasury_id', 'treasury')),
  shownIf(account_type === 1, walletFilter('bank_account_id', 'bank_account')),
]
