/*
 * Fills the tables of shared reference data from the lists that come with the program. Each table
 * is filled only while it is empty, so running this again adds nothing to a filled one. Countries
 * come before states, because states refer to them by id.
 */
import { decimalsOf } from '@contract/money'
import { getTableConfig, type PgTable } from 'drizzle-orm/pg-core'
import { count, sql } from 'drizzle-orm'
import type { Db } from '../../core/database'
import countryList from './data/countries.json'
import currencyList from './data/currencies.json'
import industryList from './data/industries.json'
import stateList from './data/states.json'
import pageList from './data/static-pages.json'
import { countries, currencies, industries, invoiceTemplates, states, staticPages } from './tables'

/** Fills a table with a single statement. A table that has rows already stays as it is. */
const fill = async (db: Db, table: PgTable, rows: Record<string, unknown>[]) => {
  // A count without grouping returns exactly one row, even for an empty table.
  const [{ held }] = await db.select({ held: count() }).from(table)
  if (held) return
  // PostgreSQL has a row type named like each table, which turns the JSON values into the types of
  // the columns.
  const { name } = getTableConfig(table)
  // The first row decides the columns, so all rows need the same keys. Columns that are not named
  // get their defaults.
  const columns = sql.join(
    Object.keys(rows[0]).map(column => sql.identifier(column)),
    sql`, `,
  )
  // All rows travel as one parameter, so a long list cannot exceed the limit on parameters.
  await db.execute(sql`
    insert into ${table} (${columns})
    select ${columns} from jsonb_populate_recordset(null::${sql.identifier(name)}, ${JSON.stringify(rows)}::jsonb)`)
}

/** Data that all tenants share. */
export const seedCentral = async (db: Db) => {
  // The ids follow the order of the list: the first country gets 1, the second 2. The states below
  // look up their country here by its code.
  const ids = new Map(countryList.map(({ code }, index) => [code, index + 1]))
  await fill(
    db,
    countries,
    countryList.map(country => ({ id: ids.get(country.code), ...country })),
  )
  await fill(
    db,
    states,
    Object.entries(stateList).flatMap(([code, names]) => names.map(name => ({ country_id: ids.get(code), name }))),
  )
  // The entry is spread last, so decimals given in the list would replace the derived ones.
  await fill(
    db,
    currencies,
    Object.entries(currencyList).map(([code, currency]) => ({ code, decimals: decimalsOf(code), ...currency })),
  )
  // New customers get industry 1, the general one.
  await fill(
    db,
    industries,
    industryList.map((name, index) => ({ id: index + 1, name })),
  )
  await fill(
    db,
    staticPages,
    pageList.map(({ slug, title, description: { en, ar } }) => ({
      slug,
      title,
      description_en: en,
      description_ar: ar,
    })),
  )
  // Documents refer to their layout by these numbers.
  await fill(db, invoiceTemplates, [
    { id: 1, name: { en: 'Coloured band', ar: 'شريط ملون' } },
    { id: 2, name: { en: 'Standard', ar: 'قياسي' } },
    { id: 18, name: { en: 'Labelled, with QR code', ar: 'معنون مع رمز QR' } },
  ])
}
