import { useSettingsStore } from '../stores/settings'
import { useSharedResourcesStore } from '../stores/shared-resources'

/** What one unit of the currency is worth in the tenant's own. Without a rate it is 0, which no form can save. */
export const resolveCurrencyRate = async (code: string) => {
  if (code === useSettingsStore().currency) return 1
  const found = await useSharedResourcesStore().getCurrencyCurrentExchangeRate(code)
  return found?.rate ?? 0
}
