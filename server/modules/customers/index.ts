/*
 * Puts the customers app together and offers its parts to other apps. The endpoint list joins
 * resource definitions, single routes and the lists of the neighbouring modules, and `defineApp`
 * receives it with the seed data, search upkeep and field names. Importing `./portal` has an
 * effect of its own: it registers the customer lookups with the portal while loading. A customer's
 * change to his own record passes through an update handler that is built here but called directly
 * instead of being listed as an endpoint.
 */
import { eq } from 'drizzle-orm'
import { defineApp } from '../../core/app-module'
import type { Context } from '../../core/context'
import { get, post } from '../../core/endpoint'
import { forbidden } from '../../core/refusal'
import { resource } from '../../core/resource'
import { customersOfTeam, openableCustomers, pickableCustomers } from './access'
import './account'
import branches from './branches'
import classes from './classes'
import { changing, customerChanges, customersPath, ownFields } from './changes'
import fields from './fields'
import { importCustomers } from './import'
import { customerFilters, customerWithNumber, fillSearch, renewSearch } from './list'
import './portal'
import { createPortalUser } from './portal-user'
import { reassignCustomers } from './reassign'
import { calledCustomer, customerRecord, portalCustomer } from './record'
import { needs, sample } from './seed'
import { customerSheet } from './sheet'
import { customers } from './tables'
import { fieldNames } from './texts'

// What other apps use.
export {
  faultOfCustomer,
  handedCustomers,
  historyOf,
  ofOpenableCustomers,
  openableCustomers,
  ownCustomers,
  pickableCustomers,
} from './access'
export { checkClasses, firstStatus } from './classes'
export { contactCells, contactsIn } from './contact-cells'
export { contactLines, defaultCountry, dialledNumber, plainNumber, readPhone, visitorsNumber } from './contacts'
export { duplicateReader, holdersOf, ofCustomers, takenFrom, type Named } from './duplicates'
export { customerFinder } from './finder'
export { companyReader } from './import'
export { storeCustomers } from './store'
export {
  byCustomerPhone,
  byReachedPhone,
  customerFilters,
  customerWithNumber,
  digitsOf,
  extendCustomers,
  soughtDigits,
} from './list'
export { tellGiven } from './notices'
export { onCustomerGiven } from './reassign'
export {
  branchRecord,
  categoryRecord,
  customerRecord,
  industryRecord,
  portalValues,
  printedCustomer,
  reachedCustomer,
  shortCustomer,
  withoutReach,
  type Customer,
  type ShortCustomer,
} from './record'
export { askedTags, customerDimensions, ofCustomer, ofTags } from './report-filters'
export { checkCustomer, firstAssignment } from './rules'
export { agencyOf } from './seed'
export { customerSheet } from './sheet'
export { tagNames, tagsNamed } from './tags'
export { texts } from './texts'

/** Somebody who answers the phone may see who is calling, even if the customer belongs to another member. */
const findByNumber = async (context: Context) => {
  // The number is resolved to an id first, and the record is then read through `calledCustomer`,
  // which gives only the id, company name, member and primary contact. An unknown number, or a
  // text that holds no number, answers with null data instead of a refusal.
  const id = await customerWithNumber(context, context.params.number)
  return { data: id ? (await calledCustomer.select(context, eq(customers.id, id)))[0] : null }
}

/**
 * The fields and methods follow the spread so that they replace any that `changing` brings along.
 */
const { update: updateOwn } = resource('account/customer', customerRecord, {
  ...changing,
  fields: ownFields,
  methods: ['update'],
}).endpoints

/** For customers who change their own record in the portal. */
const changeOwnRecord = async (context: Context) => {
  // The id comes from the context and not from the request, so a customer can reach no record but
  // his own.
  if (!context.customer) throw forbidden()
  const { id } = context.customer
  // Only keys present in the body are copied. A field that was not sent stays absent rather than
  // becoming undefined, and a key outside this list is dropped.
  const allowed = [...ownFields, 'contacts'].filter(field => field in context.body)
  const body = Object.fromEntries(allowed.map(field => [field, context.body[field]]))
  // The handler reads the id from `params`, as if it came from a path, hence the text form. Its
  // data is then replaced by a fresh `portalCustomer`, because the full record also holds what
  // members have noted about him.
  const answer = (await updateOwn.answer({ ...context, body, params: { id: String(id) } })) as object
  return { ...answer, data: await portalCustomer(context, id) }
}

/** `listed` gives the condition of the list for a query. Use it for actions on all customers that a filter finds. */
export const customerList = resource(customersPath, customerRecord, {
  methods: ['list'],
  fields: [],
  scope: pickableCustomers,
  narrowed: customersOfTeam,
  where: customerFilters,
  called: ['company_name', 'client_code'],
  sheet: customerSheet,
  rangedExport: 'GET',
  rights: { export: 'common_export_customers' },
})

/**
 * The list and the single record are separate resources because their scopes differ:
 * `pickableCustomers` for the list, `openableCustomers` for one record.
 */
const endpoints = [
  ...customerList,
  ...resource(customersPath, customerRecord, { methods: ['get'], fields: [], scope: openableCustomers }),
  ...customerChanges,
  get(`${customersPath}/phone_number/{number}`, findByNumber),
  post(`${customersPath}/{id}/create-user`, createPortalUser, {
    can: 'common_update_customers',
    ownTransactions: true,
    ignores: ['customer_id'],
  }),
  post(`${customersPath}/reassign-member`, reassignCustomers, { can: 'common_update_customers' }),
  importCustomers,
  post('account/customer', changeOwnRecord, { for: 'customer' }),
  ...fields,
  ...classes,
  ...branches,
]

/**
 * The two search entries come after the spread, so they win over entries of the same name in
 * `needs`.
 */
export default defineApp({
  endpoints,
  needs: { ...needs, customer_search: fillSearch, customer_search_plain_letters: renewSearch },
  sample,
  fieldNames,
})
