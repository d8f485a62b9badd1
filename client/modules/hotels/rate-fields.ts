import { required } from '@vuelidate/validators'
import { choiceField, fieldLike, formFields, type CrudFormField } from '@/components/form/fields'
import { useSettingsStore } from '@/core/stores/settings'
import { roomTypeOptions } from './options'

const day = fieldLike({
  type: 'date',
  clearable: false,
  date: { timePicker: false, autoApply: true },
  rules: { required },
})
const price = <Name extends string>(key: Name, label: string): CrudFormField<Name> => ({
  key,
  label,
  type: 'number',
  min: 0,
  unit: useSettingsStore().currency,
  defaultValue: 0,
  rules: { required },
})

/** The fields of a rate, for one room or for many. */
export const rateFields = (types = roomTypeOptions) =>
  formFields([
    choiceField('room_type', 'hms.room_type', types, { defaultValue: types[0].value, rules: { required } }),
    day('starts_at', 'shared.starts_at'),
    day('ends_at', 'shared.ends_at'),
    price('retail_price', 'hms.retail_price'),
    // Rooms are sold at this price, so nobody saves a 0 that he has not typed.
    { ...price('wholesale_price', 'hms.base_wholesale_price'), defaultValue: undefined },
    price('group_price', 'hms.group_price'),
  ])
