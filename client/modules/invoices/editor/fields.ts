import type { CrudFormField } from '@/components/form/fields'
import NumberInput from '@/components/form/NumberInput.vue'
import { currencyPrecision } from '@/core/format'
import { t } from '@/core/i18n'

/** One of some values, each with its message key. */
export const choiceField = (key: string, label: string, choices: Record<string, string>): CrudFormField => ({
  ...{ key, label, type: 'select', clearable: false },
  select: { options: Object.entries(choices).map(([value, text]) => ({ value, label: t(text) })) },
})

/** An amount of this currency, or without one a percentage. */
export const figureField = (key: string, label: string, currency?: string): CrudFormField => ({
  ...{ key, label, control: NumberInput },
  attributes: currency
    ? { min: 0, unit: currency, decimals: currencyPrecision(currency) }
    : { min: 0, max: 100, unit: '%', decimals: 2 },
})
