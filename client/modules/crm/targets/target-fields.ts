/*
 * Supplies the form fields for targets and turns the filled form into what the server gets. While
 * somebody edits, member and schema are whole records and the dates are whatever the month picker
 * gives; `targetPayload` reduces the records to ids and moves the dates to the middle of their
 * month.
 */
import { required } from '@vuelidate/validators'
import AppDatepicker from '@/components/date/AppDatepicker.vue'
import { middleOfMonth } from '@/components/filter/catalogue'
import { formFields, type CrudFormField } from '@/components/form/fields'
import MemberSelect from '@/components/select/MemberSelect.vue'
import type { AnyRecord } from '@/core/crud'
import { useAuthStore } from '@/core/stores/auth'
import { monthOf } from './months'
import TargetCommissionSchemaSelect from './TargetCommissionSchemaSelect.vue'

/** It cannot be changed after the target was saved. */
export const monthField = <Name extends string>(key: Name, label: string): CrudFormField<Name> => ({
  key,
  label,
  control: AppDatepicker,
  attributes: { picker: 'month', autoApply: true, clearable: false },
  defaultValue: monthOf(),
  disabled: editing => editing,
  rules: { required },
})

/**
 * The `required` rule accepts 0, so a goal that nobody touched does not block saving.
 */
const goal = { type: 'number', min: 0, defaultValue: 0, rules: { required } } as const

/** The fields that single targets and series of targets share. */
export const goalFields = () =>
  formFields([
    {
      key: 'representative',
      label: 'team.member',
      control: MemberSelect,
      attributes: { preload: true, onlyLeading: !useAuthStore().$can('crm_view_others_reports') },
      rules: { required },
    },
    { key: 'schema', label: 'crm.target_schema', control: TargetCommissionSchemaSelect },
    { key: 'call_goal', label: 'crm.call_goal', ...goal },
    { key: 'call_sales_goal', label: 'crm.call_sales_goal', ...goal },
    { key: 'item_price_based', defaultValue: false, hidden: true },
  ])

/**
 * The member must be chosen before this runs, because his id is read without a check, while a
 * missing schema becomes null. A member with id 4, no schema and a `call_goal` of 10 give
 * `representative_id` 4, `schema_id` null and an unchanged `call_goal`.
 */
export const targetPayload = ({ representative, schema, date, start_date, end_date, ...rest }: AnyRecord) => ({
  ...rest,
  representative_id: representative.id,
  schema_id: schema?.id ?? null,
  date: middleOfMonth(date),
  start_date: middleOfMonth(start_date),
  end_date: middleOfMonth(end_date),
})
