import { costingTypes, progressSteps } from '@contract/crm'
import { companyStates, customerRoots, genders, studentStages } from '@contract/customers'
import { modelClass } from '@contract/models'
import { integer, numeric, text, type PgTable } from 'drizzle-orm/pg-core'
import { code, day, email, flag, json, localText, money, ref, refAbove, secret, table } from '../../core/columns'
import { searchText } from '../../core/search'
import { users } from '../auth/tables'
import { industries, states } from '../central/tables'
import { ownFieldColumns } from '../common/own-fields'
import { areas, tags } from '../common/tables'
import { members } from '../team/tables'

/** There are two levels. A customer has a main status and one of the statuses below it. */
export const customerStatuses = table('customer_statuses', {
  name: localText().notNull(),
  parent_id: ref((): PgTable => customerStatuses),
})

export const customerKinds = table('customer_kinds', {
  name: localText().notNull(),
  parent_id: ref((): PgTable => customerKinds),
})

/** Groups of customers with the same price list. */
export const customerCategories = table('customer_categories', { name: localText().notNull() })

interface StudentState {
  stage: (typeof studentStages)[number]
  is_working: boolean
}

export const customers = table(
  'customers',
  {
    company_name: text().notNull(),
    company_state: text({ enum: companyStates }).notNull().default('active'),
    root_type: text({ enum: customerRoots }).notNull().default('customer'),
    type: text().notNull().default('client'),
    /** The user with whom the customer logs in to the portal. */
    user_id: ref(() => users, 'set null'),
    member_id: ref(() => members, 'set null'),
    /** How the customer came to his member: entered by him, assigned to him, or taken over from another member. */
    creation_method: text({ enum: ['direct', 'assigned', 'reassigned'] })
      .notNull()
      .default('direct'),
    status_id: ref(() => customerStatuses),
    sub_status_id: ref(() => customerStatuses),
    kind_id: ref(() => customerKinds),
    sub_kind_id: ref(() => customerKinds),
    category_id: ref(() => customerCategories),
    /** Values of the company's own fields, with keys such as `field_12`. */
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

    gender: text({ enum: genders }).notNull().default('none'),
    birthday: day(),
    national_id: code(),
    profession: text(),
    client_code: text(),
    record_number: code(),
    tax_card_number: code(),

    referral: text().notNull(),
    costing_type: text({ enum: costingTypes }).notNull().default('organic'),
    cost: money().notNull().default(0),
    /** His part of what marketing has cost. If his cost is another one, somebody has entered that. */
    shared_cost: secret(money().notNull().default(0)),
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

    lms: json<StudentState>().notNull().default({ stage: 'pending', is_working: false }),

    search_text: searchText(),

    // The CRM updates these whenever a call or an order changes.
    first_call_id: refAbove('set null'),
    last_call_id: refAbove('set null'),
    first_order_id: refAbove('set null'),
    crm_progress: text({ enum: Object.keys(progressSteps) as [keyof typeof progressSteps] }),
    crm_progress_type: text({ enum: ['invoice', 'contract'] }),
  },
  { model: modelClass.customer, unique: [['user_id']] },
)

export interface ContactPhone {
  value: string
  /** The country code of two letters. */
  country: string
}

/** The columns of a table of contacts, without the owner. */
export const contactColumns = () => ({
  is_primary: flag(),
  name: text().notNull(),
  contact_phone: json<ContactPhone>().notNull(),
  /** The same phone number in the form by which it is found, however it was typed. */
  number: secret(text()).notNull(),
  email: email(),
  job_title: text(),
  national_id: code(),
  address: text(),
  location: text(),
})

export const customerContacts = table(
  'customer_contacts',
  { customer_id: ref(() => customers, 'cascade').notNull(), ...contactColumns() },
  { indexes: [['number']] },
)

/** A customer's locations, such as shops and offices. */
export const customerBranches = table('customer_branches', {
  customer_id: ref(() => customers, 'cascade').notNull(),
  name: text().notNull(),
  code: text(),
  location: text(),
  contact_phone: json<ContactPhone>(),
  contact_name: text(),
  contact_email: email(),
  address: text(),
})

export const customerTags = table(
  'customer_tags',
  { customer_id: ref(() => customers, 'cascade').notNull(), tag_id: ref(() => tags, 'cascade').notNull() },
  { unique: [['customer_id', 'tag_id']] },
)

/** Fields that a company has added to its customers. */
export const customerFields = table('customer_fields', {
  ...ownFieldColumns(['text', 'email', 'number', 'select', 'date']),
  /** The customer can change the value in the portal. */
  user_editable: flag(),
  /** The value is printed on the customer's data sheet. */
  is_public: flag(),
  customer_root_type: text({ enum: customerRoots }).notNull().default('customer'),
})

type CustomerRow = typeof customers.$inferSelect
declare module '../../core/context' {
  interface SessionCustomer extends CustomerRow {}
}
