import type { CrudFormField } from '@/components/form/fields'
import NumberInput from '@/components/form/NumberInput.vue'
import { currencyPrecision } from '@/core/format'

/** An amount in this currency or, without a currency, a percentage. */
export const figureField = <Name extends string>(key: Name, label: string, currency?: string): CrudFormField<Name> => ({
  key,
  label,
  control: NumberInput,
  attributes: currency
    ? { min: 0, unit: currency, decimals: currencyPrecision(currency) }
    : { min: 0, max: 100, unit: '%', decimals: 2 },
})
