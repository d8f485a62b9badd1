/** Every company has the first; the settings enable the others. */
export const customerRoots = ['customer', 'parent', 'school'] as const

export const companyStates = ['active', 'semi_active', 'deactivated', 'black_listed'] as const

export const genders = ['male', 'female', 'none'] as const

/** How far a student has come, in their order. */
export const studentStages = [
  'pending',
  'waiting',
  'joined_first_time',
  'finished_first_time',
  'waiting_other_time',
  'joined_other_time',
  'finished_other_time',
] as const

/** The named records from which a customer's free names are chosen. */
export const namedRecordGroups = {
  marketing_provider: 'customer-marketing_provider',
  campaign_name: 'customer-campaign_name',
  brick_name: 'customer-brick_name',
  class: 'customer-class',
  adoption_class: 'customer-adoption_class',
} as const

/** What may stand at more than one customer, by the setting "shared.customer_duplication". */
export const mayRepeat = (setting: unknown) => ({
  name: setting === 'name_only' || setting === 'name_n_phone',
  phone: setting === 'name_n_phone',
})

/** So many chosen customers are handed to another member at once. */
export const mostReassigned = 1000

/** What a spreadsheet of customers can hold, in the order of its columns. */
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
