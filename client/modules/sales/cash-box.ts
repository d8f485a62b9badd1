import { computedAsync } from '@vueuse/core'
import { computed } from 'vue'
import { isolated, t } from '@/core/i18n'
import { useCommonSalesStore } from './store'

/**
 * What to say beneath the choice of "Cash": saving books the whole amount as received, and where it lies then. Nothing is
 * asked for a form that only shows its order. A stored order has its branch, a new one that of its seller.
 */
export const useCashHint = (
  currency: () => string | null,
  readonly: () => boolean,
  branch: () => number | undefined,
) => {
  const box = computedAsync(async () => {
    if (readonly()) return
    return useCommonSalesStore()
      .getCashBox(currency(), branch())
      .catch(() => undefined)
  })
  return computed(() => {
    if (!box.value?.received) return undefined
    const { treasury } = box.value
    return treasury ? t('shared.cash_is_received_in', { treasury: isolated(treasury) }) : t('shared.cash_is_received')
  })
}
