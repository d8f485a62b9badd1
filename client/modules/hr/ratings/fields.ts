/*
 * Field definitions for reuse in forms. The description and the assignee come with key and label,
 * while the weight is passed to `fieldLike` without either.
 */
import { between, maxLength, required } from '@vuelidate/validators'
import { fieldLike, type CrudFormField } from '@/components/form/fields'
import MemberSelect from '@/components/select/MemberSelect.vue'

/**
 * Not required: `maxLength` accepts an empty value and only rejects texts of more than 190
 * characters.
 */
export const descriptionField: CrudFormField<'description'> = {
  key: 'description',
  label: 'shared.description',
  type: 'textarea',
  rows: 5,
  rules: { maxLength: maxLength(190) },
  grid: 12,
}

/** A weight from 0 to 100. */
export const shareField = fieldLike({
  type: 'number',
  min: 0,
  max: 100,
  defaultValue: 0,
  rules: { required, between: between(0, 100) },
  grid: { md: 6 },
})

/** The member to whom something is assigned. */
export const assigneeField: CrudFormField<'employee'> = {
  key: 'employee',
  idAs: 'employee_id',
  label: 'hr.employee',
  control: MemberSelect,
  rules: { required },
  grid: 12,
}
