import { required } from '@vuelidate/validators'

/** Rules for the `currency` of a document: it cannot be saved until its exchange rate is known. */
export const currencyRules = {
  required,
  // The library reuses a rule while its parameters stay the same. So the rule must read the values that it gets.
  rate: (_: unknown, document: { currency_rate: number }) => document.currency_rate > 0,
}
