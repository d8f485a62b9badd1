import { and, gte, inArray, lte, ne, sql } from 'drizzle-orm'
import { defineApp } from '../../core/app-module'
import { among } from '../../core/columns'
import { takeTurns, type Context } from '../../core/context'
import { get } from '../../core/endpoint'
import { asIds, asList, asNumber } from '../../core/query'
import { invalid } from '../../core/refusal'
import { equals, matches, resource } from '../../core/resource'
import { attachFiles, fileRecord } from '../files/record'
import { fileEntries } from '../files/tables'
import { withinFilters } from '../team/access'
import categories from './categories'
import importItems from './import'
import ingredients from './ingredients'
import prices from './prices'
import { itemRecord } from './record'
import { inCategories, itemFaults, itemsPath } from './rules'
import { sample } from './seed'
import { items } from './tables'
import { texts } from './texts'

// What other apps use.
export { defineLinkable, describedLinks, isSameLink, linkedRecord, refusedLinks, type Wanting } from './linkable'
export { itemCategoryRecord, itemRecord, shortItem } from './record'
export { ofItem } from './report-filters'
export { inCategories, itemsPath } from './rules'

const pricedWithin = (range: unknown) => {
  const [low, high] = asList(range).map(asNumber)
  return and(
    low === undefined ? undefined : gte(items.price, low),
    high === undefined ? undefined : lte(items.price, high),
  )
}

const otherCodes = (given: unknown[], own?: string | null) =>
  [...new Set(given.map(code => String(code).trim()))].filter(code => code && code !== own)

/**
 * Spreadsheets name items by code, and upper or lower case does not matter. So two codes must differ in more than that.
 */
const isCodeTaken = async (context: Context, code: string, own = 0) => {
  await takeTurns(context, 'items')
  return (await context.db.$count(items, and(sql`lower(${items.code}) = lower(${code})`, ne(items.id, own)))) > 0
}

const attachCatalogue = async (context: Context, id: number, given: unknown) => {
  const files = await fileRecord.select(context, inArray(fileEntries.id, asIds(given)))
  if (files.length > 1 || files.some(({ detail }) => detail?.mime_type !== 'application/pdf'))
    throw invalid({ catalogue_ids: texts.one_pdf })
  await attachFiles(context, { type: items, id }, given, 'catalogue')
}

/** Finds the items for the lines of a spreadsheet. */
const withCodes = async (context: Context) => {
  const codes = asList(context.query.codes).map(code => String(code).toLowerCase())
  const named = among(sql`lower(${items.code})`, codes)
  return { data: await itemRecord.select(context, and(named, withinFilters(context, items))) }
}

const endpoints = [
  ...resource(itemsPath, itemRecord, {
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
    complete(_context, values, before) {
      const { code } = { ...before, ...values }
      for (const field of ['alternative_codes', 'replacement_codes'] as const)
        if (values[field]) values[field] = otherCodes(values[field], code)
    },
    async check(context, values, before) {
      if (values.code && values.code !== before?.code && (await isCodeTaken(context, values.code, before?.id)))
        return { code: 'taken' }
      return itemFaults(context, values, before)
    },
    async saved(context, { id }, body) {
      await attachFiles(context, { type: items, id }, body.files_ids)
      if (body.catalogue_ids !== undefined) await attachCatalogue(context, id, body.catalogue_ids)
    },
  }),
  get(`${itemsPath}/bulk`, withCodes),
  importItems,
  ...categories,
  ...ingredients,
  ...prices,
]

export default defineApp({
  endpoints,
  sample,
  fieldNames: {
    alternative_codes: ['Alternatives', 'البدائل'],
    replacement_codes: ['Replacements', 'الأصناف التي تحل محله'],
    fund: ['Calculate From', 'أساس الحساب'],
  },
})
