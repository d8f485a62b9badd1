import type { CrudFormField } from '@/components/form/fields'
import NumberInput from '@/components/form/NumberInput.vue'
import { currencyPrecision } from '@/core/format'

/** An amount of this currency, or without one a percentage. */
export const figureField = (key: string, label: string, currency?: string): CrudFormField => ({
  key,
  label,
  control: NumberInput,
  attributes: currency
    ? { min: 0, unit: currency, decimals: currencyPrecision(currency) }
    : { min: 0, max: 100, unit: '%', decimals: 2 },
})
