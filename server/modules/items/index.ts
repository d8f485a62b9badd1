/*
 * Gathers the endpoints for items, their categories, ingredients and prices into one app, and
 * re-exports what other apps may use of them. The one handler written here looks items up by code,
 * within the filters of the caller.
 */
import { and, sql } from 'drizzle-orm'
import { defineApp } from '../../core/app-module'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { get } from '../../core/endpoint'
import { asList } from '../../core/query'
import { withinFilters } from '../team/access'
import categories from './categories'
import importItems from './import'
import ingredients from './ingredients'
import { itemResource } from './items'
import prices from './prices'
import { itemRecord } from './record'
import { itemsPath } from './rules'
import { sample } from './seed'
import { items } from './tables'

// What other apps use.
export { defineLinkable, describedLinks, isSameLink, linkedRecord, refusedLinks, type Wanting } from './linkable'
export { itemCategoryRecord, itemRecord, shortItem } from './record'
export { ofItem } from './report-filters'
export { inCategories, itemsPath } from './rules'

/** Finds the items for the lines of a spreadsheet. */
const withCodes = async (context: Context) => {
  // Both sides are lowercased, so "a4" finds "A4". Codes without a match are left out of the
  // answer, which may therefore be shorter than the list asked for.
  const codes = asList(context.query.codes).map(code => String(code).toLowerCase())
  const named = among(sql`lower(${items.code})`, codes)
  return { data: await itemRecord.select(context, and(named, withinFilters(context, items))) }
}

/**
 * The resources are spread because each is a list of endpoints, while the import is a single one.
 */
const endpoints = [
  ...itemResource,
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
