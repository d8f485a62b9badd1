/*
 * Declares the settings of a tenant: the starting value of each, how its stored form is converted,
 * and who may read and write it. Small presets describe recurring kinds of setting, and
 * `settingsOf` combines them with the access rule of their group into one flat list.
 * `findSettingDefinition` searches that list by stored group and key. Screens use other names for
 * some groups, which `settingGroups` translates first.
 */
import { appRegistry, type PermissionKey } from './apps'
import { carriers, type Carriers } from './carriers'
import { isTruthy, numberOrZero, safeJsonParse } from './values'

export interface SettingDefinition {
  /**
   * The stored name, such as `ecom`, not the screen's `ecommerce`.
   */
  group: string
  /**
   * Unique only within its group: `mail_driver` is in both `shared` and `third_party`.
   */
  key: string
  /**
   * May be in stored form, such as '0' for a flag, so it needs `cast` just as a stored value does.
   */
  value: unknown
  /** Converts a stored value for use in screens. The server never sends this function. */
  cast?: (value: unknown) => unknown
  attachable?: boolean
  /** The setting contains credentials. */
  private?: boolean
  /**
   * `public` includes visitors before the login. `user` is everybody who can log in at the tenant, including customers.
   */
  read: 'public' | 'user' | 'member' | 'owner' | PermissionKey
  /**
   * One of the `carriers` serves where people without the group's usual permission must save a
   * setting, as with `quotation_dynamic_columns`.
   */
  write: 'owner' | PermissionKey | Carriers
}

/**
 * Only strings are parsed. Starting values such as `{ ar: '', en: '' }` are objects already and
 * pass through unchanged.
 */
const fromJson = (value: unknown) => (typeof value === 'string' ? safeJsonParse(value) : value)

/**
 * Callers can loop over the result without a check: '[1,2]' gives [1, 2], while '{"a":1}' and null
 * give an empty list. An array that comes in is returned itself, not as a copy, so changing the
 * result would also change a starting value passed in.
 */
const asList = (value: unknown) => {
  const list = fromJson(value)
  return Array.isArray(list) ? list : []
}

/**
 * Only `value` is required. Because the rest is optional, a single setting can carry its own
 * `read` or `write`.
 */
type Setting = Pick<SettingDefinition, 'value'> & Partial<SettingDefinition>

/**
 * The cast matters, because '0' is a non-empty string and would count as true in a plain
 * condition.
 */
const flag = { value: '0', cast: isTruthy }
const amount = { value: 0, cast: numberOrZero }
const text = { value: '' }
const files = { value: null, attachable: true }
/**
 * `notes` and `terms` share this one `value` object, since spreading copies only the outer level.
 * Treat it as read-only.
 */
const localisedText = { value: { ar: '', en: '' }, cast: fromJson }
/**
 * Sets no access of its own, so the group that uses it has to restrict reading, as `ownerOnly`
 * does for `third_party`.
 */
const credentials = { value: '', private: true }

/**
 * The order of the spreads decides who wins: a setting's own fields come last and replace the
 * group's access. `app_timezone`, for example, is in a group with `read: 'public'` but ends up
 * with `read: 'user'`, and keeps `write: 'admin'`. With the two swapped, such exceptions would be
 * lost without an error.
 */
const settingsOf = (
  group: string,
  access: Pick<SettingDefinition, 'read' | 'write'>,
  settings: Record<string, Setting>,
): SettingDefinition[] => Object.entries(settings).map(([key, setting]) => ({ group, key, ...access, ...setting }))

/**
 * Customers can read whatever uses this, so a setting that they must not see needs its own `read`.
 * `as const` keeps the literal types; as plain strings they would not fit `SettingDefinition`.
 */
const tenantWide = { read: 'user', write: 'admin' } as const
/**
 * Shuts customers out of reading. `about_company` opens itself to visitors again.
 */
const staffOnly = { read: 'member', write: 'admin' } as const
/**
 * Also spread into the two mail settings of `shared`, which customers could otherwise read.
 */
const ownerOnly = { read: 'owner', write: 'owner' } as const
const securityOnly = { read: 'common_access_security_settings', write: 'common_access_security_settings' } as const

/**
 * If a group and key occurred twice, only the first entry would be found.
 */
export const settingDefinitions: SettingDefinition[] = [
  ...settingsOf(
    'general',
    { read: 'public', write: 'admin' },
    {
      app_name: { value: 'Quorvantis' },
      app_logo: files,
      app_country_code: { value: 'EG' },
      // Empty, because the currency can be chosen only while there is none.
      app_currency: text,
      app_timezone: { value: 'Africa/Cairo', read: 'user' },
      primary_color: { value: '#2563eb' },
      app_colors: { value: {}, cast: fromJson, write: 'web_customize_website' },
    },
  ),

  ...settingsOf('shared', tenantWide, {
    customer_roots: { value: [], cast: asList },
    customer_duplication: { value: 'disabled' },
    collection_base: { value: 'any' },
    enable_location_tracking: flag,
    location_tracking_hours: {
      value: [
        { hours: 6, minutes: 0 },
        { hours: 22, minutes: 0 },
      ],
      cast: asList,
    },
    print_sales_order_private: flag,
    sales_order_print_header: files,
    mail_driver: { value: 'default', attachable: true, ...ownerOnly },
    mail_driver_data: { value: {}, attachable: true, private: true, ...ownerOnly },
    approval_multi_method: { value: 'any' },
    interface_flags: { value: [], cast: fromJson },
    enable_quotation_staging: { value: false, cast: isTruthy },
    // Customers must not learn how low a price may go.
    item_final_price_limit: { value: '0', cast: numberOrZero, read: 'member' },
  }),

  ...settingsOf('crm', tenantWide, {
    no_sales_customers_days: { value: 30, cast: numberOrZero },
    enable_action_plans_approval: flag,
    visit_location_strict: flag,
    quotation_print_header: files,
    // Every member who writes quotations can add a column in the form.
    quotation_dynamic_columns: { value: [], cast: asList, write: carriers.quotation_parts },
    commission_method: { value: 'schema' },
  }),

  ...settingsOf('invoices', tenantWide, {
    issuer_name: text,
    issuer_email: text,
    issuer_address: text,
    issuer_governorate: text,
    issuer_city: text,
    issuer_postal_code: text,
    issuer_branch_code: text,
    issuer_building_number: text,
    issuer_activity_code: text,
    phone_number: text,
    vat_no: text,
    default_vat_ratio: text,
    notes: localisedText,
    terms: localisedText,
    signature_text: text,
    logo: files,
    print_header: files,
    color: { value: '#2563eb' },
    currency: text,
  }),

  ...settingsOf('pos', tenantWide, {
    services_rate: { value: '0' },
    vat_rate: { value: '0' },
    creates_wsm_transactions: flag,
  }),

  ...settingsOf('printing', tenantWide, {
    printer_type: { value: 'pdf' },
    thermal_size: { value: '80mm' },
    print_count: { value: 1, cast: numberOrZero },
  }),

  ...settingsOf(appRegistry.HR.key, staffOnly, {
    yearly_casual_vacation_days: amount,
    yearly_ordinary_vacation_days: amount,
    yearly_sickness_vacation_days: amount,
    vacation_week_days: { value: [], cast: asList },
    approval_method: { value: 'supervisor' },
    checkin_geo_latitude: text,
    checkin_geo_longitude: text,
    location_strict: flag,
    shift_checkin_limit: { value: '0' },
    insurance_company_share_percent: amount,
    employee_insurance_share: amount,
    salary_personal_exemption: amount,
    about_company: { value: '', read: 'public' },
  }),

  ...settingsOf('wsm', staffOnly, {
    transaction_system: { value: 'perpetual' },
    invoicing_method: { value: 'manual' },
  }),

  ...settingsOf('ecom', tenantWide, {
    contact_phone: text,
    contact_email: text,
    contact_address: text,
  }),

  ...settingsOf('prod', staffOnly, { order_complete_method: { value: 'manual' } }),

  ...settingsOf('pms', staffOnly, { pms_costing_takeover: flag }),

  ...settingsOf('lms', tenantWide, { location_strict: flag }),

  ...settingsOf('security', securityOnly, {
    // A new tenant has no mail provider yet, so login codes could not be sent.
    two_fa_disabled: { value: '1', cast: isTruthy },
    secure_access: flag,
    address_whitelist: { value: [], cast: asList },
  }),

  ...settingsOf('third_party', ownerOnly, {
    mail_driver: text,
    mail_smtp_integration: credentials,
    mail_ses_integration: credentials,
    mail_mailgun_integration: credentials,
    mail_postmark_integration: credentials,
    sms_driver: text,
    epush_integration: credentials,
    smb_integration: credentials,
    qv_affiliate_integration: credentials,
    google_oauth_authed: flag,
    facebook_oauth_authed: flag,
    whatsapp_oauth_authed: flag,
  }),
]

/** The names of groups in screens, with the names under which they are stored. */
export const settingGroups = {
  general: 'general',
  wsm: 'wsm',
  shared: 'shared',
  crm: 'crm',
  invoices: 'invoices',
  human_resources: appRegistry.HR.key,
  security: 'security',
  lms: 'lms',
  prod: 'prod',
  pos: 'pos',
  pms: 'pms',
  printing: 'printing',
  ecommerce: 'ecom',
  third_party: 'third_party',
} as const

/**
 * These are the names on the left, as screens use them. Translate one through `settingGroups`
 * before looking up a definition.
 */
export type SettingGroup = keyof typeof settingGroups

/**
 * Gives undefined for an unknown pair. `group` is a plain string, so the compiler does not notice
 * a screen name such as `human_resources` passed by mistake.
 */
export const findSettingDefinition = (group: string, key: string) =>
  settingDefinitions.find(setting => setting.group === group && setting.key === key)
