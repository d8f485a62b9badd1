import { required } from '@vuelidate/validators'
import AppDatepicker from '@/components/date/AppDatepicker.vue'
import type { CrudFormField } from './fields'

export const timePicker = {
  control: AppDatepicker,
  attributes: { picker: 'time', autoApply: true, clearable: false, placeholder: '' },
}

/** A time of day that must be given; `timeOfDay` and `momentOfTime` translate it. */
export const timeField = (key: string, label: string): CrudFormField => ({
  key,
  label,
  ...timePicker,
  rules: { required },
})
