import { costingTypes, marketingSources } from '@contract/crm'
import { genders } from '@contract/customers'
import { modelClass } from '@contract/models'
import { text } from 'drizzle-orm/pg-core'
import { code, completeRef, day, flag, moment, money, ref, secret, table } from '../../core/columns'
import { calls } from '../calls/tables'
import { industries, states } from '../central/tables'
import { areas, tags } from '../common/tables'
import { contactColumns, customers, customerStatuses } from '../customers/tables'
import { items } from '../items/tables'
import { members } from '../team/tables'

/** The columns that a customer takes over from his lead under the same names. */
const inherited = {
  status_id: ref(() => customerStatuses),
  sub_status_id: ref(() => customerStatuses),
  industry_id: ref(() => industries)
    .notNull()
    .default(1),
  country_code: text(),
  state_id: ref(() => states),
  area_id: ref(() => areas),
  address: text(),
  notes: text(),
  gender: text({ enum: genders }).notNull().default('none'),
  birthday: day(),
  client_code: text(),
  record_number: code(),
  tax_card_number: code(),
  referral: text().notNull(),
  marketing_provider: text(),
  campaign_name: text(),
  costing_type: text({ enum: costingTypes }).notNull().default('organic'),
  cost: money().notNull().default(0),
}

type Inherited = keyof typeof inherited
export const inheritedFields = Object.keys(inherited) as Inherited[]

export const inheritedOf = <Row extends Partial<Record<Inherited, unknown>>>(row: Row) =>
  Object.fromEntries(inheritedFields.map(name => [name, row[name]])) as Pick<Row, Inherited>

export const leads = table(
  'leads',
  {
    company: text().notNull(),
    ...inherited,
    /** His part of what marketing has cost. If his cost is another one, somebody has entered that. */
    shared_cost: secret(money().notNull().default(0)),
    representative_id: ref(() => members, 'set null'),
    /** The member who last gave it to somebody else. */
    reassign_member_id: ref(() => members, 'set null'),
    reassigned_at: moment(),
    /** The customer who was created from it. */
    customer_id: ref(() => customers, 'set null'),
  },
  { model: modelClass.crmLead, indexes: [['created_at']] },
)

completeRef(calls.lead_id, leads)

const ofLead = () => ({ lead_id: ref(() => leads, 'cascade').notNull() })

export const leadContacts = table('lead_contacts', { ...ofLead(), ...contactColumns() }, { indexes: [['number']] })

export const leadTags = table(
  'lead_tags',
  { ...ofLead(), tag_id: ref(() => tags, 'cascade').notNull() },
  { unique: [['lead_id', 'tag_id']] },
)

/** The items in which a lead is interested. */
export const leadItems = table(
  'lead_items',
  { ...ofLead(), item_id: ref(() => items, 'cascade').notNull() },
  { unique: [['lead_id', 'item_id']] },
)

/**
 * Money spent on finding leads during a period. Source, agency and country limit which leads are covered, if they are
 * set.
 */
export const leadReferralCosts = table('lead_referral_costs', {
  member_id: ref(() => members, 'set null'),
  referral: text({ enum: marketingSources }),
  marketing_provider: text(),
  country_code: text(),
  cost_amount: money().notNull(),
  from: moment().notNull(),
  to: moment().notNull(),
  override_leads: flag(true),
  override_customers: flag(true),
})

export type LeadRow = typeof leads.$inferSelect
