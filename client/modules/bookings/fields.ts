import type { CrudFormField } from '@/components/form/fields'
import RecordPicker, { type FetchRecords } from '@/components/select/RecordPicker.vue'

/** A day with its time, no earlier than another one. */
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

/** A record that is searched for by its name, and can be taken out again unless the form needs one. */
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
