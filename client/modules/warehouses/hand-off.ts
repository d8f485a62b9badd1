import type { WsmTransactionType } from '@contract/stock-transactions'
import { valueCasts } from '@contract/values'
import type { LocationQueryRaw, Router } from 'vue-router'
import { copyOf } from '@/core/helpers/copy'
import { useWsmStore, type WsmTransactionPrefill } from './store'

interface DocumentLine<Item> {
  id: number
  item: Item | null
  quantity: number
  processed_quantity: number
}

/**
 * The goods of a document that no note has moved yet, as lines of a new note. Empty if there is nothing left to move.
 */
export const openGoods = <Item extends { is_service: boolean }>(lines: DocumentLine<Item>[]) =>
  lines.flatMap(({ id, item, quantity, processed_quantity }) => {
    const open = valueCasts.number(quantity - processed_quantity, 3)
    return item && !item.is_service && open > 0
      ? {
          source_line_id: id,
          item: copyOf(item),
          quantity: open,
          quantity_limit: open,
          custom_price: 1,
          custom_cost: 1,
        }
      : []
  })

/** Opens the form of a new note with values from a document of another app. */
export const openTransactionForm = (
  router: Router,
  transaction_type: WsmTransactionType,
  prefill: WsmTransactionPrefill,
  query?: LocationQueryRaw,
) =>
  useWsmStore().openPrefilled(router, prefill, {
    name: 'wsm_transactions_create_type',
    params: { transaction_type },
    query,
  })
