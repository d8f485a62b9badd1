import type { PermissionKey } from '@contract/apps'
import { required } from '@vuelidate/validators'
import dayjs from 'dayjs'
import { formFields, type CrudFormField } from '@/components/form/fields'
import type { AnyRecord } from '@/core/crud'
import { useAuthStore } from '@/core/stores/auth'
import HrEmployeeSelect from '../employees/HrEmployeeSelect.vue'

/** The employee of an order, for users who can make requests for others. */
export const employeeField = (forAll: PermissionKey): CrudFormField<'employee'> => ({
  key: 'employee',
  idAs: 'employee_id',
  label: 'hr.employee',
  control: HrEmployeeSelect,
  hidden: !useAuthStore().$can(forAll),
  ...(useAuthStore().$can(forAll) && { rules: { required } }),
})

/** When the user changes the start, he must choose the end again. A loaded order keeps its own end. */
export const periodFields = (values: AnyRecord, timePicker = true) =>
  formFields([
    {
      key: 'starts_at',
      label: 'hr.starts_at',
      type: 'date',
      date: { timePicker },
      clearable: false,
      rules: { required },
      changed: () => (values.ends_at = null),
    },
    {
      key: 'ends_at',
      label: 'hr.ends_at',
      type: 'date',
      date: { timePicker, minDate: values.starts_at ? new Date(values.starts_at) : undefined },
      rules: { required },
    },
  ])

/** Without seconds, like the values of pickers. Otherwise an immediate end would be before the start. */
export const blankPeriod = () => ({ starts_at: dayjs().startOf('minute').toISOString() })

export const blankOrder = () => ({
  ...blankPeriod(),
  apply_status: 'pending',
  apply_notes: '',
})
