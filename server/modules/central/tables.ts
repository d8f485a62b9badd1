/*
 * Declares lookup tables through one helper, `centralTable`, with their names held as localized
 * text. A state points at its country by id and cannot be stored without one. Countries,
 * currencies and static pages each have a unique text key, so a second row with the same code or
 * slug is refused.
 */
import { integer, text } from 'drizzle-orm/pg-core'
import { centralTable, html, localText, ref } from '../../core/columns'

export const countries = centralTable(
  'countries',
  { code: text().notNull(), name: localText().notNull(), currency: text() },
  { unique: [['code']] },
)

export const states = centralTable('states', {
  country_id: ref(() => countries).notNull(),
  name: localText().notNull(),
})

export const currencies = centralTable(
  'currencies',
  { code: text().notNull(), name: localText().notNull(), decimals: integer().notNull() },
  { unique: [['code']] },
)

export const industries = centralTable('industries', { name: localText().notNull() })

export const staticPages = centralTable(
  'static_pages',
  {
    slug: text().notNull(),
    title: localText().notNull(),
    description_en: html().notNull(),
    description_ar: html().notNull(),
  },
  { unique: [['slug']] },
)

export const invoiceTemplates = centralTable('invoice_templates', {
  name: localText().notNull(),
  image: text(),
})
