/*
 * Builds filters for finance lists, above all the pair of a wallet kind and a wallet of that kind.
 */
import { choiceFilter, recordFilter } from '@/components/filter/catalogue'
import type { Payout, SmartFilterDefinition } from '@/components/filter/definition'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'
import { gfOptionLists } from './options'

/** Fixed values, headed by "all". */
export const allOr = (name: string, label: string, choices: { label: string; value: unknown }[]) =>
  choiceFilter(name, label, [{ label: 'shared.all', value: null }, ...choices])

/**
 * Returns a copy and leaves the given filter as it is. A filter that is not shown stays in the
 * list, marked as hidden.
 */
const shownIf = (shown: boolean, filter: SmartFilterDefinition) => ({
  ...filter,
  options: { ...filter.options, hidden: !shown },
})

/** The kind of wallet, and once that is chosen one wallet of it. */
export const walletFilters = ({ account_type }: Payout): SmartFilterDefinition[] => {
  // The comparisons below are strict, so without a chosen kind both wallet filters stay hidden.
  // With 0 the treasuries appear, and with 1 the bank accounts.
  const { fetchTreasuries, fetchBankAccounts } = useSharedResourcesStore()
  return [
    allOr('account_type', 'shared.account', gfOptionLists.accountTypeOptions()),
    shownIf(
      account_type === 0,
      recordFilter('treasury_id', 'shared.treasury', fetchTreasuries, { cacheKey: 'treasuries-filter' }),
    ),
    shownIf(
      account_type === 1,
      recordFilter('bank_account_id', 'shared.bank_account', fetchBankAccounts, { cacheKey: 'bank_accounts-filter' }),
    ),
  ]
}
