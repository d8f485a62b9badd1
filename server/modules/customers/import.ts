/*
 * Turns the rows of a customer spreadsheet into the values that the forms send. Each part loads
 * its lists once and returns a function that reads one row; `companyReader` merges what the parts
 * return and adds contacts and tags, and `importCustomers` adds the check for duplicates and the
 * company's own fields. All of them note faults in the same `wrong` object and read on, so one
 * pass reports everything that is wrong with a row.
 */
import { customerSheetColumns, type CustomerSheetColumn } from '@contract/customers'
import type { LocalText } from '../../core/columns'
import type { Context } from '../../core/context'
import { finderOf, named, readerOf, spreadsheetImport, type Cells } from '../../core/import'
import type { AnyRow } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { fieldLabel } from '../../core/texts'
import { placeReader } from '../central/places'
import { currencies, industries } from '../central/tables'
import { ownCells } from '../common/own-fields'
import { areas } from '../common/tables'
import { memberFinder } from '../team/finder'
import { customersPath, importedCustomers } from './changes'
import { contactsIn } from './contact-cells'
import { defaultCountry, plainNumber } from './contacts'
import { duplicateReader, ofCustomers } from './duplicates'
import { fieldDefinitions, keyOf } from './fields'
import { plainFields, wordedFields } from './sheet'
import { customerCategories, customerKinds, customers, customerStatuses } from './tables'
import { tagNames } from './tags'
import { texts } from './texts'

type Row = Cells<CustomerSheetColumn>
/** Reads some columns of a row and notes what is wrong. */
type Part = (cells: Row, wrong: FieldErrors) => Record<string, unknown>

const plainPart = async ({ db }: Context): Promise<Part> => {
  const currencyNamed = finderOf(await db.select().from(currencies), ({ code }) => [code])
  const worded = Object.entries(wordedFields).map(([column, { field, text }]) => {
    // Labels in both languages, so that a file can be read whichever of the two it was written in.
    const labels = (value: string) => [fieldLabel('en', text(value)), fieldLabel('ar', text(value))]
    const read = readerOf(Object.fromEntries(customers[field].enumValues.map(value => [value, labels(value)])))
    return (cells: Row) => [field, read(cells[column as CustomerSheetColumn])]
  })

  // An empty referral becomes "Other". `referral` and `currency` stand after the spread, so they
  // win over a copied cell of the same name.
  return (cells, wrong) => ({
    ...Object.fromEntries([
      ...plainFields.map(([column, field]) => [field, cells[column]]),
      ...worded.map(read => read(cells)),
    ]),
    referral: cells.referral || 'Other',
    currency: named(cells, 'currency', currencyNamed, wrong)?.code,
  })
}

const placePart = async (context: Context): Promise<Part> => {
  const home = await defaultCountry(context)
  const placeOf = await placeReader(context)
  const areaNamed = finderOf(await context.db.select().from(areas))

  // The country and province are read first, because the search for the area depends on them. An
  // empty country means the company's default one.
  return (cells, wrong) => {
    const { country_code, state_id } = placeOf(cells.country || home, cells.province, wrong)
    // The country must match. The province rules an area out only if both the row and the area
    // have one, so an area without a province fits anywhere in its country.
    const isThere = (area: typeof areas.$inferSelect) =>
      area.country_code === country_code && (!state_id || !area.state_id || area.state_id === state_id)
    const area = named(cells, 'area', name => areaNamed(name, isThere), wrong)
    // If the row gives no province, the one of the area found is taken.
    return { country_code, state_id: state_id ?? area?.state_id, area_id: area?.id }
  }
}

/** Reads a main entry and a detailed one below it. The detailed one alone is enough. */
const classReader = (
  all: { id: number; name: LocalText; parent_id: number | null }[],
  mainColumn: CustomerSheetColumn,
  subColumn: CustomerSheetColumn,
) => {
  const classNamed = finderOf(all)
  return (cells: Row, wrong: FieldErrors) => {
    const main = named(cells, mainColumn, name => classNamed(name, ({ parent_id }) => !parent_id), wrong)
    // With a main entry only its own children fit. Without one, because the cell is empty or
    // unknown, any entry that has a parent does.
    const isBelow = ({ parent_id }: { parent_id: number | null }) => (main ? parent_id === main.id : Boolean(parent_id))
    const sub = named(cells, subColumn, name => classNamed(name, isBelow), wrong)
    // A detailed entry brings its main one along: if the main cell is empty and the detailed entry
    // 7 has the parent 3, the result is [3, 7].
    return [main?.id ?? sub?.parent_id, sub?.id]
  }
}

/**
 * The lists are loaded here, once for the whole file, and not for each row.
 */
const classPart = async ({ db }: Context): Promise<Part> => {
  const statusOf = classReader(await db.select().from(customerStatuses), 'status', 'company_sub_status')
  const kindOf = classReader(await db.select().from(customerKinds), 'customer_kind', 'customer_sub_kind')
  const categoryNamed = finderOf(await db.select().from(customerCategories))
  const industryNamed = finderOf(await db.select().from(industries))

  return (cells, wrong) => {
    const [status_id, sub_status_id] = statusOf(cells, wrong)
    const [kind_id, sub_kind_id] = kindOf(cells, wrong)
    return {
      status_id,
      sub_status_id,
      kind_id,
      sub_kind_id,
      category_id: named(cells, 'customer_category', categoryNamed, wrong)?.id,
      industry_id: named(cells, 'industry', industryNamed, wrong)?.id,
    }
  }
}

const memberPart = async (context: Context): Promise<Part> => {
  const memberNamed = await memberFinder(context)
  return (cells, wrong) => ({ member_id: named(cells, 'member', memberNamed, wrong)?.id })
}

/**
 * Gives every column an empty text, so a caller can pass only some of them and code such as
 * `cells.tags.split` still finds a string.
 */
const noCells = Object.fromEntries(customerSheetColumns.map(column => [column, ''])) as Row

/** Reads the columns about a company, as the forms of customers and leads send them, and notes what is wrong. */
export const companyReader = async (context: Context) => {
  const parts: Part[] = []
  // The order counts: the parts read each row in this order, and where two return the same field
  // the later one wins, even with `undefined`.
  for (const part of [plainPart, placePart, classPart, memberPart]) parts.push(await part(context))
  const home = await defaultCountry(context)

  return (given: Partial<Row>, wrong: FieldErrors) => {
    const cells = { ...noCells, ...given }
    const company: AnyRow = Object.assign({}, ...parts.map(read => read(cells, wrong)))
    // Numbers without a country code are read in the country of the row, or in the company's
    // default one if the row yields none.
    const country = company.country_code || home
    const contacts = contactsIn(cells, cells.company_name || '-').map(({ contact_phone, ...contact }) => ({
      ...contact,
      contact_phone: { value: contact_phone, country },
    }))
    // The form in which numbers are compared. In Egypt "0100 999 9999" and "+20 100 999 9999" come
    // out the same, while the contacts above keep what was written.
    const numbers = contacts.map(({ contact_phone }) => plainNumber(contact_phone.value, country))
    // Splits at the Latin and the Arabic comma.
    Object.assign(company, { contacts, tags: tagNames(cells.tags.split(/[,،]/)) })
    return { company, numbers }
  }
}

const required = ['company_name', 'contact_phone'] as const
/**
 * These columns belong to the sheet, but the import does not take them from it.
 */
const givenByServer = ['id', 'created_at']

export const importCustomers = spreadsheetImport(`${customersPath}/import`, {
  can: 'common_create_customers',
  required,
  optional: customerSheetColumns.filter(column => ![...required, ...givenByServer].includes(column)),
  // Looked up for each company, since each defines its own fields. The name serves as heading, the
  // key is what the cell is read by later.
  ownColumns: async context =>
    (await fieldDefinitions(context)).map(definition => ({ key: keyOf(definition), name: definition.name })),

  // Runs once per file, and the function it returns once per row. `noteDuplicates` remembers the
  // names and numbers of earlier rows, so a new one for each row would miss repeats within the
  // file.
  async reader(context) {
    const readCompany = await companyReader(context)
    const definitions = await fieldDefinitions(context)
    const noteDuplicates = await duplicateReader(context, ofCustomers, texts.of_other_customer)

    return (cells, wrong) => {
      const { company, numbers } = readCompany(cells, wrong)
      // Must follow `readCompany`, which works out the numbers in the form that stored ones are
      // compared in.
      noteDuplicates(cells.company_name, numbers, wrong)
      return { ...company, custom: ownCells(definitions, cells) }
    }
  },

  into: importedCustomers,
})
