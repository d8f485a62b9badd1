import { useSettingsStore } from '../stores/settings'
import { useSharedResourcesStore } from '../stores/shared-resources'

/** What one unit of the currency is worth in the tenant's own; 1 when no rate is kept. */
export const resolveCurrencyRate = async (code: string) => {
  if (code === useSettingsStore().currency) return 1
  const found = await useSharedResourcesStore().getCurrencyCurrentExchangeRate(code)
  return found?.rate ?? 1
}
