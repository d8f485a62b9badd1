import { customerSheetColumns, type CustomerSheetColumn } from '@contract/customers'
import { eq, isNull } from 'drizzle-orm'
import type { LocalText } from '../../core/columns'
import type { Context } from '../../core/context'
import { finderOf, repeats, spreadsheetImport, type Cells } from '../../core/import'
import { readInput } from '../../core/input'
import { collecting, invalid, type FieldErrors } from '../../core/refusal'
import { insertAll, raiseCreated } from '../../core/rows'
import { fieldLabel, filled } from '../../core/texts'
import { users } from '../auth/tables'
import { placeReader } from '../central/places'
import { currencies, industries } from '../central/tables'
import { baseCurrency } from '../common/exchange-rates'
import { areas } from '../common/tables'
import { members } from '../team/tables'
import { firstStatus } from './classes'
import { contactsIn } from './contact-cells'
import { defaultCountry, readContacts, type NewContact } from './contacts'
import { duplicationRule } from './duplicates'
import { fieldDefinitions, keyOf, readCustom } from './fields'
import { customerRecord } from './record'
import { checkFigures, enabledRoots, firstAssignment } from './rules'
import { plainFields, wordedFields } from './sheet'
import {
  customerCategories,
  customerContacts,
  customerKinds,
  customers,
  customerStatuses,
  customerTags,
} from './tables'
import { tagIdsOf, tagNames } from './tags'
import { texts } from './texts'

type Row = Cells<CustomerSheetColumn>
type NewCustomer = typeof customers.$inferInsert
/** Reads some columns of a row and notes their errors. */
type Part = (cells: Row, errors: FieldErrors) => Partial<NewCustomer> | Promise<Partial<NewCustomer>>

/** Finds what a cell names. An empty cell is no error. */
const named = <Found>(
  cells: Row,
  column: CustomerSheetColumn,
  find: (cell: string) => Found | undefined,
  errors: FieldErrors,
) => {
  const found = find(cells[column])
  if (cells[column] && !found) errors[column] = 'missing_record'
  return found
}

const plainPart = async (context: Context): Promise<Part> => {
  const own = await baseCurrency(context)
  const currencyNamed = finderOf(await context.db.select().from(currencies), ({ code }) => [code])
  const roots = await enabledRoots(context)
  const worded = Object.entries(wordedFields).map(([column, { field, text }]) => {
    const values = customers[field].enumValues.map(value => ({ value }))
    const find = finderOf(values, ({ value }) => [value, fieldLabel('en', text(value)), fieldLabel('ar', text(value))])
    return (cells: Record<string, string>) => [field, find(cells[column])?.value ?? cells[column]]
  })

  return async (cells, errors) => {
    const given = Object.fromEntries([
      ...Object.entries(plainFields).map(([column, field]) => [field, cells[column as CustomerSheetColumn]]),
      ...worded.map(read => read(cells)),
    ])
    given.referral ||= 'Other'
    given.currency = named(cells, 'currency', currencyNamed, errors)?.code ?? own
    const values = ((await readInput(context, customers, Object.keys(given) as [], given).catch(collecting(errors))) ??
      {}) as Partial<typeof customers.$inferSelect>
    if (values.root_type && !roots.includes(values.root_type)) errors.root_type = 'wrong'
    Object.assign(errors, checkFigures(values))
    return values
  }
}

const placePart = async (context: Context): Promise<Part> => {
  const home = await defaultCountry(context)
  const placeOf = await placeReader(context)
  const areaNamed = finderOf(await context.db.select().from(areas), ({ country_code, name }) => [
    `${country_code} ${name.en}`,
    `${country_code} ${name.ar}`,
  ])

  return (cells, errors) => {
    const { country_code, state_id } = placeOf(cells.country || home, cells.province, errors)
    const area = named(cells, 'area', name => areaNamed(`${country_code} ${name}`), errors)
    return { country_code, state_id: state_id ?? area?.state_id, area_id: area?.id }
  }
}

/** Reads a main entry and a detailed one below it. The detailed one alone is enough. */
const classReader = (
  all: { id: number; name: LocalText; parent_id: number | null }[],
  mainColumn: CustomerSheetColumn,
  subColumn: CustomerSheetColumn,
) => {
  const mainNamed = finderOf(all.filter(({ parent_id }) => !parent_id))
  const finer = all.filter(({ parent_id }) => parent_id)
  const anyNamed = finderOf(finer)
  const belowNamed = finderOf(finer, ({ parent_id, name }) => [`${parent_id} ${name.en}`, `${parent_id} ${name.ar}`])

  return (cells: Row, errors: FieldErrors) => {
    const main = named(cells, mainColumn, mainNamed, errors)
    const sub = named(cells, subColumn, main ? name => belowNamed(`${main.id} ${name}`) : anyNamed, errors)
    return [main?.id ?? sub?.parent_id, sub?.id]
  }
}

const classPart = async ({ db }: Context): Promise<Part> => {
  const statuses = await db.select().from(customerStatuses)
  const statusOf = classReader(statuses, 'status', 'company_sub_status')
  const kindOf = classReader(await db.select().from(customerKinds), 'customer_kind', 'customer_sub_kind')
  const categoryNamed = finderOf(await db.select().from(customerCategories))
  const industryNamed = finderOf(await db.select().from(industries))

  return (cells, errors) => {
    const [status_id, sub_status_id] = statusOf(cells, errors)
    const [kind_id, sub_kind_id] = kindOf(cells, errors)
    const status = sub_status_id ? { status_id, sub_status_id } : firstStatus(statuses, status_id)
    if (!status.sub_status_id) errors.company_sub_status ??= 'required'
    const category_id = named(cells, 'customer_category', categoryNamed, errors)?.id
    return {
      ...status,
      kind_id,
      sub_kind_id,
      category_id,
      industry_id: named(cells, 'industry', industryNamed, errors)?.id,
    }
  }
}

const memberPart = async (context: Context): Promise<Part> => {
  const staff = await context.db
    .select({ id: members.id, email: users.email, first: users.first_name, last: users.last_name })
    .from(members)
    .innerJoin(users, eq(users.id, members.user_id))
    .where(isNull(members.deleted_at))
  const memberNamed = finderOf(staff, ({ email, first, last }) => [email, `${first} ${last}`])
  return (cells, errors) => firstAssignment(context, named(cells, 'member', memberNamed, errors)?.id)
}

type Owned = () => Promise<{ id: number; name: string }[]>

/** Finds values that a stored record or an earlier row already has, if the company does not allow them twice. */
export const duplicateReader = async (
  context: Context,
  stored: { names: Owned; numbers: Owned; text: Parameters<typeof filled>[0] },
) => {
  const allowed = await duplicationRule(context)
  const guard = async (column: string, owned: Owned) => {
    const [ownerOf, standsAbove] = [finderOf(await owned()), repeats()]
    return (value: string, errors: FieldErrors) => {
      const owner = ownerOf(value)
      if (owner) errors[column] = filled(stored.text, { id: owner.id })
      else if (value && standsAbove(value)) errors[column] = texts.repeated_in_file
    }
  }
  const name = allowed.name ? undefined : await guard('company_name', stored.names)
  const phone = allowed.phone ? undefined : await guard('contact_phone', stored.numbers)

  return (company: string, contacts: NewContact[], errors: FieldErrors) => {
    name?.(company, errors)
    for (const { number } of contacts) phone?.(number, errors)
  }
}

interface WholeCustomer {
  customer: NewCustomer
  contacts: NewContact[]
  tags: string[]
}

const noCells = Object.fromEntries(customerSheetColumns.map(column => [column, ''])) as Row

/** In spreadsheets people write local phone numbers; the forms store them with their country code. */
const withCountryCode = (contact: NewContact): NewContact =>
  contact.contact_phone && contact.number.startsWith('+')
    ? { ...contact, contact_phone: { ...contact.contact_phone, value: contact.number } }
    : contact

/** Reads the columns about a company and notes their errors. */
export const companyReader = async (context: Context) => {
  const parts: Part[] = []
  for (const part of [plainPart, placePart, classPart, memberPart]) parts.push(await part(context))
  const home = await defaultCountry(context)

  return async (given: Partial<Row>, errors: FieldErrors): Promise<WholeCustomer> => {
    const cells = { ...noCells, ...given }
    const customer = {} as NewCustomer
    for (const part of parts) Object.assign(customer, await part(cells, errors))
    const contacts = await readContacts(
      context,
      contactsIn(cells, cells.company_name || '-'),
      customer.country_code || home,
    ).catch(collecting(errors))
    return { customer, contacts: contacts?.map(withCountryCode) ?? [], tags: tagNames(cells.tags.split(/[,،]/)) }
  }
}

/** Stores any number of checked customers and returns them in the same order. */
export const storeCustomers = async (context: Context, read: WholeCustomer[]) => {
  const stored = await insertAll(
    context,
    customers,
    read.map(({ customer }) => customer),
  )
  const rows = read.map((row, index) => ({ ...row, customer_id: stored[index].id }))
  const tagId = await tagIdsOf(context, read)
  await insertAll(
    context,
    customerContacts,
    rows.flatMap(({ contacts, customer_id }) => contacts.map(contact => ({ ...contact, customer_id }))),
  )
  await insertAll(
    context,
    customerTags,
    rows.flatMap(({ tags, customer_id }) => tags.map(name => ({ customer_id, tag_id: tagId(name) }))),
  )
  await raiseCreated(context, customerRecord, stored)
  return stored
}

const required = ['company_name', 'contact_phone'] as const
const givenByServer = ['id', 'created_at']

export const importCustomers = spreadsheetImport('modules/common/resources/customers/import', {
  can: 'common_create_customers',
  required,
  optional: customerSheetColumns.filter(column => ![...required, ...givenByServer].includes(column)),
  ownColumns: async context =>
    (await fieldDefinitions(context)).map(definition => ({ key: keyOf(definition), name: definition.name })),

  async reader(context) {
    const { db } = context
    const readCompany = await companyReader(context)
    const definitions = await fieldDefinitions(context)
    const noteDuplicates = await duplicateReader(context, {
      names: () => db.select({ id: customers.id, name: customers.company_name }).from(customers),
      numbers: () =>
        db.select({ id: customerContacts.customer_id, name: customerContacts.number }).from(customerContacts),
      text: texts.of_other_customer,
    })

    return async cells => {
      const errors: FieldErrors = {}
      const { customer, contacts, tags } = await readCompany(cells, errors)
      const own = readCustom(context, definitions, customer.root_type, cells)
      noteDuplicates(cells.company_name, contacts, errors)
      if (Object.keys(Object.assign(errors, own.errors)).length) throw invalid(errors)
      return { customer: { ...customer, custom: own.custom }, contacts, tags }
    }
  },

  store: storeCustomers,
})
