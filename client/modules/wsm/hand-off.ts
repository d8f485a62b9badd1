import type { WsmTransactionType } from '@contract/stock-transactions'
import type { LocationQueryRaw, Router } from 'vue-router'
import { useWsmStore, type WsmTransactionPrefill } from './store'

/** Opens the form of a new note, filled from a document of another app. */
export const openTransactionForm = (
  router: Router,
  transaction_type: WsmTransactionType,
  prefill: WsmTransactionPrefill,
  query?: LocationQueryRaw,
) => {
  const store = useWsmStore()
  store.transaction_form_data = prefill
  const name = 'wsm_transactions_create_type'
  // Where the page has turned the member away, nothing must wait for its next opening.
  const forgetUnopened = () => router.currentRoute.value.name === name || (store.transaction_form_data = null)
  return router.push({ name, params: { transaction_type }, query }).finally(forgetUnopened)
}
