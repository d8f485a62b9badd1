/*
 * Builds the variables of contract templates as texts of path, type and options joined by `~~`,
 * the form that `readVariable` takes apart. Fixed paths get their prefix first, then come the two
 * tables and the tenant's fields. A field without a name in the current language is labelled
 * UNKNOWN.
 */
import { locale, type LocalName } from '@/core/i18n'

interface ContractField {
  id: number | string
  name?: LocalName | null
}

const customer = [
  'company_name',
  'website',
  'cost',
  'notes',
  'referral',
  'country_code',
  'profession',
  'rating',
  'marketing_provider',
  'client_code',
  'record_number',
  'tax_card_number',
  'class',
  'national_id',
  'campaign_name',
  'birthday~~date',
  'member.user.name',
  'primary_contact.name',
  'primary_contact.job_title',
  'primary_contact.contact_phone.value',
  'primary_contact.email',
]

/**
 * The options hold the start of a message key: a type of `villa` is looked up as
 * `real_estates.villa`.
 */
const unit = [
  'id',
  'project_id',
  'code',
  'type~~string~~{"translate":"real_estates."}',
  'price',
  'area_name',
  'area_number',
  'payment_type~~string~~{"translate":"shared."}',
]

/**
 * `params` lists what can be chosen, `active_params` what is shown at first. Active entries are
 * bare keys, without the `|{options}` part, because they are compared with the keys of the
 * elements.
 */
const table = (path: string, params: string[], active_params: string[]) =>
  `${path}~~table~~${JSON.stringify({ params, active_params })}`

const unitColumns = ['area_size', 'rooms_count', 'price', 'commission', 'notes']
const itemColumns = [
  'index',
  'id',
  'code',
  'name',
  'price',
  'cost',
  'unit',
  'unit_amount',
  'barcode',
  'brand_name',
  'sku',
  'expire_date',
  'description',
]

/** The variables for templates of contracts with customers. The tenant's own contract fields come last. */
export const contractTemplateVariables = (fields?: ContractField[] | null): string[] => [
  'id',
  'type',
  ...customer.map(path => `customer.${path}`),
  'items~~array',
  ...unit.map(path => `real_estate_items.[0].${path}`),
  table(
    'real_estate_items',
    ['index', 'id', 'code', 'type|{"translate": "real_estates."}', ...unitColumns],
    ['id', 'code', 'type', ...unitColumns],
  ),
  table('items', itemColumns, ['id', 'code', 'name', 'price']),
  ...(fields ?? []).map(
    ({ id, name }) => `custom.field_${id}~~string~~${JSON.stringify({ label: name?.[locale.value] || 'UNKNOWN' })}`,
  ),
]
