import { extraTaxes } from '@contract/extra-tax'
import { modelClass } from '@contract/models'
import { quotationRateTypes, quotationStages, quotationStatuses, quotationTypes } from '@contract/quotations'
import { integer, text } from 'drizzle-orm/pg-core'
import {
  day,
  email,
  flag,
  json,
  localText,
  moment,
  money,
  noon,
  numericRate,
  quantity,
  ref,
  table,
} from '../../core/columns'
import { calls } from '../calls/tables'
import { contactColumns, customers, type ContactPhone } from '../customers/tables'
import { items } from '../items/tables'
import { projects } from '../projects/tables'
import { members } from '../team/tables'

const amount = () => money().notNull().default(0)
const rateType = () => text({ enum: quotationRateTypes }).notNull().default('no')

/**
 * What the company offers to a customer, or to somebody who is not a customer yet. All amounts are in the quotation's
 * own currency.
 */
export const customerQuotations = table(
  'customer_quotations',
  {
    member_id: ref(() => members, 'set null'),
    /** The member who has written it for the responsible member. */
    author_id: ref(() => members, 'set null'),
    is_customer: flag(true),
    customer_id: ref(() => customers),
    client_name: text(),
    client_email: email(),
    client_phone: json<ContactPhone>(),
    client_address: text(),
    project_id: ref(() => projects, 'set null'),
    call_id: ref(() => calls, 'set null'),

    type: text({ enum: quotationTypes }).notNull().default('attachment'),
    stage: text({ enum: quotationStages }).notNull().default('create'),
    status: text({ enum: quotationStatuses }).notNull().default('pending'),
    refuse_reason: text(),
    tag: text(),
    accepted_at: moment(),
    invoice_date: noon(),
    due_date: day().notNull(),
    notes: localText(),
    terms: localText(),
    po: text(),
    /** The layout of an invoice that is created from it. */
    template_id: integer(),

    currency: text().notNull(),
    /** The rate on the day when the quotation got its currency, so that reports can add up quotations. */
    currency_rate: numericRate().notNull(),
    tax_type: rateType(),
    /** Default value for new lines, like `discount_value`. */
    tax_value: amount(),
    discount_type: rateType(),
    discount_value: amount(),
    extra_tax: text({ enum: extraTaxes }),
    /** Before discounts and tax. */
    subtotal: amount(),
    discount_amount: amount(),
    tax_amount: amount(),
    extra_tax_value: amount(),
    extra_tax_amount: amount(),
    /** The total of the offer. */
    price: money().notNull(),

    // Only for outside programs; no screen shows them.
    is_draft: flag(true),
    paid_at: moment(),
    paid_amount: amount(),
    payment_status: text(),
    payment_method: text(),
    bank_account_id: integer().notNull().default(0),
  },
  { model: modelClass.customerQuotation, indexes: [['created_at']] },
)

const ofQuotation = () => ({ quotation_id: ref(() => customerQuotations, 'cascade').notNull() })

export const quotationItems = table(
  'customer_quotation_items',
  {
    ...ofQuotation(),
    position: integer().notNull(),
    /** Empty for a line that was typed by hand. */
    item_id: ref(() => items),
    name: text().notNull(),
    description: text(),
    code: text(),
    brand: text(),
    quantity: quantity().notNull(),
    unit_capacity: quantity().notNull().default(0),
    unit_amount: quantity().notNull().default(0),
    price: amount(),
    cost: amount(),
    discount_value: amount(),
    discount_amount: amount(),
    tax_value: amount(),
    tax_included: flag(),
    tax_amount: amount(),
    /** After the discount and before tax. */
    total_price: amount(),
    /** The texts in columns that the company has added, by the ids of the columns. */
    extra_data: json<Record<string, string>>(),
  },
  { model: modelClass.customerQuotationItem },
)

export const quotationContacts = table(
  'customer_quotation_contacts',
  { ...ofQuotation(), ...contactColumns() },
  { indexes: [['number']] },
)

export const quotationParticipants = table(
  'customer_quotation_participants',
  { ...ofQuotation(), member_id: ref(() => members, 'cascade').notNull() },
  { unique: [['quotation_id', 'member_id']] },
)

export type QuotationRow = typeof customerQuotations.$inferSelect
