import { choiceFilter, recordFilter } from '@/components/filter/catalogue'
import type { Payout, SmartFilterDefinition } from '@/components/filter/definition'
import type { AnyRecord } from '@/core/crud'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'
import { gfOptionLists } from './options'

/** A choice between "all" and fixed values. */
export const allOr = (name: string, label: string, choices: { label: string; value: unknown }[]) =>
  choiceFilter(name, label, [{ label: 'shared.all', value: null }, ...choices])

const shownIf = (shown: boolean, filter: SmartFilterDefinition) => ({
  ...filter,
  options: { ...filter.options, hidden: !shown },
})

/** A treasury or a bank account. */
const walletFilter = (name: string, kind: string, params?: AnyRecord) => {
  const { fetchTreasuries, fetchBankAccounts } = useSharedResourcesStore()
  const [label, fetch, cache] =
    kind === 'treasury'
      ? (['shared.treasury', fetchTreasuries, 'treasuries'] as const)
      : (['shared.bank_account', fetchBankAccounts, 'bank_accounts'] as const)
  const cacheKey = `selectable.${cache}-filter${params ? `-${new URLSearchParams(params)}` : ''}`
  return recordFilter(name, label, (asked, options) => fetch({ ...asked, ...params }, options), { cacheKey })
}

/** For reports about a single wallet, which are independent of branches. */
export const anyWalletFilter = (name: string, kind: string) => walletFilter(name, kind, { branch_id: 'all' })

/** The type of wallet. When it is chosen, a second filter offers the wallets of this type. */
export const walletFilters = ({ account_type }: Payout): SmartFilterDefinition[] => [
  allOr('account_type', 'shared.account', gfOptionLists.accountTypeOptions()),
  shownIf(account_type === 0, walletFilter('treasury_id', 'treasury')),
  shownIf(account_type === 1, walletFilter('bank_account_id', 'bank_account')),
]
