import { required } from '@vuelidate/validators'
import AppDatepicker from '@/components/date/AppDatepicker.vue'
import { fieldLike } from './fields'

export const timePicker = {
  control: AppDatepicker,
  attributes: { picker: 'time', autoApply: true, clearable: false, placeholder: '' },
}

/** A time of day that must be given; `timeOfDay` and `momentOfTime` translate it. */
export const timeField = fieldLike({ ...timePicker, rules: { required } })
