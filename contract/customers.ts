/** Every company has the first one. The others are switched on in the settings. */
export const customerRoots = ['customer', 'parent', 'school'] as const

export const companyStates = ['active', 'semi_active', 'deactivated', 'black_listed'] as const

export const genders = ['male', 'female', 'none'] as const

/** The stages of a student, in their order. */
export const studentStages = [
  'pending',
  'waiting',
  'joined_first_time',
  'finished_first_time',
  'waiting_other_time',
  'joined_other_time',
  'finished_other_time',
] as const

/** The groups of named records from which these fields of a customer are chosen. */
export const namedRecordGroups = {
  marketing_provider: 'customer-marketing_provider',
  campaign_name: 'customer-campaign_name',
  brick_name: 'customer-brick_name',
  class: 'customer-class',
  adoption_class: 'customer-adoption_class',
} as const

/** Fields that a company can make required in the form of customers, by the names of their marks. */
export const requirableFields = {
  area: 'area_id',
  customer_kind: 'kind_id',
  customer_sub_kind: 'sub_kind_id',
  brick_name: 'brick_name',
} as const

/** Which values several customers may share, according to the setting "shared.customer_duplication". */
export const mayRepeat = (setting: unknown) => ({
  name: setting === 'name_only' || setting === 'name_n_phone',
  phone: setting === 'name_n_phone',
})

/** The most selected customers that can be given to another member at once. */
export const mostReassigned = 1000

/** Possible columns of a customer spreadsheet, in their order. */
export const customerSheetColumns = [
  'id',
  'company_name',
  'contact_name',
  'contact_phone',
  'contact_email',
  'job_title',
  'company_state',
  'status',
  'company_sub_status',
  'customer_kind',
  'customer_sub_kind',
  'customer_category',
  'tags',
  'member',
  'industry',
  'country',
  'province',
  'area',
  'address',
  'location',
  'website',
  'referral',
  'costing_type',
  'cost',
  'marketing_provider',
  'campaign',
  'brick_name',
  'customer_class',
  'customer_adoption_class',
  'rating',
  'client_code',
  'record_number',
  'tax_card_number',
  'national_id',
  'gender',
  'birthday',
  'profession',
  'currency',
  'payment_amount_limit',
  'payment_days_limit',
  'customer_root_type',
  'notes',
  'created_at',
] as const

export type CustomerSheetColumn = (typeof customerSheetColumns)[number]
