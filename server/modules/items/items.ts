/*
 * Defines two resources over the same item table and path: one answers requests with filters, a
 * sheet, checks and follow-up work, the other has no methods and takes rows from spreadsheets.
 * Both share the writable fields and the tidying of code lists. On the request side, a code must
 * be free before the general item rules are consulted, and the unit and files are handled once the
 * item has an id.
 */
import { carriers } from '@contract/carriers'
import { priceRangeEnd } from '@contract/item-pricing'
import { and, gte, inArray, lte, ne, sql } from 'drizzle-orm'
import { takeTurns, type Context } from '../../core/context'
import { asIds, asList, asNumber } from '../../core/query'
import { invalid } from '../../core/refusal'
import { equals, matches, resource, type ResourceOptions } from '../../core/resource'
import { namedRecords } from '../common/tables'
import { attachFiles, fileRecord } from '../files/record'
import { fileEntries } from '../files/tables'
import { itemRecord } from './record'
import { inCategories, itemFaults, itemsPath, unitGroup } from './rules'
import { items } from './tables'
import { texts } from './texts'

/**
 * Both ends are inclusive: 10 and 50 keep prices from 10 to 50. A missing end sets no bound, and
 * neither does a high end equal to `priceRangeEnd`, so dearer items still appear.
 */
const pricedWithin = (range: unknown) => {
  const [low, high] = asList(range).map(asNumber)
  return and(
    low === undefined ? undefined : gte(items.price, low),
    high === undefined || high === priceRangeEnd ? undefined : lte(items.price, high),
  )
}

/**
 * Trimming comes before the `Set`, so "A1 " and "A1" count once. Given "A1 ", "A1", "" and "B2"
 * with own code "B2", only "A1" remains.
 */
const otherCodes = (given: unknown[], own?: string | null) =>
  [...new Set(given.map(code => String(code).trim()))].filter(code => code && code !== own)

/**
 * Spreadsheets name items by code, and upper or lower case does not matter. So two codes must differ in more than that.
 */
const isCodeTaken = async (context: Context, code: string, own = 0) => {
  // The turn comes before the count. Otherwise two requests with the same new code could both
  // count zero and both store it.
  await takeTurns(context, 'items')
  // Leaving out the item's own id lets it change "ab1" to "AB1" without clashing with itself. A
  // new item has no id yet, and the default 0 stands in.
  return (await context.db.$count(items, and(sql`lower(${items.code}) = lower(${code})`, ne(items.id, own)))) > 0
}

/** What was typed is offered from now on. */
export const offerUnits = async ({ db }: Context, typed: (string | null)[]) => {
  const names = [...new Set(typed)].filter(Boolean) as string[]
  // Drizzle throws on an insert without values, so a list of only nulls and empty texts must stop
  // here.
  if (names.length)
    await db
      .insert(namedRecords)
      .values(names.map(name => ({ group: unitGroup, name })))
      .onConflictDoNothing()
}

const attachCatalogue = async (context: Context, id: number, given: unknown) => {
  const files = await fileRecord.select(context, inArray(fileEntries.id, asIds(given)))
  // An empty selection passes both tests and goes on to `attachFiles`. A file without detail
  // counts as not being a PDF.
  if (files.length > 1 || files.some(({ detail }) => detail?.mime_type !== 'application/pdf'))
    throw invalid({ catalogue_ids: texts.one_pdf })
  await attachFiles(context, { type: items, id }, given, 'catalogue')
}

const changing: ResourceOptions<typeof items> = {
  fields: [
    'name',
    'code',
    'barcode',
    'description',
    'unit',
    'category_id',
    'is_service',
    'price',
    'cost',
    'commission_type',
    'commission_rate',
    'alternative_codes',
    'replacement_codes',
    'tracking_method',
    'minimum_alert',
    'minimum_amount',
    'lifetime',
  ],
  async complete(_context, values, before) {
    // The new code wins over the stored one, and a change that leaves the code out still compares
    // the lists with the stored code.
    const { code } = { ...before, ...values }
    for (const field of ['alternative_codes', 'replacement_codes'] as const)
      if (values[field]) values[field] = otherCodes(values[field], code)
  },
}

export const itemResource = resource(itemsPath, itemRecord, {
  ...changing,
  carriers: carriers.items,
  search: ['name', 'code', 'barcode'],
  filters: ['barcode', 'is_service'],
  where: {
    code: text => matches([items.code], text),
    category_ids: (ids, context) => inCategories(items.category_id, ids, context),
    subcategory_id: (id, context) => inCategories(items.category_id, id, context),
    only_ids: ids => equals(items.id, ids),
    price_range: pricedWithin,
  },
  sheet: [
    { key: 'id' },
    { key: 'name' },
    { key: 'code' },
    { key: 'category.name', label: 'category' },
    { key: 'price' },
  ],
  rangedExport: 'GET',
  async check(context, values, before) {
    // An unchanged code skips both the turn and the count.
    if (values.code && values.code !== before?.code && (await isCodeTaken(context, values.code, before?.id)))
      return { code: 'taken' }
    return itemFaults(context, values, before)
  },
  async saved(context, { id, unit }, body, before) {
    if (unit !== before?.unit) await offerUnits(context, [unit])
    await attachFiles(context, { type: items, id }, body.files_ids)
    // Undefined means that the request did not mention the catalogue, so the present one stays.
    if (body.catalogue_ids !== undefined) await attachCatalogue(context, id, body.catalogue_ids)
  },
})

/** For spreadsheets, whose reader has compared the codes of all rows at once, and has stored their units. */
export const importedItems = resource(itemsPath, itemRecord, {
  ...changing,
  methods: [],
  check: itemFaults,
  apart: true,
})
