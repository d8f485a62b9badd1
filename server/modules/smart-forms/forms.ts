/*
 * Defines how forms are listed, searched, saved and deleted, and who may do so. When a form is
 * saved, `complete` reads its definition from the body and keeps dropped fields and options in
 * `former`, marked if they have answers. `check` judges the sent values laid over the stored form.
 * Members who read answers get a form that also has its removed but answered fields.
 */
import { slugOf } from '@contract/slugs'
import { and, desc, eq, or, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { counted, one, record, withheld, type Field, type RecordFrom } from '../../core/record'
import { during, resource } from '../../core/resource'
import { contains } from '../../core/search'
import { freeSlug } from '../../core/slugs'
import { tenantAddress } from '../../settings'
import { deleteUploads } from '../files/uploads'
import { shortMember } from '../team/members'
import { droppedFrom, faultsOfDefinition, readableProperties, readDefinition } from './definition'
import { forms, formViews, submissions, type FormerProperty, type FormRow } from './tables'

export const formsPath = 'modules/sfs/forms'

/**
 * One query serves all rows. The numbers must come back in the order of the rows, and a form
 * without views is missing from the result, so it gets 0.
 */
const viewsCount: Field<number> = async ({ db }, rows: FormRow[]) => {
  const ids = rows.map(({ id }) => id)
  const found = await db
    .select({ id: formViews.form_id, total: sql`sum(${formViews.total})`.mapWith(Number) })
    .from(formViews)
    .where(among(formViews.form_id, ids))
    .groupBy(formViews.form_id)
  return ids.map(id => found.find(entry => entry.id === id)?.total ?? 0)
}

const described = {
  title: ({ locale }: Context, rows: FormRow[]) => rows.map(({ translations }) => translations[locale].title),
  member: one('member_id', () => shortMember),
  /** The address at which any browser can open the form. */
  link: (context: Context, rows: FormRow[]) =>
    rows.map(({ slug }) => tenantAddress(context, `/sfs/forms/submission/${slug}`)),
  former: withheld,
}

const formRecord = record(forms, {
  ...described,
  /** The form is saved as a whole, so saving an outdated one would remove fields that others have added. */
  version: (_, rows: FormRow[]) => rows.map(({ updated_at }) => updated_at),
  submissions_count: counted(submissions.form_id),
  views_count: viewsCount,
})

/** Beside the answers themselves, their number is not needed. */
const uncounted = record(forms, described)

export type StoredForm = RecordFrom<typeof formRecord>

/** A form for members who read its answers. */
export const readableForm = async (context: Context, form: FormRow) => {
  const [found] = await uncounted.complete(context, [form])
  // Replaces the stored fields, which lack the removed ones that have answers.
  return { ...found, properties: readableProperties(form) }
}

/** Marks removed fields that already have answers. */
const markAnswered = async ({ db }: Context, { id }: FormRow, dropped: FormerProperty[]) => {
  const marked: FormerProperty[] = []
  for (const property of dropped) {
    // Looks for the field's id among the keys of the answers, whatever the value is. If only
    // options were dropped, an answer with another option counts too.
    const answers = and(eq(submissions.form_id, id), sql`jsonb_exists(${submissions.data}, ${property.id})`)
    // A field once marked stays marked without a query, even if its answers have been deleted
    // since.
    const [found] = property.answered
      ? [true]
      : await db.select({ id: submissions.id }).from(submissions).where(answers).limit(1)
    marked.push({ ...property, answered: !!found })
  }
  return marked
}

export const formResource = resource(formsPath, formRecord, {
  fields: ['color', 'hide_title', 'is_enabled', 'is_refillable', 'width', 'video_url', 'use_captcha'],
  member: 'member_id',
  rights: {
    // Members who read submissions or reports choose a form first, so they need the list.
    view: {
      led: ['sfs_view_forms', 'sfs_view_submissions', 'sfs_view_reports'],
      all: ['sfs_view_forms_all', 'sfs_view_submissions_all'],
    },
    create: 'sfs_create_forms',
    update: { led: 'sfs_update_forms', all: 'sfs_update_forms_all' },
    delete: { led: 'sfs_delete_forms', all: 'sfs_delete_forms_all' },
  },
  where: {
    // Finds the text in the title of either language. A blank search sets no condition.
    search(text) {
      const title = (locale: string) => contains(sql`(${forms.translations} -> ${locale} ->> 'title')`, text)
      return typeof text === 'string' && text.trim() ? or(title('en'), title('ar')) : undefined
    },
    date_range: (range, context) => during(forms.created_at, range, context),
  },
  order: [desc(forms.id)],
  async complete(context, values, before) {
    Object.assign(values, readDefinition(context.body))
    // Without sent fields nothing can have been dropped, so `former` stays as it is.
    if (before && values.properties)
      values.former = await markAnswered(context, before, droppedFrom(before, values.properties))
    // Set only at creation, so a link that was given out still works after the title changes. The
    // slug comes from the English title, or is based on 'form' if that yields nothing.
    if (!before) {
      values.member_id = context.member!.id
      values.slug = await freeSlug(context, forms, slugOf(values.translations?.en.title ?? '') || 'form')
    }
  },
  // The stored values fill the gaps, so an update that sends only a color is not refused for
  // missing fields.
  check: (_context, values, before) => faultsOfDefinition({ ...before, ...values }, before),
  async remove(context, { id }) {
    // Uploads belong to the submissions, not to the form, so they are found by the ids of the
    // submissions before the form is deleted.
    const sent = await context.db.select({ id: submissions.id }).from(submissions).where(eq(submissions.form_id, id))
    await deleteUploads(
      context,
      submissions,
      sent.map(submission => submission.id),
    )
    await context.db.delete(forms).where(eq(forms.id, id))
  },
})
