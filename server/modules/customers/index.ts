import { and, eq, inArray, or } from 'drizzle-orm'
import { defineApp } from '../../core/app-module'
import type { Context } from '../../core/context'
import { get, post } from '../../core/endpoint'
import { asList, asObject } from '../../core/query'
import { tie } from '../../core/record'
import { forbidden, type FieldErrors } from '../../core/refusal'
import { matches, resource, type ResourceOptions } from '../../core/resource'
import { users } from '../auth/tables'
import { checkPlace } from '../central/places'
import { tags } from '../common/tables'
import { settingValue } from '../settings/values'
import { withinFilters } from '../team/access'
import './account'
import classes from './classes'
import { dialledNumber, readContacts, storeContacts } from './contacts'
import { refuseDuplicate } from './duplicates'
import fields, { readCustom, withCustomValue } from './fields'
import './portal'
import { createPortalUser } from './portal-user'
import { customerRecord, portalCustomer } from './record'
import { sample } from './seed'
import { customerContacts, customers, customerTags } from './tables'

const path = 'modules/common/resources/customers'

const ofContacts = ({ db }: Context, found: ReturnType<typeof matches>) =>
  inArray(customers.id, db.select({ id: customerContacts.customer_id }).from(customerContacts).where(found))

/** Pickers of companies look for the name alone; other searches also find people, numbers and the company's own fields. */
const search = (given: unknown, context: Context) => {
  const text = String(given).trim()
  const named = matches([customers.company_name], text)
  if (!text || context.query.searchBy === 'company_name') return named
  // However the number begins at home, abroad it does not begin with a zero.
  const digits = /^[\d\s()+-]{4,}$/.test(text) ? text.replace(/\D/g, '').replace(/^0+/, '') : ''
  const contact = or(
    matches([customerContacts.name, customerContacts.email], text),
    matches([customerContacts.number], digits),
  )
  return or(named, ofContacts(context, contact), withCustomValue(text))
}

const checkRoot = async (context: Context, root: unknown): Promise<FieldErrors> => {
  const enabled = ['customer', ...(await settingValue<unknown[]>(context, 'shared', 'customer_roots'))]
  return enabled.includes(root) ? {} : { root_type: 'wrong' }
}

const check: ResourceOptions['check'] = async (context, values, before) => {
  const errors: FieldErrors = {}
  const { root_type } = { ...before, ...values }
  const newRoot = root_type !== before?.root_type
  if (newRoot) Object.assign(errors, await checkRoot(context, root_type))
  if (values.country_code || values.state_id) Object.assign(errors, await checkPlace(context, { ...before, ...values }))
  if ('currency' in values) values.currency ??= await settingValue(context, 'general', 'app_currency')
  if ('custom' in values || newRoot) {
    const read = await readCustom(context, root_type, asObject(values.custom), before?.custom)
    values.custom = read.custom
    Object.assign(errors, read.errors)
  }
  if (Object.keys(errors).length) return errors

  const contacts =
    before && context.body.contacts === undefined ? [] : await readContacts(context, context.body.contacts)
  const numbers = contacts.map(({ number }) => number)
  await refuseDuplicate(context, { name: values.company_name, numbers }, before)
}

/** Tags are sent by name; new names become tags. */
const tagIds = async ({ db }: Context, given: unknown) => {
  const names = asList(given).map(tag => String(tag?.name ?? tag).trim())
  const wanted = [...new Set(names.filter(Boolean))]
  if (!wanted.length) return []
  await db
    .insert(tags)
    .values(wanted.map(name => ({ name })))
    .onConflictDoNothing()
  return (await db.select().from(tags).where(inArray(tags.name, wanted))).map(({ id }) => id)
}

/** What customers may change of their own record, beside their contacts. */
const ownFields = ['company_name', 'gender', 'birthday', 'national_id', 'address', 'custom']

const options: ResourceOptions = {
  fields: [
    ...ownFields,
    ...['company_state', 'root_type', 'type', 'member_id', 'category_id'],
    ...['industry_id', 'country_code', 'state_id', 'area_id', 'location', 'website'],
    ...['profession', 'client_code', 'record_number', 'tax_card_number'],
    ...['referral', 'costing_type', 'cost', 'marketing_provider', 'campaign_name', 'brick_name'],
    ...['class', 'adoption_class', 'rating', 'notes'],
    ...['currency', 'payment_amount_limit', 'payment_days_limit', 'payment_amount_extend', 'payment_days_extend'],
  ],
  where: { search },
  rights: {
    create: 'common_create_customers',
    update: 'common_update_customers',
    delete: 'common_update_customers',
  },
  check,
  saved: async (context, { id }, body) => {
    if (body.contacts !== undefined) await storeContacts(context, id, await readContacts(context, body.contacts))
    if (body.tags !== undefined)
      return tie(context, customerTags, { customer_id: id }, 'tag_id', await tagIds(context, body.tags))
  },
  /** The customer's login goes with him. */
  remove: async ({ db }, { id, user_id }) => {
    await db.delete(customers).where(eq(customers.id, id))
    if (user_id) await db.delete(users).where(eq(users.id, user_id))
  },
}

const findByNumber = async (context: Context) => {
  const number = await dialledNumber(context, context.params.number)
  const dialled = ofContacts(context, eq(customerContacts.number, number))
  const [data = null] = await customerRecord.select(context, and(dialled, withinFilters(context, customers)))
  return { data }
}

const [updateOwn] = resource('account/customer', customerRecord, { ...options, fields: ownFields, methods: ['update'] })

/** A customer changes his own record in the portal. */
const changeOwnRecord = async (context: Context) => {
  if (!context.customer) throw forbidden()
  const { id } = context.customer
  const allowed = [...ownFields, 'contacts'].filter(field => field in context.body)
  const body = Object.fromEntries(allowed.map(field => [field, context.body[field]]))
  const answer = (await updateOwn.answer({ ...context, body, params: { id: String(id) } })) as object
  return { ...answer, data: await portalCustomer(context, id) }
}

const endpoints = [
  ...fields,
  ...classes,
  get(`${path}/phone_number/{number}`, findByNumber),
  post(`${path}/{id}/create-user`, createPortalUser, { can: 'common_update_customers', ownTransactions: true }),
  ...resource(path, customerRecord, options),
  post('account/customer', changeOwnRecord, { for: 'customer' }),
]

export default defineApp({ endpoints, sample })
