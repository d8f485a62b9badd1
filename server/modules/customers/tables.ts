import { modelClass } from '@contract/models'
import { integer, numeric, text } from 'drizzle-orm/pg-core'
import { day, email, flag, json, localText, money, ref, secret, table } from '../../core/columns'
import { users } from '../auth/tables'
import { industries, states } from '../central/tables'
import { areas, tags } from '../common/tables'
import { members } from '../team/tables'

/** Every company has the first; the settings enable the others. */
export const customerRoots = ['customer', 'parent', 'school'] as const

export const customers = table(
  'customers',
  {
    company_name: text().notNull(),
    company_state: text({ enum: ['active', 'semi_active', 'deactivated', 'black_listed'] })
      .notNull()
      .default('active'),
    root_type: text({ enum: customerRoots }).notNull().default('customer'),
    type: text().notNull().default('client'),
    /** The account with which the customer uses the portal. */
    user_id: ref(() => users, 'set null'),
    member_id: ref(() => members, 'set null'),
    /** Values of the company's own fields, as `field_12`. */
    custom: json<Record<string, unknown>>().notNull().default({}),

    industry_id: ref(() => industries)
      .notNull()
      .default(1),
    country_code: text().notNull(),
    state_id: ref(() => states),
    area_id: ref(() => areas),
    address: text(),
    location: text(),
    website: text(),

    gender: text({ enum: ['male', 'female', 'none'] })
      .notNull()
      .default('none'),
    birthday: day(),
    national_id: text(),
    profession: text(),
    client_code: text(),
    record_number: text(),
    tax_card_number: text(),

    referral: text().notNull(),
    costing_type: text({ enum: ['organic', 'sponsored'] })
      .notNull()
      .default('organic'),
    cost: money().notNull().default(0),
    marketing_provider: text(),
    campaign_name: text(),
    brick_name: text(),
    class: text(),
    adoption_class: text(),
    rating: numeric({ precision: 2, scale: 1, mode: 'number' }),
    notes: text(),

    currency: text(),
    payment_amount_limit: money().notNull().default(0),
    payment_days_limit: integer().notNull().default(0),
    payment_amount_extend: money().notNull().default(0),
    payment_days_extend: integer().notNull().default(0),
  },
  { model: modelClass.customer, unique: [['user_id']] },
)

export interface ContactPhone {
  value: string
  /** Two letters. */
  country: string
}

export const customerContacts = table(
  'customer_contacts',
  {
    customer_id: ref(() => customers, 'cascade').notNull(),
    is_primary: flag(),
    name: text().notNull(),
    contact_phone: json<ContactPhone>().notNull(),
    /** The same phone number in the one form by which it is found, however it was typed. */
    number: secret(text()).notNull(),
    email: email(),
    job_title: text(),
    national_id: text(),
    address: text(),
    location: text(),
  },
  { indexes: [['number']] },
)

export const customerTags = table(
  'customer_tags',
  { customer_id: ref(() => customers, 'cascade').notNull(), tag_id: ref(() => tags, 'cascade').notNull() },
  { unique: [['customer_id', 'tag_id']] },
)

export interface CustomerFieldOptions {
  selectable?: { key: string; value: string }[]
}

/** Fields that a company has given its customers. */
export const customerFields = table('customer_fields', {
  name: localText().notNull(),
  type: text({ enum: ['text', 'email', 'number', 'select', 'date'] })
    .notNull()
    .default('text'),
  is_searchable: flag(),
  is_required: flag(),
  /** The customer himself may change the value in the portal. */
  user_editable: flag(),
  /** The value is printed on the customer's sheet. */
  is_public: flag(),
  customer_root_type: text({ enum: customerRoots }).notNull().default('customer'),
  options: json<CustomerFieldOptions>().notNull().default({}),
  order: integer().notNull().default(0),
})
