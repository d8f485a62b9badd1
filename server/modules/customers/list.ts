import { plainLetters } from '@contract/letters'
import { isTruthy, plainPhoneNumber, westernDigits } from '@contract/values'
import { and, eq, inArray, isNotNull, like, or, sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import type { Context } from '../../core/context'
import { asIds } from '../../core/query'
import type { Fields } from '../../core/record'
import { during, equals, matches, type ListFilter } from '../../core/resource'
import { anywhere, storedSearch } from '../../core/search'
import { isCountry } from '../central/places'
import { countries } from '../central/tables'
import { tags } from '../common/tables'
import { withinFilters } from '../team/access'
import { members } from '../team/tables'
import { ofOpenableCustomers } from './access'
import { dialledNumber, plainNumber } from './contacts'
import { withCustomValue } from './fields'
import { customerRecord } from './record'
import { customerContacts, customers, customerTags } from './tables'
import { tagNames } from './tags'

const ofContacts = ({ db }: Context, found: SQL | undefined) =>
  found && inArray(customers.id, db.select({ id: customerContacts.customer_id }).from(customerContacts).where(found))

/** Local numbers may begin with a zero, but international ones do not, so the zero is removed. */
const plainDigits = (text: string) => westernDigits(text).replace(/\D/g, '').replace(/^0+/, '')

/** What a filter for phone numbers looks for. A text without digits finds nobody. */
export const soughtDigits = (phone: unknown) => {
  const typed = plainPhoneNumber(phone)?.trim()
  return typed && (plainDigits(typed) || typed)
}

/** Records whose customer has a contact with these digits in his number. */
export const byCustomerPhone =
  (customer: PgColumn) =>
  (phone: unknown, { db }: Context) => {
    const found = matches([customerContacts.number], soughtDigits(phone))
    return (
      found && inArray(customer, db.select({ id: customerContacts.customer_id }).from(customerContacts).where(found))
    )
  }

/** The same for records that show a `reachedCustomer`: it finds no number that the caller may not see. */
export const byReachedPhone = (customer: PgColumn) => (phone: unknown, context: Context) => {
  const found = byCustomerPhone(customer)(phone, context)
  return found && and(found, ofOpenableCustomers(context, customer))
}

/** The id of the customer who has a contact with this number, however it is written and whoever looks after him. */
export const customerWithNumber = async (context: Context, typed: string): Promise<number | undefined> => {
  const number = await dialledNumber(context, typed)
  // Contacts without a phone have no number to search for.
  if (!number) return undefined
  const dialled = ofContacts(context, eq(customerContacts.number, number))
  const [found] = await context.db
    .select({ id: customers.id })
    .from(customers)
    .where(and(dialled, withinFilters(context, customers)))
    .orderBy(customers.id)
    .limit(1)
  return found?.id
}

/** The digits of a text that may be a phone number. */
export const digitsOf = (text: string) => (/^[\d\s()+-]{4,}$/.test(westernDigits(text)) ? plainDigits(text) : '')

/**
 * Separates the values of the company's own fields from the rest of the search text. They count only while their field
 * is marked as searchable.
 */
const ownValuesFollow = '\u001f'

const stored = storedSearch(customerRecord, ({ company_name, client_code, contacts, custom }) => [
  company_name,
  client_code,
  ...contacts.flatMap(({ name, email, contact_phone: { value, country } }) => [
    name,
    email,
    plainNumber(value, country),
  ]),
  ownValuesFollow,
  ...Object.values(custom).map(String),
])

/** Only for data from before 2026-12-30: fills or renews the search texts of stored customers. */
export const { fill: fillSearch, renew: renewSearch } = stored

/** First searches everything that is stored, which is fast, and then checks the results precisely. */
const foundBy = (text: string) => {
  const beforeOwnValues = sql`split_part(${customers.search_text}, ${ownValuesFollow}, 1)`
  return and(stored(text), or(like(beforeOwnValues, anywhere(plainLetters(text))), withCustomValue(text)))
}

/** Pickers of companies search only the name. Other searches also find codes, contacts, numbers and own fields. */
const search: ListFilter = (given, { query }) => {
  const text = westernDigits(String(given).trim())
  if (!text) return undefined
  if (query.searchBy === 'company_name') return and(stored(text), matches([customers.company_name], text))
  const digits = digitsOf(text)
  return digits && !text.includes(digits) ? or(foundBy(digits), foundBy(text)) : foundBy(digits || text)
}

const plainColumns = [
  'root_type',
  'status_id',
  'sub_status_id',
  'kind_id',
  'sub_kind_id',
  'category_id',
  'industry_id',
  'country_code',
  'state_id',
  'area_id',
  'referral',
  'costing_type',
  'marketing_provider',
  'campaign_name',
  'class',
  'creation_method',
  'crm_progress',
] as const

/** The filters for lists of customers, by the name of their query field. */
export const customerFilters: Record<string, ListFilter> = {
  ...Object.fromEntries(plainColumns.map(name => [name, (value: unknown) => equals(customers[name], value)])),
  search,
  state: value => equals(customers.company_state, value),
  date_range: (range, context) => during(customers.created_at, range, context),
  contact_email: (text, context) => ofContacts(context, matches([customerContacts.email], text)),
  phone_number: (phone, context) => {
    const text = String(phone?.value ?? phone)
    return ofContacts(context, matches([customerContacts.number], digitsOf(text) || text))
  },
  has_email: (wanted, context) =>
    isTruthy(wanted) ? ofContacts(context, isNotNull(customerContacts.email)) : undefined,
  country_id: (country, { db }) =>
    country
      ? inArray(customers.country_code, db.select({ code: countries.code }).from(countries).where(isCountry(country)))
      : undefined,
  tags: (given, { db }) => {
    const names = tagNames(given)
    const tagged = db
      .select({ id: customerTags.customer_id })
      .from(customerTags)
      .innerJoin(tags, eq(tags.id, customerTags.tag_id))
    return names.length ? inArray(customers.id, tagged.where(inArray(tags.name, names))) : undefined
  },
  /** All branches share the customers. The customers of a branch are those of its members. */
  branch_id: (given, { db }) => {
    const ids = asIds(given)
    return ids.length
      ? inArray(customers.member_id, db.select({ id: members.id }).from(members).where(inArray(members.branch_id, ids)))
      : undefined
  },
}

/** Apps further up use it to add filters for lists and exports of customers, and fields of their full record. */
export const extendCustomers = ({ where, fields }: { where?: Record<string, ListFilter>; fields?: Fields }) => {
  Object.assign(customerFilters, where)
  Object.assign(customerRecord.fields, fields)
}
