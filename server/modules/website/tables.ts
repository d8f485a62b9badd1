import { integer, text, type PgTable } from 'drizzle-orm/pg-core'
import { flag, json, localText, longText, ref, table } from '../../core/columns'
import type { Locale } from '../../core/texts'

/** A property of a page for search engines and other programs. */
interface MetaEntry {
  name: string
  content: string
}

export const webPages = table(
  'web_pages',
  {
    title: localText().notNull(),
    /**
     * Lists, because the database does not keep the order of an object's keys. Some stored pages still have objects.
     */
    seo: json<Partial<Record<Locale, MetaEntry[]>>>().notNull().default({}),
    published: flag(true),
    /** Only one page can be the main one. */
    is_main: flag(),
    slug: text(),
  },
  { unique: [['slug']] },
)

/** The result of the page builder. It is large, so it is stored apart from the data for lists and forms. */
export const webPageContents = table(
  'web_page_contents',
  {
    page_id: ref(() => webPages, 'cascade').notNull(),
    view: longText().notNull().default(''),
    style: longText().notNull().default(''),
    /** For each language, the texts by element id, as JSON text. */
    texts: json<Partial<Record<Locale, string>>>().notNull().default({}),
    /** How many times it was published. */
    version: integer().notNull().default(0),
  },
  { unique: [['page_id']] },
)

export const webMenus = table(
  'web_menus',
  {
    label: localText().notNull(),
    is_active: flag(true),
    is_external: flag(),
    page_id: ref(() => webPages),
    external_link: text(),
    parent_id: ref((): PgTable => webMenus),
    order: integer().notNull().default(0),
  },
  { indexes: [['page_id'], ['parent_id']] },
)

export type WebPageRow = typeof webPages.$inferSelect
export type WebMenuRow = typeof webMenus.$inferSelect
export type WebPageContentRow = typeof webPageContents.$inferSelect
