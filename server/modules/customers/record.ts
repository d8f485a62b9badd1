import { and, type SQL } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { idsOf, linked, many, one, only, record, withheldBut, type Field, type RecordFrom } from '../../core/record'
import { portalUser } from '../auth/users'
import { countryField, stateField } from '../central/places'
import { industries } from '../central/tables'
import { areaRecord } from '../common/areas'
import { tags } from '../common/tables'
import { translatedName } from '../common/translated-name'
import { shortMember } from '../team/members'
import { openableCustomers, ownCustomers } from './access'
import { inPortal } from './fields'
import {
  customerBranches,
  customerCategories,
  customerContacts,
  customerFields,
  customerKinds,
  customers,
  customerStatuses,
  customerTags,
} from './tables'

export const contactRecord = record(customerContacts)
const contacts = many(() => contactRecord, 'customer_id')

export const industryRecord = record(industries, {
  name: ({ locale }, rows: (typeof industries.$inferSelect)[]) => rows.map(({ name }) => name[locale]),
})

export const categoryRecord = record(customerCategories, translatedName)

export const branchRecord = record(customerBranches)

const [status, kind] = [record(customerStatuses), record(customerKinds)]
export const statusRecord = record(customerStatuses, { children: many(() => status, 'parent_id') })
export const kindRecord = record(customerKinds, { children: many(() => kind, 'parent_id') })

type StoredContact = Awaited<ReturnType<typeof contacts>>[number][number]

const primaryContact: Field<StoredContact | null> = (_context, _rows, records) =>
  records.map(({ contacts }) => contacts.find(({ is_primary }: StoredContact) => is_primary) ?? null)

const shortFields = { contacts, primary_contact: primaryContact, area: one('area_id', () => areaRecord) }

/** The caller does not look after him and can only read him. */
const isOfOthers = async (context: Context, rows: (typeof customers.$inferSelect)[]) => {
  const own = ownCustomers(context)
  const doubtful = rows.filter(({ member_id }) => member_id && member_id !== context.member?.id)
  if (!own || !doubtful.length) return rows.map(() => false)
  const led = await context.db
    .select({ id: customers.id })
    .from(customers)
    .where(and(among(customers.id, idsOf(doubtful)), own))
  return rows.map(row => doubtful.includes(row) && !led.some(({ id }) => id === row.id))
}

export const customerRecord = record(customers, {
  ...shortFields,
  user: one('user_id', () => portalUser),
  member: one('member_id', () => shortMember),
  industry: one('industry_id', () => industryRecord),
  country: countryField(),
  state: stateField(),
  status: one('status_id', () => status),
  sub_status: one('sub_status_id', () => status),
  kind: one('kind_id', () => kind),
  sub_kind: one('sub_kind_id', () => kind),
  category: one('category_id', () => categoryRecord),
  tags: linked(customerTags, 'customer_id', 'tag_id', () => record(tags)),
  is_of_others: isOfOthers,
})

/** What everybody learns who reads an order, a call or a task for the customer. Notes about the person are not part of it. */
// prettier-ignore
const toldToAll = [
  'id', 'created_at', 'updated_at', 'company_name', 'company_state', 'root_type', 'type', 'user_id', 'member_id', 'creation_method',
  'status_id', 'sub_status_id', 'kind_id', 'sub_kind_id', 'category_id', 'industry_id',
  'country_code', 'state_id', 'area_id', 'address', 'location', 'website',
  'gender', 'national_id', 'profession', 'client_code', 'record_number', 'tax_card_number',
  'referral', 'costing_type', 'cost', 'marketing_provider', 'campaign_name', 'brick_name', 'class', 'adoption_class',
  'currency', 'payment_amount_limit', 'payment_days_limit', 'payment_amount_extend', 'payment_days_extend',
  'lms', 'first_call_id', 'last_call_id', 'first_order_id', 'crm_progress', 'crm_progress_type',
] as const

/** A customer inside documents, and for members who do not look after him. */
export const shortCustomer = record(customers, { ...shortFields, ...withheldBut(customers, toldToAll) })

/** Leaves out how to reach the customers whom the caller may not open. */
export const withoutReach = async <Short extends { id: number }>(context: Context, found: (Short | null)[]) => {
  const openable = openableCustomers(context)
  if (!openable) return found
  const ids = found.flatMap(short => short?.id ?? [])
  const open = await context.db
    .select({ id: customers.id })
    .from(customers)
    .where(and(among(customers.id, ids), openable))
  const unreached = { contacts: [], primary_contact: null, address: null, location: null, website: null }
  return found.map((short): Short | null =>
    short && !open.some(({ id }) => id === short.id) ? { ...short, ...unreached } : short,
  )
}

/**
 * The customer inside records that may be read by members who may not open him: they learn his name, but not how to
 * reach him.
 */
export const reachedCustomer = async (context: Context, rows: { customer_id: number }[]) =>
  withoutReach(context, await one('customer_id', () => shortCustomer)(context, rows))

const withMember = record(customers, { ...shortCustomer.fields, member: one('member_id', () => shortMember) })

/**
 * The customer in a record that is printed by templates. Notes about him are included only for callers whom the rule
 * allows.
 */
export const printedCustomer =
  (mayRead: (context: Context) => SQL | undefined) =>
  async (context: Context, rows: { customer_id: number | null }[]) => {
    const found = await one('customer_id', () => withMember)(context, rows)
    const { id, notes, rating, birthday } = customers
    const ids = rows.flatMap(row => row.customer_id ?? [])
    const noted = await context.db
      .select({ id, notes, rating, birthday })
      .from(customers)
      .where(and(among(id, ids), mayRead(context)))
    const byId = new Map(noted.map(entry => [entry.id, entry]))
    return found.map(short => short && { ...short, ...byId.get(short.id) })
  }

const nameAndNumber: Field<Pick<StoredContact, 'id' | 'name' | 'contact_phone'> | null> = async (...given) =>
  (await primaryContact(...given)).map(
    contact => contact && { id: contact.id, name: contact.name, contact_phone: contact.contact_phone },
  )

/** What everybody may see of a caller on the phone. */
export const calledCustomer = only(record(customers, { contacts, primary_contact: nameAndNumber }), [
  'id',
  'company_name',
  'member_id',
  'primary_contact',
])

export const customerFieldRecord = record(customerFields)

export type Contact = RecordFrom<typeof contactRecord>
export type Customer = RecordFrom<typeof customerRecord>
export type ShortCustomer = RecordFrom<typeof shortCustomer>
export type CustomerBranch = RecordFrom<typeof branchRecord>
export type CustomerCategory = RecordFrom<typeof categoryRecord>
export type CustomerField = RecordFrom<typeof customerFieldRecord>

/** The values of the company's own fields that customers may see. */
export const portalValues = async ({ db }: Context, rows: Pick<typeof customers.$inferSelect, 'custom'>[]) => {
  const keys = (await db.select().from(customerFields).where(inPortal)).map(field => `field_${field.id}`)
  return rows.map(({ custom }) =>
    Object.fromEntries(Object.entries(custom ?? {}).filter(([key]) => keys.includes(key))),
  )
}

/** The record as the customer himself gets it, without the notes that members have made about him. */
export const portalCustomer = async (context: Context, id: number) => {
  const { company_name, root_type, type, gender, birthday, national_id, address, ...rest } = (await customerRecord.find(
    context,
    id,
  ))!
  const { model_name, country_code, country, currency, contacts, primary_contact, created_at } = rest
  const [custom] = await portalValues(context, [rest])
  return {
    id,
    model_name,
    company_name,
    root_type,
    type,
    gender,
    birthday,
    national_id,
    address,
    country_code,
    country,
    currency,
    contacts,
    primary_contact,
    custom,
    created_at,
  }
}
