import { boardMoves } from '@contract/till'
import { useCardStrip } from '@/components/strip/use-card-strip'
import { t } from '@/core/i18n'
import { useAlertStore } from '@/core/stores/alert'
import { usePosStore, type PosOrder } from './store'

/** The orders of one of the two boards, by its tabs. */
export const useOrderBoard = <Tab extends string>(
  board: 'kds' | 'dms',
  { tabbedChanges }: { tabbedChanges: boolean },
) => {
  const store = usePosStore()
  const asked = (tab: Tab) => ({ loading_mode: board, [`${board}_status`]: tab })
  return useCardStrip<PosOrder, Tab | 'all'>({
    tab: 'all',
    page: (tab, page) => store.fetchOrders({ page, ...asked(tab as Tab) }, { dontStore: true }),
    changes: (last_check, tab) =>
      store.fetchOrdersChanges({ loading_mode: board, ...(tabbedChanges && asked(tab as Tab)), last_check }),
    waits: ({ status }) => status in boardMoves[board],
    arrived: ({ length: count }) =>
      useAlertStore().add({ type: 'info', title: t('pos.new_orders'), message: t('pos.new_orders_msg', { count }) }),
  })
}
