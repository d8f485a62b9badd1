/*
 * Makes the required filter that picks one wallet for a statement.
 */
import { needed, recordFilter } from '@/components/filter/catalogue'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'

/** The treasury or bank account that a statement is about. */
export const walletFilter = (name: string, kind: string) => {
  // Every kind other than `treasury` leads to the bank accounts. The cache keys differ so that the
  // two lists are kept apart.
  const { fetchTreasuries, fetchBankAccounts } = useSharedResourcesStore()
  return needed(
    kind === 'treasury'
      ? recordFilter(name, 'shared.treasury', fetchTreasuries, { cacheKey: 'selectable.treasuries-filter' })
      : recordFilter(name, 'shared.bank_account', fetchBankAccounts, { cacheKey: 'selectable.bank_accounts-filter' }),
  )
}
