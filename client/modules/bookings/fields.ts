import type { CrudFormField } from '@/components/form/fields'
import RecordPicker, { type FetchRecords } from '@/components/select/RecordPicker.vue'

/** A day with its time. It cannot be before another given moment. */
export const momentField = (
  key: string,
  label: string,
  more?: Partial<CrudFormField>,
  earliest?: string | null,
): CrudFormField => ({
  key,
  label,
  type: 'date',
  ...more,
  date: { timePicker: true, minDate: earliest ? new Date(earliest) : undefined },
})

/** Searches a record by name. The choice can be cleared, unless the field is required. */
export const pickerField = (
  key: string,
  label: string,
  fetch: FetchRecords,
  { attributes, ...more }: Partial<CrudFormField> = {},
): CrudFormField => ({
  key,
  label,
  control: RecordPicker,
  idAs: `${key}_id`,
  ...more,
  attributes: { fetch, preload: true, listChosen: true, clearable: !more.rules?.required, ...attributes },
})
