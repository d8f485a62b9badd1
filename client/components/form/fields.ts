import type { ValidationArgs, ValidationRule } from '@vuelidate/core'
import type { Component } from 'vue'
import type { AnyRecord } from '@/core/crud'
import { t } from '@/core/i18n'

export type FieldType =
  'text' | 'textarea' | 'password' | 'text-locale' | 'number' | 'switch' | 'select' | 'location' | 'date'

/** The number of columns out of twelve, or an object with numbers for each screen size. */
export type Grid = number | string | Record<string, number | string | undefined>

/** The name of a field of this record. A name with an underscore is a value only for the form, which is never sent. */
export type NameIn<Row> = string extends keyof Row ? string : (KeyOf<Row> & string) | `_${string}`

/** The fields that records of any of these types have. */
export type KeyOf<Row> = Row extends unknown ? keyof Row : never

interface FieldSelect<Name extends string = string> {
  options?: AnyRecord[]
  /** The options are loaded by `fetch` while the user types. */
  remote?: boolean
  fetch?: (params: any, options: { dontStore: true }) => Promise<{ data?: AnyRecord[] | null } | undefined>
  fetchParams?: (record: AnyRecord, sameRecord: AnyRecord, typed: { search: string }) => AnyRecord
  filterable?: boolean
  labelField?: string
  valueField?: string
  /** The property of the chosen option that is used as the value. */
  valueSourceName?: string
  /** The property of the form's values, if it differs from the field's key. */
  valueName?: Name
  /** The property of the form's record that contains the whole chosen option. */
  model?: Name
}

/** One field of a record form. `Name` is its name in the record. */
export interface CrudFormField<Name extends string = string> {
  key: Name
  /** A text or message key. */
  label?: string
  /** The message key of a line below the control. */
  hint?: string
  type?: FieldType
  /** A control that replaces the one for `type`. It gets `modelValue` and everything in `attributes`. */
  control?: Component
  attributes?: AnyRecord
  /** Sends only the id of the chosen record, or the ids of several, under this name, such as "member_id". */
  idAs?: Name | `${Name}_id` | `${string}_ids`
  rules?: Record<string, ValidationRule | ((value: any) => boolean) | undefined>
  /** What depends on the form's values. Only for forms whose fields are a list, as those of `CrudForm`. */
  byValues?: (values: AnyRecord) => Partial<Omit<CrudFormField, 'key'>>
  /** A function is asked each time the form opens, as for the present day. */
  defaultValue?: any
  /** Called when the user has changed the value, but not when a record is loaded. */
  changed?: (value: any) => unknown
  hidden?: boolean
  disabled?: boolean | ((editing: boolean) => boolean)
  grid?: Grid
  placeholder?: string
  /** The text direction, if it differs from that of the language, as for phone numbers. */
  dir?: 'ltr' | 'rtl'
  clearable?: boolean
  /** The number of lines in a text area. */
  rows?: number
  min?: number
  max?: number
  /** Typed numbers are rounded to this number of decimals. */
  decimals?: number
  /** Shown next to a number. */
  unit?: string
  date?: { format?: string; timePicker?: boolean; autoApply?: boolean; minDate?: Date }
  select?: FieldSelect<Name>
  preset?: string
}

/** The fields of a record's form. A name that the record does not have is an error. */
export type FormFields<Row> = CrudFormField<NameIn<Row>>[]

/** For fields that are described outside of a form. The form then checks whether its record has them. */
export function formFields<const Name extends string>(fields: CrudFormField<Name>[]): CrudFormField<Name>[]
export function formFields<const Name extends string, Place extends string>(
  fields: Record<Place, CrudFormField<Name>>,
): Record<Place, CrudFormField<Name>>
export function formFields(fields: unknown) {
  return fields
}

/** Makes similar fields with different names and labels: `const price = fieldLike({ type: 'number', min: 0 })`. */
export const fieldLike =
  (usual: Partial<Omit<CrudFormField, 'key' | 'idAs' | 'select'>>) =>
  <Name extends string>(
    key: Name,
    label: string,
    more?: Partial<CrudFormField<NoInfer<Name>>>,
  ): CrudFormField<Name> => ({
    key,
    label,
    ...usual,
    ...more,
  })

/** A field that always has one of several options. Their labels are texts or message keys. */
export const choiceField = <Name extends string>(
  key: Name,
  label: string,
  options: readonly AnyRecord[],
  more?: Partial<CrudFormField<NoInfer<Name>>>,
): CrudFormField<Name> => ({
  key,
  label,
  type: 'select',
  clearable: false,
  ...more,
  select: { options: options.map(option => ({ ...option, label: t(option.label) })) },
})

/** Makes options from values and their labels. */
export const optionsOf = (labels: Record<string, string>) =>
  Object.entries(labels).map(([value, label]) => ({ value, label }))

export const localeKeys = ['ar', 'en'] as const

/** The property of the form's values that contains the field. */
export const targetOf = ({ key, select }: CrudFormField) => select?.valueName ?? key

const isLocal = ({ type }: CrudFormField) => type === 'text-locale'

export const blankOf = (fields: CrudFormField[]): AnyRecord =>
  Object.fromEntries(
    fields.flatMap(field => {
      const given = field.defaultValue
      const value = (typeof given === 'function' ? given() : given) ?? null
      const start = () => (isLocal(field) ? { ar: value, en: value } : value)
      return [...new Set([field.key, targetOf(field)])].map(key => [key, start()])
    }),
  )

export const rulesOf = (fields: CrudFormField[]): ValidationArgs =>
  Object.fromEntries(
    fields
      .filter(field => field.rules)
      .map(field => [targetOf(field), isLocal(field) ? { ar: field.rules, en: field.rules } : field.rules]),
  ) as ValidationArgs

const trim = (value: unknown) => (typeof value === 'string' ? value.trim() : value)

/** Removes blanks around names. */
export const trimmed = (fields: CrudFormField[], values: AnyRecord): AnyRecord => {
  const sent = { ...values }
  for (const field of fields) {
    const value = sent[field.key]
    if (field.control) continue
    if (isLocal(field) && value) sent[field.key] = { ...value, ar: trim(value.ar), en: trim(value.en) }
    else if (!field.type || field.type === 'text') sent[field.key] = trim(value)
  }
  return sent
}

/** Leaves out empty values, so that the form begins with its usual ones instead. */
export const filled = <Values extends object>(values: Values) =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value !== null)) as Partial<Values>

const idOf = (picked?: AnyRecord | null) => picked?.id ?? null

/** The values as they are sent: picked records as their ids, and no values that are only for the form. */
export const withIds = (fields: CrudFormField[], values: AnyRecord): AnyRecord => {
  let sent = Object.fromEntries(Object.entries(values).filter(([name]) => !name.startsWith('_')))
  for (const { key, idAs } of fields) {
    if (!idAs || !(key in sent)) continue
    const { [key]: picked, ...others } = sent
    sent = { ...others, [idAs]: Array.isArray(picked) ? picked.map(idOf) : idOf(picked) }
  }
  return sent
}

export const cellClass = (grid?: Grid) => {
  if (!grid) return 'col-md-4'
  if (typeof grid !== 'object') return `col-${grid}`
  return Object.entries(grid)
    .map(([breakpoint, count]) => (breakpoint === 'xs' ? `col-${count}` : `col-${breakpoint}-${count}`))
    .join(' ')
}
