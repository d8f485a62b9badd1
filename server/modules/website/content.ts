/*
 * Answers a page together with its markup, style and texts, and publishes changes to them. The
 * content lies in a table of its own with a version number, which the reader gets and sends back
 * when publishing. `publish` refuses an outdated version, cleans what was sent, stores it under
 * the next number and raises an event.
 */
import { endsItsElement, markupCleaner } from '@contract/page-markup'
import { eq } from 'drizzle-orm'
import { done } from '../../core/answers'
import { bodySizes } from '../../core/body'
import type { Context } from '../../core/context'
import { get, put } from '../../core/endpoint'
import { raise } from '../../core/events'
import { parseJson } from '../../core/query'
import type { Sent } from '../../core/record'
import { invalid, Refusal } from '../../core/refusal'
import { refuseStale } from '../../core/resource'
import { changing, pageRecord, pages, pagesPath } from './pages'
import { webPageContents as contents, webPages, type WebPageContentRow } from './tables'
import { texts } from './texts'
import { locales } from './translations'

type Content = Pick<WebPageContentRow, 'view' | 'style' | 'texts'>

/**
 * Relies on the row that is inserted when a page is created; without one, the callers fail on
 * `undefined`.
 */
const contentOf = async ({ db }: Context, page_id: number) =>
  (await db.select().from(contents).where(eq(contents.page_id, page_id)))[0]

const pageWithContent = async (context: Context) => {
  const row = await pages.row(context, context.params.id)
  const [page] = await pageRecord.complete(context, [row])
  const { view, style, texts, version } = await contentOf(context, row.id)
  // The texts of a language are stored as one JSON text and answered as such. A language without
  // any gets an empty map, so the reader can always parse it.
  return {
    ...page,
    translations: page.translations.map(entry => ({ ...entry, content: texts[entry.locale] ?? '{}' })),
    view,
    custom_style: style,
    content_version: version,
  }
}

export type WebPage = Sent<Awaited<ReturnType<typeof pageWithContent>>>

/** Refuses text that cannot be read. Storing an empty text instead would delete the page's content. */
const asMarkup = (field: string, value: unknown) => {
  // An empty string is still text and passes, so content can be cleared on purpose.
  if (typeof value !== 'string') throw invalid({ [field]: 'wrong' })
  return value
}

/**
 * Accepts JSON text or an object already read. Lists, numbers and null end in a `SyntaxError`,
 * which `readContent` turns into a refusal of the field `translations`.
 */
const asMap = (value: unknown): Record<string, unknown> => {
  const read = typeof value === 'string' ? parseJson(value) : value
  if (!read || typeof read !== 'object' || Array.isArray(read)) throw new SyntaxError('No map of texts')
  return read
}

/** Splits one JSON text with all languages into one text for each language. */
const readTexts = (sent: unknown, clean: (html: string) => string): Content['texts'] => {
  // Goes by the known languages, so others are dropped. One that was not sent becomes `{}`:
  // `{"en": {"m-1": "Hi"}}` also empties the Arabic texts.
  const given = asMap(sent)
  const readLocale = (map: unknown) =>
    Object.entries(asMap(map)).map(([id, html]) => [id, clean(asMarkup('translations', html))])
  return Object.fromEntries(
    locales.map(locale => [locale, JSON.stringify(Object.fromEntries(readLocale(given[locale] ?? {})))]),
  )
}

/**
 * Holds only the fields that were sent, so the others keep their stored values. Null counts as
 * sent and is refused.
 */
const readContent = ({ view, style, translations }: Context['body']): Partial<Content> => {
  const clean = markupCleaner()
  try {
    const content = {
      ...(view !== undefined && { view: clean(asMarkup('view', view)) }),
      ...(style !== undefined && { style: asMarkup('style', style) }),
      ...(translations !== undefined && { texts: readTexts(translations, clean) }),
    }
    // The style is not cleaned like the markup. One that would close its own element is refused
    // instead, as the rest would be read as markup.
    if (endsItsElement(content.style ?? '')) throw invalid({ style: texts.ends_style })
    return content
  } catch (error) {
    if (error instanceof RangeError) throw new Refusal(413, 'too_much')
    // Refusals raised above, such as for the style, pass through unchanged.
    throw error instanceof SyntaxError ? invalid({ translations: 'wrong' }) : error
  }
}

const publish = async (context: Context) => {
  const { db, params, body } = context
  const row = await pages.row(context, params.id, 'update')
  const before = await contentOf(context, row.id)
  // Comes before the content is read, so an outdated editor gets this answer first.
  refuseStale(body.content_version, before.version)
  const version = before.version + 1
  // `readContent` runs while the statement is being built, so refused content leaves the row and
  // its version untouched.
  await db
    .update(contents)
    .set({ ...readContent(body), version })
    .where(eq(contents.id, before.id))
  const [record] = await pageRecord.complete(context, [row])
  // The event tells only the step from one version to the next, for instance 4 to 5, and not the
  // content.
  await raise(context, {
    name: 'updated',
    table: webPages,
    record,
    changes: { content_version: [before.version, version] },
  })
  return done(context, 'updated', { id: row.id, content_version: version })
}

export default [
  get(`${pagesPath}/{id}`, async context => ({ data: await pageWithContent(context) })),
  put(`${pagesPath}/{id}/content`, publish, { can: changing, largestBody: bodySizes.document }),
]
