import { eq } from 'drizzle-orm'
import { defineApp } from '../../core/app-module'
import type { Context } from '../../core/context'
import { get, post } from '../../core/endpoint'
import { tie } from '../../core/record'
import { forbidden } from '../../core/refusal'
import { resource, type ResourceOptions } from '../../core/resource'
import { users } from '../auth/tables'
import { listedCustomers, openableCustomers, ownCustomers } from './access'
import './account'
import branches from './branches'
import classes from './classes'
import { contactLines } from './contacts'
import { refuseDuplicate } from './duplicates'
import fields from './fields'
import { importCustomers } from './import'
import { customerFilters, customerWithNumber, fillSearch, renewSearch } from './list'
import './portal'
import { createPortalUser } from './portal-user'
import { reassignCustomers } from './reassign'
import { calledCustomer, customerRecord, portalCustomer } from './record'
import { checkCustomer, completeCustomer } from './rules'
import { needs, sample } from './seed'
import { customerSheet } from './sheet'
import { customerContacts, customers, customerTags } from './tables'
import { tagsNamed } from './tags'
import { fieldNames } from './texts'

// What other apps use.
export { faultOfCustomer, handedCustomers, openableCustomers, ownCustomers, pickableCustomers } from './access'
export { checkClasses, firstStatus } from './classes'
export { contactCells, contactsIn } from './contact-cells'
export {
  contactLines,
  defaultCountry,
  dialledNumber,
  plainNumber,
  readContacts,
  readPhone,
  visitorsNumber,
} from './contacts'
export { duplicationRule } from './duplicates'
export { customerFinder } from './finder'
export { companyReader, duplicateReader, storeCustomers } from './import'
export { byCustomerPhone, customerFilters, customerWithNumber, digitsOf, extendCustomers, soughtDigits } from './list'
export { receivingMember } from './reassign'
export {
  branchRecord,
  categoryRecord,
  customerRecord,
  industryRecord,
  portalValues,
  printedCustomer,
  shortCustomer,
  type Customer,
  type ShortCustomer,
} from './record'
export { askedTags, customerDimensions, ofCustomer, ofTags } from './report-filters'
export { firstAssignment } from './rules'
export { agencyOf } from './seed'
export { customerSheet } from './sheet'
export { tagIdsOf, tagNames, tagsNamed } from './tags'
export { texts } from './texts'

const path = 'modules/common/resources/customers'

/** What customers may change in their own record besides their contacts. */
const ownFields = ['company_name', 'gender', 'birthday', 'national_id', 'address', 'custom'] as const

const lines = { contacts: contactLines(customerContacts, 'customer_id') }

const changing: ResourceOptions<typeof customers, typeof lines> = {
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
  async check(context, values, before, { contacts }) {
    const errors = await checkCustomer(context, values, before)
    if (Object.keys(errors).length) return errors
    await refuseDuplicate(
      context,
      { name: values.company_name, numbers: contacts.flatMap(({ number }) => number || []) },
      before,
    )
  },
  async saved(context, { id }, body) {
    if (body.tags === undefined) return
    const tagIds = (await tagsNamed(context, body.tags)).map(tag => tag.id)
    return tie(context, customerTags, { customer_id: id }, 'tag_id', tagIds)
  },
  /** The customer's login is deleted with him. */
  async remove({ db }, { id, user_id }) {
    await db.delete(customers).where(eq(customers.id, id))
    if (user_id) await db.delete(users).where(eq(users.id, user_id))
  },
}

/** Somebody who answers the phone may see who is calling, even if the customer belongs to another member. */
const findByNumber = async (context: Context) => {
  const id = await customerWithNumber(context, context.params.number)
  return { data: id ? (await calledCustomer.select(context, eq(customers.id, id)))[0] : null }
}

const { update: updateOwn } = resource('account/customer', customerRecord, {
  ...changing,
  fields: ownFields,
  methods: ['update'],
}).endpoints

/** For customers who change their own record in the portal. */
const changeOwnRecord = async (context: Context) => {
  if (!context.customer) throw forbidden()
  const { id } = context.customer
  const allowed = [...ownFields, 'contacts'].filter(field => field in context.body)
  const body = Object.fromEntries(allowed.map(field => [field, context.body[field]]))
  const answer = (await updateOwn.answer({ ...context, body, params: { id: String(id) } })) as object
  return { ...answer, data: await portalCustomer(context, id) }
}

/** `listed` gives the condition of the list for a query. Use it for actions on all customers that a filter finds. */
export const customerList = resource(path, customerRecord, {
  methods: ['list'],
  fields: [],
  scope: listedCustomers,
  where: customerFilters,
  sheet: customerSheet,
  rangedExport: 'GET',
  rights: { export: 'common_export_customers' },
})

/** Other apps use it to create and change customers, for example when a lead becomes one. */
const customerChanges = resource(path, customerRecord, {
  ...changing,
  methods: ['create', 'update', 'delete'],
  scope: ownCustomers,
  rights: { create: 'common_create_customers', update: 'common_update_customers', delete: 'common_update_customers' },
})

const endpoints = [
  ...customerList,
  ...resource(path, customerRecord, { methods: ['get'], fields: [], scope: openableCustomers }),
  ...customerChanges,
  get(`${path}/phone_number/{number}`, findByNumber),
  post(`${path}/{id}/create-user`, createPortalUser, { can: 'common_update_customers', ownTransactions: true }),
  post(`${path}/reassign-member`, reassignCustomers, { can: 'common_update_customers' }),
  importCustomers,
  post('account/customer', changeOwnRecord, { for: 'customer' }),
  ...fields,
  ...classes,
  ...branches,
]

export default defineApp({
  endpoints,
  needs: { ...needs, customer_search: fillSearch, customer_search_letters: renewSearch },
  sample,
  fieldNames,
})
