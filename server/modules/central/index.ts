/*
 * Serves reference data that is the same for all tenants, with names in the caller's language.
 * Lists that are read as a whole are kept in memory after the first request. Lookups that depend
 * on the path or a search go to the database each time. Both kinds read through `ask`, which gives
 * the reading function a context with the shared connection.
 */
import { asc, eq } from 'drizzle-orm'
import { defineApp } from '../../core/app-module'
import { ofAllCompanies, type Context } from '../../core/context'
import { get } from '../../core/endpoint'
import type { Database } from '../../core/database'
import { notFound } from '../../core/refusal'
import type { Locale } from '../../core/texts'
import { allCountries, statesOf } from './places'
import { currencies, industries, invoiceTemplates, staticPages } from './tables'

export { seedCentral } from './seed'

type Read = (context: Context) => Promise<unknown>

/** Reads data that all tenants share, in a short transaction of the system. No tenant is needed. */
const ask = (context: Context, read: Read) => ofAllCompanies(context, db => read({ ...context, db }))

/**
 * Nothing is kept here, because the answer depends on what the request asks for.
 */
const reference = (path: string, read: Read) =>
  get(`resources/${path}`, async context => ({ data: await ask(context, read) }), { central: true })

/**
 * Every client reads these whole lists, and only a new version of the suite changes them. So they are read only once
 * for each language.
 */
const wholeList = (path: string, read: Read) => {
  // The lists belong to their database object and can be freed together with it.
  const kept = new WeakMap<Database, Partial<Record<Locale, unknown>>>()
  const list = async (context: Context) => {
    const lists = kept.get(context.database) ?? {}
    // The object is stored before anything is awaited, so requests in two languages at once fill
    // the same one and do not replace each other's list.
    kept.set(context.database, lists)
    // A list is kept only after it was read. If reading fails, the next request tries again.
    return { data: (lists[context.locale] ??= await ask(context, read)) }
  }
  return get(`resources/${path}`, list, { central: true })
}

/**
 * Titles hold both languages in one value, while descriptions have a column for each language.
 */
const pageIn = ({ locale }: Context, row: typeof staticPages.$inferSelect) => ({
  id: row.id,
  slug: row.slug,
  title: row.title[locale],
  description: row[`description_${locale}`],
})

const staticPage = async (context: Context) => {
  const [page] = await context.db.select().from(staticPages).where(eq(staticPages.slug, context.params.slug))
  // Without this, an unknown slug would fail on reading the missing row.
  if (!page) throw notFound()
  return pageIn(context, page)
}

const endpoints = [
  wholeList('industries', async ({ db, locale }) =>
    (await db.select().from(industries).orderBy(asc(industries.id))).map(({ id, name }) => ({
      id,
      name: name[locale],
    })),
  ),
  wholeList('geo/countries', allCountries),
  reference('geo/children/{country}', context => statesOf(context, context.params.country, context.query.search)),
  wholeList('currencies', async ({ db, locale }) => {
    // Clients get an object with the codes as keys, so each code appears both as key and inside
    // its entry.
    const rows = await db.select().from(currencies).orderBy(asc(currencies.code))
    return Object.fromEntries(rows.map(({ code, name }) => [code, { code, name: name[locale] }]))
  }),
  wholeList('static-pages', async context =>
    (await context.db.select().from(staticPages).orderBy(asc(staticPages.id))).map(row => pageIn(context, row)),
  ),
  reference('static-pages/{slug}', staticPage),
  wholeList('invoices/templates', async ({ db, locale }) =>
    (await db.select().from(invoiceTemplates).orderBy(asc(invoiceTemplates.id))).map(({ id, name, image }) => ({
      id,
      name: name[locale],
      image: image ?? `/assets/img/modules/invoices/templates/${id}-${locale}.png`,
    })),
  ),
]

export default defineApp({ endpoints })
