import { faultOfAnswer, firstAnswer, sfsFilesLimit, type SfsAnswers, type SfsFormProperty } from '@contract/smart-forms'
import { onClock } from '@contract/time-zones'
import { and, eq, gt, sql } from 'drizzle-orm'
import { bodySizes } from '../../core/body'
import { takeTurns, transaction, type Context } from '../../core/context'
import { companyTimeZone, now } from '../../core/dates'
import { get, post } from '../../core/endpoint'
import { networkOf } from '../../core/network'
import { asList, asObject, asText } from '../../core/query'
import { invalid, notFound, Refusal, type FieldErrors } from '../../core/refusal'
import { raiseCreated } from '../../core/rows'
import { fingerprint } from '../../core/sealed'
import { filled } from '../../core/texts'
import { visibleRecord } from '../../core/visible-record'
import { postByVisitors } from '../auth/visitors'
import { visitorsNumber } from '../customers'
import { attachFiles, ownUploads } from '../files/record'
import { keepUpload, takesUploads } from '../files/uploads'
import { submissionRecord } from './answers'
import { wholeProperties } from './definition'
import { formResource } from './forms'
import { runActions } from './leads'
import { forms, formViews, submissions, type FormRow } from './tables'
import { texts } from './texts'

const path = 'modules/sfs/public/forms/{slug}'

/**
 * Finds the form. `held` prevents changes until the submission is stored, so that a field which it answers is not
 * removed unnoticed.
 */
const formAt = async ({ db, params }: Context, { held = false } = {}) => {
  const query = db.select().from(forms).where(eq(forms.slug, params.slug))
  const [form] = await (held ? query.for('share') : query)
  if (!form) throw notFound()
  return form
}

const unavailable = () => new Refusal(403, texts.unavailable)

/** One network address may be a whole office, so each browser also has its own id. */
const senderOf = (context: Context) =>
  fingerprint([JSON.stringify([networkOf(context), context.header('client-browser')])])

const hasSent = async ({ db }: Context, { id }: FormRow, sender: string) => {
  const lately = gt(submissions.created_at, sql`now() - interval '24 hours'`)
  return (await db.$count(submissions, and(eq(submissions.form_id, id), eq(submissions.sender, sender), lately))) > 0
}

const countView = async (context: Context, { id: form_id }: FormRow) => {
  const { day } = onClock(now(context), await companyTimeZone()(context))
  await context.db
    .insert(formViews)
    .values({ form_id, day, total: 1 })
    .onConflictDoUpdate({
      target: [formViews.tenant_id, formViews.form_id, formViews.day],
      set: { total: sql`${formViews.total} + 1` },
    })
}

const read = async (context: Context) => {
  const form = await formAt(context)
  if (!form.is_enabled) throw unavailable()
  if (!context.member) await countView(context, form)
  const { slug, width, video_url, translations } = form
  const properties = form.properties.filter(({ hidden }) => !hidden)
  const ip_submitted = await hasSent(context, form, senderOf(context))
  return { data: { slug, width, video_url, translations, properties, actions: [], ip_submitted } }
}

/**
 * Also accepts answers to fields that the form no longer has, because somebody may have opened it before they were
 * removed.
 */
const readAnswers = async (context: Context, form: FormRow, given: unknown) => {
  const sent = asObject(given)
  const present = new Set(form.properties.map(({ id }) => id))
  const answers: SfsAnswers = {}
  const errors: FieldErrors = {}
  for (const property of wholeProperties(form)) {
    const { id, label, hidden, is_block } = property
    const isPresent = present.has(id)
    const answer = hidden && isPresent ? firstAnswer(property) : sent[id]
    const fault = is_block
      ? undefined
      : faultOfAnswer({ ...property, is_required: isPresent && !hidden && property.is_required }, answer)
    if (fault) errors[id] = filled(texts[fault], { name: label })
    else if (answer !== undefined && !is_block)
      answers[id] =
        property.type === 'phone_number' && answer
          ? await visitorsNumber(context, answer as string)
          : (answer as SfsAnswers[string])
  }
  if (Object.keys(errors).length) throw invalid(errors)
  return answers
}

const uploadsOf = (context: Context, form: FormRow, property: SfsFormProperty) => ({
  field: `form ${form.id} field ${property.id} of ${ownUploads(context)}`,
  kinds: property.files_mimes ? property.files_mimes.split(',') : undefined,
})

/**
 * Members of this app can fill in forms for records that they can open. For visitors, the record in the request is
 * ignored.
 */
const recordToFill = async (context: Context, form: FormRow) => {
  const { member, tenant, body } = context
  const worksHere = member?.is_owner || (member?.apps.includes('sfs') && tenant.apps.includes('sfs'))
  if (!worksHere || !body.reference_type) return undefined
  const { id } = await visibleRecord(context, body.reference_type, body.reference_id)
  await formResource.row(context, form.id)
  return { reference_type: asText(body.reference_type), reference_id: id as number }
}

/** For a record, each form can be sent once; from a browser, once a day. */
const refuseRepeated = async (context: Context, form: FormRow, record: Awaited<ReturnType<typeof recordToFill>>) => {
  const sender = senderOf(context)
  await takeTurns(context, `form ${form.id} for ${record ? Object.values(record).join(' ') : sender}`)
  const sent = record
    ? await context.db.$count(
        submissions,
        and(
          eq(submissions.form_id, form.id),
          eq(submissions.reference_type, record.reference_type),
          eq(submissions.reference_id, record.reference_id),
        ),
      )
    : await hasSent(context, form, sender)
  if (sent) throw new Refusal(409, texts.sent_already)
  return record ?? { sender }
}

/** If a removed field gets its first answer, members who read submissions will see the field again. */
const noteFormerAnswers = async ({ db }: Context, { id, former, updated_at }: FormRow, answers: SfsAnswers) => {
  if (!former.some(property => !property.answered && property.id in answers)) return
  const marked = former.map(property => ({ ...property, answered: property.answered || property.id in answers }))
  // Keeps `updated_at`, so that somebody who is editing the form does not get a warning about another change.
  await db.update(forms).set({ former: marked, updated_at }).where(eq(forms.id, id))
}

export const submit = async (context: Context) => {
  const form = await formAt(context, { held: true })
  const record = await recordToFill(context, form)
  if (!form.is_enabled && !record) throw unavailable()
  const origin = await refuseRepeated(context, form, record)
  const data = await readAnswers(context, form, context.body.data)
  const [row] = await context.db
    .insert(submissions)
    .values({ form_id: form.id, data, ...origin })
    .returning()
  for (const property of wholeProperties(form))
    if (property.type === 'files')
      await attachFiles(
        context,
        { type: submissions, id: row.id },
        data[property.id],
        property.id,
        uploadsOf(context, form, property),
      )
  await noteFormerAnswers(context, form, data)
  const [submission] = await raiseCreated(context, submissionRecord, [row])
  await runActions(context, form, submission)
}

/** Files are uploaded before the form is sent, each for its field. */
const upload = async (context: Context) => {
  const form = await transaction(context, inside => formAt(inside))
  if (!form.is_enabled && !context.member) throw unavailable()
  const property = wholeProperties(form).find(({ id, type }) => id === context.body.input_id && type === 'files')
  if (!property) throw invalid({ input_id: 'missing_record' })
  const files = asList(context.body.file_list)
  if (!files.length) throw invalid({ file: 'required' })
  if (files.length > sfsFilesLimit(property)) throw invalid({ files: 'too_many_entries' })
  const { field, kinds } = uploadsOf(context, form, property)
  const { once } = context
  const kept: { id: number }[] = []
  // Each file gets its own key. With the key of the request, every file would count as a repetition of the first.
  for (const [place, file] of files.entries()) {
    const own = { ...context, once: once && { ...once, key: `${once.key} ${place}` } }
    kept.push({ id: (await keepUpload(own, file, field, kinds)).id })
  }
  return { data: kept }
}

export default [
  get(path, read, { for: 'anyone' }),
  // How long an answer may be is said by the form itself.
  postByVisitors(path, submit, { largestBody: bodySizes.usual }),
  post(`${path}/upload`, upload, takesUploads),
]
