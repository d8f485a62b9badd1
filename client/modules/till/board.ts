import { boardMoves, type PosOrderStatus } from '@contract/till'
import { ref, type Ref } from 'vue'
import { useCardStrip } from '@/components/strip/use-card-strip'
import { t } from '@/core/i18n'
import { useAlertStore } from '@/core/stores/alert'
import { useBranchStore } from '@/core/stores/branch'
import { usePosStore, type PosOrder } from './store'

/** The orders of one of the two boards, with its tabs. */
export const useOrderBoard = <Tab extends string>(
  board: 'kds' | 'dms',
  { tabbedChanges }: { tabbedChanges: boolean },
) => {
  const store = usePosStore()
  const asked = (tab: Tab) => ({ loading_mode: board, [`${board}_status`]: tab })
  const strip = useCardStrip<PosOrder, Tab | 'all'>({
    tab: 'all',
    page: (tab, page) => store.fetchOrders({ page, ...asked(tab as Tab) }, { dontStore: true }),
    changes: (last_check, tab) =>
      store.fetchOrdersChanges({ loading_mode: board, ...(tabbedChanges && asked(tab as Tab)), last_check }),
    waits: ({ status }) => status in boardMoves[board],
    arrived: ({ length: count }) =>
      useAlertStore().add({ type: 'info', title: t('pos.new_orders'), message: t('pos.new_orders_msg', { count }) }),
  })
  useBranchStore().onBranchChange(strip.restart)
  return strip
}

/** Changes the status of a card's order. Further clicks are ignored until the server has answered. */
export const useOrderMove = (order: Ref<PosOrder>, moved: (status: PosOrderStatus) => void) => {
  const sending = ref<PosOrderStatus>()
  const move = async (status: PosOrderStatus) => {
    if (sending.value) return
    sending.value = status
    try {
      order.value = await usePosStore().updateOrderStatus(order.value.id, status)
      moved(status)
    } catch {
      // An error has already been shown. The card stays as it was.
    } finally {
      sending.value = undefined
    }
  }
  return { sending, move }
}
