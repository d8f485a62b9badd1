import { required } from '@vuelidate/validators'
import AppDatepicker from '@/components/date/AppDatepicker.vue'
import { fieldLike } from './fields'

export const timePicker = {
  control: AppDatepicker,
  attributes: { picker: 'time', autoApply: true, clearable: false, placeholder: '' },
}

/** A required time of day. Use `companyTime` and `companyMoment` to convert it. */
export const timeField = fieldLike({ ...timePicker, rules: { required } })
