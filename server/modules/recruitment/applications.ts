/*
 * Serves job applications from both sides: a visitor sends one to an open job, and HR lists,
 * opens, decides on and deletes them. Two resources share the table and the record. `received`
 * makes the endpoints for HR, while `sent` makes none and is reached through `apply`, which finds
 * and locks the job before it creates the row. Uploaded files are attached once that row has its
 * id, and are deleted together with it.
 */
import { cvTypes, longestApplication } from '@contract/jobs'
import { eq } from 'drizzle-orm'
import { reshaped } from '../../core/asking'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import type { Endpoint } from '../../core/endpoint'
import { asId } from '../../core/query'
import { one, only, record, type RecordFrom } from '../../core/record'
import { notFound, Refusal, type FieldErrors } from '../../core/refusal'
import { during, resource } from '../../core/resource'
import { postByVisitors } from '../auth/visitors'
import { visitorsNumber } from '../customers'
import { attachedFiles, attachFiles, faultOfFileCount, ownUploads } from '../files/record'
import { deleteUploads } from '../files/uploads'
import { hrPath } from '../people'
import { jobTitles } from '../people/tables'
import { faultsOfLength } from '../ratings'
import { jobsPath } from './jobs'
import { jobApplications, jobs } from './tables'
import { texts } from './texts'

const applicationRecord = record(jobApplications, {
  job: one('job_id', () => only(record(jobs), ['id', 'title'])),
  current_job: one('current_job_id', () => only(record(jobTitles), ['id', 'name'])),
  files: attachedFiles(jobApplications),
})

export type HrJobApplication = RecordFrom<typeof applicationRecord>

const path = `${hrPath}/job-applications`
/** The page with the jobs can open applications too. */
const rights = ['hr_view_job_applications', 'hr_view_jobs'] as const

const received = resource(path, applicationRecord, {
  methods: ['list', 'get', 'update', 'delete'],
  fields: ['state'],
  filters: ['job_id'],
  where: { date_range: (range, context) => during(jobApplications.created_at, range, context) },
  rights: { view: [...rights], update: [...rights], delete: [...rights] },
  // A decision can change, but it can't be taken back to `pending`: from `fit`, `pending` is
  // refused, while `pending` sent for an application that is still pending passes. A call without
  // a state passes, too.
  check: (_context, { state }, before) =>
    state === 'pending' && before?.state !== 'pending' ? { state: 'wrong' } : undefined,
  async remove(context, { id }) {
    await deleteUploads(context, jobApplications, [id])
    await context.db.delete(jobApplications).where(eq(jobApplications.id, id))
  },
})

/** Opening an application marks it as seen. */
const stamped = (get: Endpoint): Endpoint => ({
  ...get,
  async answer(context) {
    // The stamp is written before `get` answers, so the first reader already receives a
    // `viewed_at`. Later readers find it set and leave it alone, which keeps the time of the first
    // opening.
    const { id, viewed_at } = await received.row(context, context.params.id)
    if (!viewed_at)
      await context.db
        .update(jobApplications)
        .set({ viewed_at: now(context) })
        .where(eq(jobApplications.id, id))
    return get.answer(context)
  },
})

/**
 * With no methods it gives no endpoint of its own and serves `create` and its rules. The state is
 * missing from the fields on purpose of that list: an applicant who sends `fit` still ends up as
 * `pending`.
 */
const sent = resource(`${jobsPath}/{id}/apply`, applicationRecord, {
  methods: [],
  fields: [
    'job_id',
    'full_name',
    'phone_number',
    'email',
    'birthday',
    'education_level',
    'city',
    'current_job_id',
    'current_job_description',
  ],
  complete: async (context, values) => {
    if (values.phone_number) values.phone_number = await visitorsNumber(context, values.phone_number)
  },
  // One way to reach the applicant is enough. If both are empty, both fields get the same message,
  // so the form can mark either of them. At most one file may come along.
  check: (context, values): FieldErrors => ({
    ...faultsOfLength(values, {
      full_name: 56,
      phone_number: 56,
      email: 190,
      city: 56,
      current_job_description: longestApplication,
    }),
    ...(!values.phone_number && !values.email && { phone_number: texts.phone_or_email, email: texts.phone_or_email }),
    ...faultOfFileCount(context.body.files_ids, 1),
  }),
  // Files can be attached only now, because they need the id of the new application. `ownUploads`
  // limits them to what this visitor has uploaded himself, so the id of somebody else's file is
  // refused.
  saved: (context, { id }, { files_ids }) =>
    attachFiles(context, { type: jobApplications, id }, files_ids, 'files', {
      field: ownUploads(context),
      kinds: cvTypes,
    }),
})

/** The sample company uses it directly, because its applicants solve no captcha. */
export const apply = async (context: Context) => {
  const { db, params, body } = context
  // Locked, so that nobody closes it at the same time.
  const [job] = await db
    .select()
    .from(jobs)
    .where(eq(jobs.id, asId(params.id) ?? 0))
    .for('share')
  // An id that can't be read becomes 0 in the query and ends here as well. The share lock lets
  // several visitors apply at once, while closing the job has to wait.
  if (!job) throw notFound()
  if (job.closed_at) throw new Refusal(409, texts.job_closed)
  // The job comes from the locked row. The answer holds nothing but the new id, as the record has
  // fields meant for HR.
  const { id } = await sent.create(context, reshaped(body, { job_id: job.id }))
  return { data: { id } }
}

export default [
  ...received.served({ get: stamped }),
  // The form has no salary, and always sends the same one.
  { ...postByVisitors(`${jobsPath}/{id}/apply`, apply), ignores: ['salary_end'] },
]
