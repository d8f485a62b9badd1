import { isBoundToPrices } from '@contract/item-pricing'
import { useAuthStore } from '@/core/stores/auth'

/** Whether the member must sell at the given prices, and so may not change them. */
export const arePricesFixed = () => {
  const { isOwner, $can } = useAuthStore()
  return isBoundToPrices({ isOwner, can: $can })
}
