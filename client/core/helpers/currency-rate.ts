import { useSettingsStore } from '../stores/settings'
import { useSharedResourcesStore } from '../stores/shared-resources'

/**
 * The value of one unit of the currency in the tenant's own, now or on the date of a document. 0 if there is no rate;
 * forms cannot be saved with that.
 */
export const resolveCurrencyRate = async (code: string, date?: string | null) => {
  if (code === useSettingsStore().currency) return 1
  const found = await useSharedResourcesStore().getCurrencyCurrentExchangeRate(code, date ? { date } : undefined)
  return found?.rate ?? 0
}
