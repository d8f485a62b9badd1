import type { PermissionKey } from '@contract/apps'
import { required } from '@vuelidate/validators'
import dayjs from 'dayjs'
import { formFields, type CrudFormField } from '@/components/form/fields'
import type { AnyRecord } from '@/core/crud'
import { useAuthStore } from '@/core/stores/auth'
import HrEmployeeSelect from '../employees/HrEmployeeSelect.vue'

/** Whose order it is, for those who ask in the name of others. */
export const employeeField = (forAll: PermissionKey): CrudFormField<'employee'> => ({
  key: 'employee',
  idAs: 'employee_id',
  label: 'hr.employee',
  control: HrEmployeeSelect,
  hidden: !useAuthStore().$can(forAll),
  ...(useAuthStore().$can(forAll) && { rules: { required } }),
})

/** The end is chosen anew when somebody moves the start; an order that loads keeps its own. */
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

/** Whole minutes, as the pickers give them: who ends it at once must not seem to end it before. */
export const blankPeriod = () => ({ starts_at: dayjs().startOf('minute').toISOString() })

export const blankOrder = () => ({
  ...blankPeriod(),
  apply_status: 'pending',
  apply_notes: '',
})
