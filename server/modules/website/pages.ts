/*
 * Defines the pages of the website with their titles and search engine entries in several
 * languages, and the hooks that run when one is saved or deleted. `complete` works out the values
 * to store and `check` collects the errors; both read the same translations from the request.
 * `saved` gives a new page its empty content and sees to it that a new main page replaces the
 * former one.
 */
import { and, eq, ne } from 'drizzle-orm'
import { takeTurns, type Context } from '../../core/context'
import { asObject, asText } from '../../core/query'
import { record, withheld, type RecordFrom } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { isSegment } from '../../core/slugs'
import { webMenus, webPageContents, webPages, type WebPageRow } from './tables'
import { inCallersLanguage, locales, readTranslated, translations } from './translations'

export const pagesPath = 'modules/web/pages'
export const changing = 'web_customize_website'

/**
 * Entries are stored as a list for each language but answered as an object keyed by name, the
 * shape that `readSeo` takes. The stored form is withheld.
 */
export const pageRecord = record(webPages, {
  translations: translations(({ title, seo }: WebPageRow, locale) => ({
    title: title[locale],
    seo: Object.fromEntries(Object.values(seo[locale] ?? []).map(entry => [entry.name, entry])),
  })),
  seo: withheld,
  title: inCallersLanguage('title'),
})

export type ListedWebPage = RecordFrom<typeof pageRecord>

/** Small enough that both languages together stay far below the largest request. */
const longestSeo = 65_535

/**
 * Starts from a copy of what is stored and replaces it language by language. `{en: {seo: {robots:
 * {content: 'x'}}}}` becomes `[{name: 'robots', content: 'x'}]` for English and leaves Arabic
 * alone.
 */
const readSeo = (sent: unknown, before: WebPageRow['seo'] = {}) => {
  const seo = { ...before }
  const errors: FieldErrors = {}
  for (const locale of locales) {
    const given = asObject(asObject(sent)[locale]).seo
    // Not sent means unchanged, whereas an empty object removes the entries of that language.
    if (given === undefined) continue
    seo[locale] = Object.entries(asObject(given)).map(([name, entry]) => ({
      name,
      content: asText(asObject(entry).content),
    }))
    // Measures the JSON text with names and punctuation; 65,535 characters still pass.
    if (JSON.stringify(seo[locale]).length > longestSeo) errors.seo = 'too_long'
  }
  return { seo, errors }
}

const endFormerMainPage = async (context: Context, id: number) => {
  const others = and(eq(webPages.is_main, true), ne(webPages.id, id))
  // Goes through the resource, so the former page is saved like any other change. This calls
  // `saved` again, but with `is_main` false, so it ends there.
  for (const former of await context.db.select({ id: webPages.id }).from(webPages).where(others))
    await pages.update(context, former.id, { is_main: false })
}

export const pages = resource(pagesPath, pageRecord, {
  // A single page has an endpoint of its own, which also answers the content.
  methods: ['list', 'create', 'update', 'delete'],
  fields: ['published', 'is_main', 'slug'],
  search: ['title'],
  rights: { create: changing, update: changing, delete: changing },
  complete({ body: { translations } }, values, before) {
    values.title = readTranslated(translations, 'title', before?.title).text
    values.seo = readSeo(translations, before?.seo).seo
  },
  async check(context, values, before) {
    const { translations } = context.body
    // Two pages made the main page at the same moment could otherwise miss each other and both
    // keep the mark.
    if (values.is_main) await takeTurns(context, 'the main page')
    return {
      ...readTranslated(translations, 'title', before?.title).errors,
      ...readSeo(translations, before?.seo).errors,
      ...(values.slug && !isSegment(values.slug) && { slug: 'one_segment' }),
    }
  },
  async saved(context, { id, is_main }, _body, before) {
    // Publishing only updates this row and never inserts one, so it has to exist from the start.
    if (!before) await context.db.insert(webPageContents).values({ page_id: id })
    // Only when the page has just become the main one; saving it again as such leaves the others
    // alone.
    if (is_main && !before?.is_main) await endFormerMainPage(context, id)
  },
  async remove({ db }, { id }) {
    // A menu item with an external link may still refer to a page from earlier. It must not prevent the deletion.
    await db
      .update(webMenus)
      .set({ page_id: null })
      .where(and(eq(webMenus.page_id, id), eq(webMenus.is_external, true)))
    await db.delete(webPages).where(eq(webPages.id, id))
  },
})
