/*
 * Gives the asset forms their fields for money, dates and accounts, and turns the state of an
 * asset into a badge. The field builders keep the key as a literal type, so a form knows the exact
 * names of its fields.
 */
import type { AssetState } from '@contract/assets'
import { required } from '@vuelidate/validators'
import type { CrudFormField } from '@/components/form/fields'
import NumberInput from '@/components/form/NumberInput.vue'
import type { Badge } from '@/components/list/columns'
import { currencyPrecision } from '@/core/format'
import { useSettingsStore } from '@/core/stores/settings'
import GaAccountSelect from '@/modules/accounting/components/GaAccountSelect.vue'

/**
 * Currency and precision are read when the field is built, not when it is shown. Whatever is in
 * more replaces the defaults, and new attributes replace the old ones as a whole.
 */
export const moneyField = <Name extends string>(
  key: Name,
  label: string,
  more?: Partial<CrudFormField<Name>>,
): CrudFormField<Name> => ({
  key,
  label,
  control: NumberInput,
  attributes: { min: 0, decimals: currencyPrecision(), unit: useSettingsStore().currency },
  ...more,
})

/** The initial value is the moment when the form is opened. */
export const dateField = <Name extends string>(key: Name, label = 'shared.date'): CrudFormField<Name> => ({
  key,
  label,
  type: 'date',
  rules: { required },
  clearable: false,
  defaultValue: () => new Date().toISOString(),
})

/**
 * The id has a name of its own: the key 'account' gives account_id.
 */
export const accountField = <Name extends string>(
  key: Name,
  label: string,
  placeholder?: string,
): CrudFormField<Name> => ({
  key,
  label,
  control: GaAccountSelect,
  idAs: `${key}_id`,
  attributes: { branch: true, cache: true, placeholder },
})

export const stateBadge = (state: AssetState): Badge[] => [
  [`ams.asset_state_${state}`, state === 'in_service' ? 'success' : 'secondary'],
]
