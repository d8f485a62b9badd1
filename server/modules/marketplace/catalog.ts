/*
 * Defines the endpoints for the shop's categories, brands and slides, and the rules for addresses
 * and pictures behind them. On saving, an empty slug is first completed from the name and the
 * result is then checked for form and uniqueness, so both steps must see the same values object.
 * The records and the base path are exported because coupons and other shop modules build on them.
 */
import { slugOf } from '@contract/slugs'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { asIds } from '../../core/query'
import { record, shownOnlyWithout, type RecordFrom } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { freeSlug, isSegment, isSlugTaken } from '../../core/slugs'
import { readsTranslatedName, translatedName } from '../common/translated-name'
import { attachedFiles, attachFiles, faultOfFileCount } from '../files/record'
import { fileEntries } from '../files/tables'
import { ecomBrands, ecomCategories, ecomSlides } from './tables'

export const base = 'modules/ecom/members'

/**
 * The part of a row that the slug helpers need, whether it is a stored row or values just sent.
 */
interface Addressed {
  id?: number
  slug?: string
}

/** An empty address is filled in from the name. */
export const completeSlug = async (
  context: Context,
  table: PgTable & Record<'id' | 'slug', PgColumn>,
  values: Addressed,
  name: string | undefined,
  before: Addressed | undefined,
) => {
  // Only an empty string is replaced; an undefined slug stays undefined, so an update that does
  // not mention it keeps the stored one. A name that yields no slug falls back to 'shop'.
  if (values.slug === '') values.slug = await freeSlug(context, table, slugOf(name ?? '') || 'shop', before?.id)
}

/**
 * Expects completeSlug to have run. An unchanged slug passes without a query, so saving a record
 * again does not clash with itself.
 */
export const faultOfSlug = async (
  context: Context,
  table: PgTable & Record<'id' | 'slug', PgColumn>,
  { slug }: Readonly<Addressed>,
  before: Addressed | undefined,
): Promise<FieldErrors> => {
  if (!slug || slug === before?.slug) return {}
  if (!isSegment(slug)) return { slug: 'one_segment' }
  return (await isSlugTaken(context, table, slug, before?.id)) ? { slug: 'taken' } : {}
}

/** For records that allow only pictures, and only a limited number. */
export const faultOfPictures = async ({ db, body }: Context, most: number): Promise<FieldErrors> => {
  // An entry without a MIME type counts as no picture: coalesce turns its null into '', where a
  // bare null would make the condition null and let the entry slip through the count.
  const isOther = sql`coalesce(${fileEntries.detail} ->> 'mime_type', '') not like 'image/%'`
  const others = await db.$count(fileEntries, sql`${among(fileEntries.id, asIds(body.files_ids))} and ${isOther}`)
  // With no such file, others is 0 and the spread adds nothing.
  return { ...faultOfFileCount(body.files_ids, most), ...(others && { files: 'file_type' }) }
}

export const categoryRecord = record(ecomCategories, {
  ...translatedName,
  is_of_others: shownOnlyWithout('ecom_modify_categories'),
})
export const brandRecord = record(ecomBrands, { is_of_others: shownOnlyWithout('ecom_modify_brands') })
const slideRecord = record(ecomSlides, {
  files: attachedFiles(ecomSlides),
  is_of_others: shownOnlyWithout('ecom_modify_slides'),
})

export type EComCategory = RecordFrom<typeof categoryRecord>
export type EComBrand = RecordFrom<typeof brandRecord>
export type EComSlide = RecordFrom<typeof slideRecord>

/**
 * The const type parameter keeps the key as a literal type, so the rights stay typed as that one
 * key and not as any string.
 */
const changes = <const Key extends string>(key: Key) => ({ create: key, update: key, delete: key })

export default [
  ...resource(`${base}/categories`, categoryRecord, {
    fields: ['slug', 'published'],
    search: ['name'],
    // Needed for both, because products and coupons refer to categories.
    rights: {
      view: ['ecom_view_categories', 'ecom_view_products', 'ecom_view_coupons'],
      ...changes('ecom_modify_categories'),
    },
    // The translated name has to be completed first, because the slug is made from its English
    // form. An update that sends no name uses the stored one.
    async complete(context, values, before) {
      readsTranslatedName.complete(context, values, before)
      await completeSlug(context, ecomCategories, values, (values.name ?? before?.name)?.en, before)
    },
    // Both checks run, so a form with a bad name and a taken slug gets both faults in one answer.
    check: async (context, values, before) => ({
      ...readsTranslatedName.check(context, values),
      ...(await faultOfSlug(context, ecomCategories, values, before)),
    }),
  }),
  ...resource(`${base}/brands`, brandRecord, {
    fields: ['name', 'slug', 'published'],
    search: ['name'],
    rights: { view: ['ecom_view_brands', 'ecom_view_products'], ...changes('ecom_modify_brands') },
    // A brand has one plain name, so it goes straight to the slug without the translation step.
    complete: (context, values, before) =>
      completeSlug(context, ecomBrands, values, values.name ?? before?.name, before),
    check: (context, values, before) => faultOfSlug(context, ecomBrands, values, before),
  }),
  ...resource(`${base}/slides`, slideRecord, {
    fields: ['name', 'published'],
    rights: { view: 'ecom_view_slides', ...changes('ecom_modify_slides') },
    check: context => faultOfPictures(context, 1),
    // Runs after the row is stored, since the files are attached to its id.
    saved: (context, { id }, body) => attachFiles(context, { type: ecomSlides, id }, body.files_ids),
  }),
]
