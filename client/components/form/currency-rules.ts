import { required } from '@vuelidate/validators'

/** For the `currency` of a document: it cannot be saved before its rate is known. */
export const currencyRules = {
  required,
  // A rule is kept for as long as its parameters stay, so it reads the values that it is given.
  rate: (_: unknown, document: { currency_rate: number }) => document.currency_rate > 0,
}
