import { customerSheetColumns, type CustomerSheetColumn } from '@contract/customers'
import type { Context } from '../../core/context'
import { fieldLabel, type Locale } from '../../core/texts'
import { contactCells } from './contact-cells'
import { fieldDefinitions, keyOf } from './fields'
import type { Customer } from './record'

/** Fields whose values appear as words. For each value, the name of its text. */
export const wordedFields = {
  company_state: { field: 'company_state', text: (state: string) => `company_state_${state}` },
  costing_type: { field: 'costing_type', text: (type: string) => `costing_${type}` },
  gender: { field: 'gender', text: (gender: string) => gender },
  customer_root_type: {
    field: 'root_type',
    text: (root: string) => (root === 'customer' ? root : `customer_roots_${root}`),
  },
} as const

/** Columns with something else than a field of the customer. */
const madeOf = {
  id: ({ id }) => id,
  ...contactCells,
  status: ({ status }, locale) => status?.name[locale],
  company_sub_status: ({ sub_status }, locale) => sub_status?.name[locale],
  customer_kind: ({ kind }, locale) => kind?.name[locale],
  customer_sub_kind: ({ sub_kind }, locale) => sub_kind?.name[locale],
  customer_category: ({ category }) => category?.name,
  tags: ({ tags }) => tags.map(({ name }) => name).join(', '),
  member: ({ member }) => member?.name,
  industry: ({ industry }) => industry?.name,
  country: ({ country }) => country?.name,
  province: ({ state }) => state?.name,
  area: ({ area }) => area?.locale_name,
  created_at: ({ created_at }) => created_at,
} satisfies Partial<Record<CustomerSheetColumn, (customer: Customer, locale: Locale) => unknown>>

/** Fields whose columns have other names than they. */
const renamed = {
  campaign: 'campaign_name',
  customer_class: 'class',
  customer_adoption_class: 'adoption_class',
} as const

type PlainColumn = Exclude<CustomerSheetColumn, keyof typeof madeOf | keyof typeof wordedFields>

const isPlain = (column: CustomerSheetColumn): column is PlainColumn => !(column in madeOf || column in wordedFields)
/** If a column is no field of the customer, this is an error of types: `madeOf` must say what it contains. */
const fieldOf = (column: PlainColumn): keyof Customer =>
  column in renamed ? renamed[column as keyof typeof renamed] : (column as Exclude<PlainColumn, keyof typeof renamed>)

/** All other columns contain a field unchanged, also when they are read from a spreadsheet. */
export const plainFields = customerSheetColumns.filter(isPlain).map(column => [column, fieldOf(column)] as const)

const valueOf = (column: CustomerSheetColumn, locale: Locale) => (customer: Customer) => {
  if (isPlain(column)) return customer[fieldOf(column)]
  if (!(column in wordedFields)) return madeOf[column as keyof typeof madeOf](customer, locale)
  const { field, text } = wordedFields[column as keyof typeof wordedFields]
  return fieldLabel(locale, text(customer[field]))
}

/** Every possible column for a spreadsheet of customers. The company's own fields come last. */
export const customerSheet = async (context: Context) => {
  const { locale } = context
  const columns = [
    ...customerSheetColumns.map(key => ({
      key,
      label: { en: fieldLabel('en', key), ar: fieldLabel('ar', key) },
      value: valueOf(key, locale),
    })),
    ...(await fieldDefinitions(context)).map(definition => ({
      key: keyOf(definition),
      label: definition.name,
      value: ({ custom }: Customer) => custom[keyOf(definition)],
    })),
  ]
  // Names that members have given are not words of the system, whatever their column is called, so they are never
  // translated.
  return columns.map(({ key, label, value }) => ({
    key,
    label,
    states: false,
    value: (record: object) => value(record as Customer),
  }))
}
