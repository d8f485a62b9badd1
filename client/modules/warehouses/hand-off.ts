import type { LineOfGoods, WsmTransactionType } from '@contract/stock-transactions'
import { exactSum } from '@contract/values'
import type { LocationQueryRaw, Router } from 'vue-router'
import { copyOf } from '@/core/helpers/copy'
import { t } from '@/core/i18n'
import { useMessageStore } from '@/core/stores/message'
import { useWsmStore, type WsmTransactionPrefill } from './store'

interface DocumentLine extends LineOfGoods {
  id: number
  item: { id: number; is_service: boolean } | null
}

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

/** The same with the goods of these lines that the next note of the document can still move. */
export const moveOpenGoods = async (
  router: Router,
  type: WsmTransactionType,
  document: WsmTransactionPrefill,
  lines: DocumentLine[],
) => {
  // An error has already been shown.
  const goods = await useWsmStore()
    .getOpenGoods(document)
    .catch(() => undefined)
  if (!goods) return
  const open = new Map(goods.map(({ item_id, quantity }) => [item_id, quantity]))
  const items = lines.flatMap(({ id, item, ...line }) => {
    const quantity = Math.min(line.quantity, open.get(item?.id ?? 0) ?? 0)
    if (!item || item.is_service || !quantity) return []
    open.set(item.id, exactSum([open.get(item.id), -quantity]))
    const limits = { quantity, quantity_limit: quantity, custom_price: 1, custom_cost: 1 }
    return [{ source_line_id: id, item: copyOf(item), ...limits }]
  })
  if (items.length) return openTransactionForm(router, type, { ...document, items })
  useMessageStore().addMessage({ type: 'info', message: t('wsm.nothing_left_to_move') })
}
