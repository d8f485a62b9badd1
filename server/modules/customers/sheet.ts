import { customerSheetColumns, type CustomerSheetColumn } from '@contract/customers'
import type { Context } from '../../core/context'
import { fieldLabel, type Locale } from '../../core/texts'
import { contactCells } from './contact-cells'
import { fieldDefinitions, keyOf } from './fields'
import type { Customer } from './record'

/** Fields that a spreadsheet contains unchanged, by the name of their column. */
export const plainFields = {
  company_name: 'company_name',
  address: 'address',
  location: 'location',
  website: 'website',
  referral: 'referral',
  cost: 'cost',
  marketing_provider: 'marketing_provider',
  campaign: 'campaign_name',
  brick_name: 'brick_name',
  customer_class: 'class',
  customer_adoption_class: 'adoption_class',
  rating: 'rating',
  client_code: 'client_code',
  record_number: 'record_number',
  tax_card_number: 'tax_card_number',
  national_id: 'national_id',
  birthday: 'birthday',
  profession: 'profession',
  currency: 'currency',
  payment_amount_limit: 'payment_amount_limit',
  payment_days_limit: 'payment_days_limit',
  notes: 'notes',
} as const satisfies Partial<Record<CustomerSheetColumn, keyof Customer>>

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

const otherValues: Record<
  Exclude<CustomerSheetColumn, keyof typeof plainFields | keyof typeof wordedFields>,
  (customer: Customer, locale: Locale) => unknown
> = {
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
}

const valueOf = (column: CustomerSheetColumn, locale: Locale) => (customer: Customer) => {
  if (column in plainFields) return customer[plainFields[column as keyof typeof plainFields]]
  if (!(column in wordedFields)) return otherValues[column as keyof typeof otherValues](customer, locale)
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
