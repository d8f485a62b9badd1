/*
 * Describes how a customer is created, changed and deleted, as one set of options that two
 * resources share. `customerChanges` runs it with rights, a scope and the check for duplicates;
 * `importedCustomers` has no methods and puts the plain check in its place. Values and contacts
 * pass `check` first. `saved` then works from the stored row: it tells a newly given member and
 * feeds the lists of names.
 */
import { namedRecordGroups } from '@contract/customers'
import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { resource, type ResourceOptions } from '../../core/resource'
import { users } from '../auth/tables'
import { namedRecords } from '../common/tables'
import { ownCustomers } from './access'
import { contactLines } from './contacts'
import { refuseDuplicate } from './duplicates'
import { tellGiven } from './notices'
import { customerRecord } from './record'
import { checkCustomer, completeCustomer } from './rules'
import { customerContacts, customers } from './tables'
import { tagLines } from './tags'

export const customersPath = 'modules/common/resources/customers'

/** Adds what was typed to the lists that the pickers of these fields offer. */
const nameChoices = async ({ db }: Context, customer: typeof customers.$inferSelect) => {
  const named = Object.entries(namedRecordGroups).flatMap(([field, group]) => {
    const name = customer[field as keyof typeof namedRecordGroups]
    return name ? [{ group, name }] : []
  })
  // An insert without rows is an error in drizzle, hence the test for length. A name that its list
  // already has is skipped, so saving the same customer again adds nothing.
  if (named.length) await db.insert(namedRecords).values(named).onConflictDoNothing()
}

/** What customers may change in their own record besides their contacts. */
export const ownFields = ['company_name', 'gender', 'birthday', 'national_id', 'address', 'custom'] as const

const lines = { contacts: contactLines(customerContacts, 'customer_id'), tags: tagLines }

export const changing: ResourceOptions<typeof customers, typeof lines> = {
  // prettier-ignore
  fields: [
    ...ownFields, 'company_state', 'root_type', 'type', 'member_id', 'lms',
    'status_id', 'sub_status_id', 'kind_id', 'sub_kind_id', 'category_id', 'industry_id',
    'country_code', 'state_id', 'area_id', 'location', 'website',
    'profession', 'client_code', 'record_number', 'tax_card_number',
    'referral', 'costing_type', 'cost', 'marketing_provider', 'campaign_name', 'brick_name',
    'class', 'adoption_class', 'rating', 'notes',
    'currency', 'payment_amount_limit', 'payment_days_limit', 'payment_amount_extend', 'payment_days_extend',
  ],
  lines,
  complete: completeCustomer,
  // The search for duplicates runs only once the fields are right. Its result is not returned, so
  // it can stop the save only by throwing. `before` goes along so that a customer is not taken for
  // his own duplicate.
  async check(context, values, before, { contacts }) {
    const errors = await checkCustomer(context, values, before)
    if (Object.keys(errors).length) return errors
    await refuseDuplicate(
      context,
      { name: values.company_name, numbers: contacts.flatMap(({ number }) => number || []) },
      before,
    )
  },
  // For a new customer `before` is missing, so a member chosen at once is told too. Saving with
  // the same member tells nobody.
  async saved(context, row, _body, before) {
    const { member_id, company_name } = row
    if (member_id && member_id !== before?.member_id) tellGiven(context, member_id, [company_name])
    await nameChoices(context, row)
  },
  /** The customer's login is deleted with him. */
  async remove({ db }, { id, user_id }) {
    await db.delete(customers).where(eq(customers.id, id))
    if (user_id) await db.delete(users).where(eq(users.id, user_id))
  },
}

/** Other apps use it to create and change customers, for example when a lead becomes one. */
export const customerChanges = resource(customersPath, customerRecord, {
  ...changing,
  methods: ['create', 'update', 'delete'],
  scope: ownCustomers,
  rights: { create: 'common_create_customers', update: 'common_update_customers', delete: 'common_update_customers' },
})

/** For spreadsheets, whose reader has looked for duplicates in all rows at once. */
export const importedCustomers = resource(customersPath, customerRecord, {
  ...changing,
  methods: [],
  check: checkCustomer,
  apart: true,
})
