import { isBoundToPrices } from '@contract/item-pricing'
import { useAuthStore } from '@/core/stores/auth'

/** Whether the member has to sell at the prices that stand, and so cannot change them. */
export const arePricesFixed = () => {
  const { isOwner, $can } = useAuthStore()
  return isBoundToPrices({ isOwner, can: $can })
}
