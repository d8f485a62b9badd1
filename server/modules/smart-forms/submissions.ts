/*
 * Lets members list, read, delete and export the submissions of a form, and find the submission
 * that was filled in for a record such as a customer. Access is decided on the form: formsFor
 * turns the caller's rights into a condition on forms, and the resource, the export and the rule
 * for files build on it. A submission with a reference can also be reached through its record, a
 * second way that serves reading only.
 */
import { and, desc, eq, inArray, or, sql } from 'drizzle-orm'
import { keysToSeeAll, visibility, type Purpose } from '../../core/access'
import type { Context } from '../../core/context'
import { get, post } from '../../core/endpoint'
import { exportRows, refuseLongExport } from '../../core/export'
import { asId } from '../../core/query'
import { notFound } from '../../core/refusal'
import { during, resource } from '../../core/resource'
import { onVisibleRecords, opensRecords, visibleRecord } from '../../core/visible-record'
import { deleteUploads } from '../files/uploads'
import { byLedMembers } from '../team/access'
import { answerOf, submissionRecord } from './answers'
import { readableProperties } from './definition'
import { formResource, formsPath, readableForm } from './forms'
import { forms, submissions } from './tables'

const path = `${formsPath}/{form_id}/submissions`

/**
 * In each pair the second key is the one without limits. formsFor picks it by its position, so the
 * order must stay.
 */
const rights = {
  view: ['sfs_view_submissions', 'sfs_view_submissions_all'],
  delete: ['sfs_delete_submissions', 'sfs_delete_submissions_all'],
} as const
const mayRead = { can: [...rights.view] }

/**
 * The forms whose submissions the caller can read or delete: those of his team, or all of them if he has that right.
 */
const formsFor = (context: Context, purpose: Purpose) => {
  // Keys that open all of the app's records widen reading but not deleting. A caller can therefore
  // see a submission and still be refused when he deletes it.
  const keys = purpose === 'view' ? [...keysToSeeAll('sfs'), rights.view[1]] : [rights.delete[1]]
  return and(byLedMembers(context, forms.member_id, keys), visibility().withinFilters(context, forms))
}

const formOf = async (context: Context, purpose: Purpose = 'view') => {
  const id = asId(context.params.form_id) ?? 0
  const [form] = await context.db
    .select()
    .from(forms)
    .where(and(eq(forms.id, id), formsFor(context, purpose)))
  return form
}

const formToRead = async (context: Context) => {
  const form = await formOf(context)
  if (!form) throw notFound()
  return form
}

const submissionResource = resource(path, submissionRecord, {
  fields: [],
  methods: ['list', 'get', 'delete'],
  rights: { view: [...rights.view], delete: [...rights.delete] },
  // Reading under an unreachable form ends in 404. For deleting, the condition merely matches
  // nothing, so a caller who can see the submission gets 403 instead.
  async scope(context, purpose) {
    const form = purpose === 'view' ? await formToRead(context) : await formOf(context, purpose)
    return form ? eq(submissions.form_id, form.id) : sql`false`
  },
  where: { date_range: (range, context) => during(submissions.created_at, range, context) },
  order: [desc(submissions.id)],
  extra: async context => readableForm(context, await formToRead(context)),
  async remove(context, { id }) {
    await deleteUploads(context, submissions, [id])
    await context.db.delete(submissions).where(eq(submissions.id, id))
  },
})

const exportSubmissions = async (context: Context) => {
  const form = await formToRead(context)
  // The export takes over the condition of the list, and counts with it first so that too long an
  // export is refused before its rows are loaded.
  const where = await submissionResource.listed(context)
  refuseLongExport(await context.db.$count(submissions, where))
  const found = await submissionRecord.select(context, where, [desc(submissions.id)])
  const answers = readableProperties(form)
    .filter(({ is_block }) => !is_block)
    .map(property => ({
      key: property.id,
      label: property.label,
      states: false,
      value: (submission: object) => answerOf(context, submission as (typeof found)[number], property),
    }))
  return exportRows(context, [{ key: 'id' }, { key: 'created_at' }, ...answers], found)
}

/**
 * The submission for a record: of the chosen form, or the newest if no form is chosen. It belongs to the record, so
 * every member who may read submissions finds it there, whoever created the form.
 */
const ofRecord = async (context: Context) => {
  const { db, query, params } = context
  // The record is checked before anything else, and the id it returns is used from here on,
  // because the query only holds text.
  const { id } = await visibleRecord(context, query.reference_type, query.reference_id)
  const chosen = asId(params.form_id)
  const form = chosen ? await formResource.row(context, chosen) : undefined
  // A caller without the right to read gets no error but is treated as if nothing had been filled
  // in, so he still receives the chosen form. Without a chosen form the last condition is
  // undefined, and drizzle leaves it out.
  const [submission] = context.can(...rights.view)
    ? await db
        .select()
        .from(submissions)
        .where(
          and(
            eq(submissions.reference_type, String(query.reference_type)),
            eq(submissions.reference_id, id),
            form && eq(submissions.form_id, form.id),
          ),
        )
        .orderBy(desc(submissions.id))
        .limit(1)
    : []
  if (!submission) return { data: form ? { form: await readableForm(context, form) } : {} }
  const [described] = await submissionRecord.complete(context, [submission])
  // Loaded without formsFor on purpose: the record has already given access, even if the form is
  // outside the caller's team.
  const [filled] = await db.select().from(forms).where(eq(forms.id, submission.form_id))
  return { data: { ...described, form: await readableForm(context, filled) } }
}

/** Files are open to members who can read the submissions of their form, or of the record to which they belong. */
opensRecords(submissions, async (context, purpose) => {
  const { member, tenant, can } = context
  // The owner passes without the app. Anyone else needs it both in the company and for himself.
  const worksHere = member?.is_owner || (tenant.apps.includes('sfs') && member?.apps.includes('sfs'))
  if (!worksHere || !can(...rights[purpose === 'view' ? 'view' : 'delete'])) return sql`false`
  const readable = context.db.select({ id: forms.id }).from(forms).where(formsFor(context, purpose))
  // For deleting this is false and drops out of the condition below, so only the form counts.
  const onRecords =
    purpose === 'view' && (await onVisibleRecords(context, submissions.reference_type, submissions.reference_id))
  return or(inArray(submissions.form_id, readable), onRecords || undefined)!
})

export default [
  ...submissionResource,
  get(`${path}/reference`, ofRecord),
  post(`${path}/export`, exportSubmissions, mayRead),
]
