/*
 * Manages the job posts of a company and shows them to the public. The resource lists, creates,
 * changes and deletes them for members with the right to it; reading a single job is a separate
 * endpoint, because it is open to anyone and its answer depends on who asks. On saving, `complete`
 * derives stored values from the request, `check` judges the whole job, and `saved` ties the
 * skills to it.
 */
import { longestJobDescription } from '@contract/jobs'
import { isTruthy } from '@contract/values'
import { eq, isNull, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { get } from '../../core/endpoint'
import { asIds, asObject, asText } from '../../core/query'
import {
  counted,
  idsOf,
  linked,
  only,
  record,
  tie,
  type Field,
  type Found,
  type RecordFrom,
  type Sent,
} from '../../core/record'
import { notFound, type FieldErrors } from '../../core/refusal'
import { during, resource } from '../../core/resource'
import { tenantAddress } from '../../settings'
import { checkPlace, countryField, stateField } from '../central/places'
import { hrPath } from '../people'
import { faultsOfLength, skillRecord } from '../ratings'
import { skills } from '../ratings/tables'
import { jobApplications, jobs, jobSkills } from './tables'
import { texts } from './texts'

export const jobsPath = `${hrPath}/jobs`

/** The public page where everybody can read about the job and apply. */
const link: Field<string> = (context, rows: { id: number }[]) =>
  rows.map(({ id }) => tenantAddress(context, `/hr/jobs/apply/${id}`))

/**
 * A computed field gets all rows at once and returns one value for each, in the same order. The
 * three counts come from the applications: all, those found fit, and those nobody has opened.
 */
const jobRecord = record(jobs, {
  is_closed: (_context, rows) => rows.map(({ closed_at }) => Boolean(closed_at)),
  skills: linked(jobSkills, 'job_id', 'skill_id', () => only(skillRecord, ['id', 'name'])),
  state: stateField(),
  country: countryField(),
  link,
  applications_count: counted(jobApplications.job_id),
  fit_applications_count: counted(jobApplications.job_id, eq(jobApplications.state, 'fit')),
  unviewed_applications_count: counted(jobApplications.job_id, isNull(jobApplications.viewed_at)),
})

export type HrJob = RecordFrom<typeof jobRecord>

const right = 'hr_view_jobs'

const jobResource = resource(jobsPath, jobRecord, {
  methods: ['list', 'create', 'update', 'delete'],
  fields: [
    'title',
    'description',
    'salary_start',
    'salary_end',
    'show_salary',
    'period_type',
    'location_type',
    'country_code',
    'state_id',
    'exp_from',
    'exp_to',
    'level',
    'education',
    'properties',
  ],
  where: { date_range: (range, context) => during(jobs.created_at, range, context) },
  rights: { view: right, create: right, update: right, delete: right },
  complete(context, values, before) {
    const { is_closed } = context.body
    // `is_closed` is what callers send, `closed_at` is what is stored. Closing a closed job again
    // keeps its first date, false clears the date and reopens the job, and a call without
    // `is_closed` changes nothing.
    if (is_closed !== undefined) values.closed_at = isTruthy(is_closed) ? (before?.closed_at ?? now(context)) : null
    if (!values.properties) return
    const { requirements } = asObject(values.properties)
    // Anything but a list becomes an empty one, and blank entries are dropped: `['A license,
    // valid', ' ']` is stored as `['A license, valid']`.
    values.properties = { requirements: Array.isArray(requirements) ? requirements.map(asText).filter(Boolean) : [] }
  },
  async check(context, values, before): Promise<FieldErrors> {
    // An update may send just a few fields, so they are laid over the stored job before they are
    // compared. A new country alone is therefore checked against the old province and refused if
    // the two don't match.
    const job = { ...before, ...values }
    // A missing number counts as 0, so a job without a salary is refused. From 5000 to 5000 is
    // refused as well, since the end must be 5001 or more. Experience may start and end at the
    // same year: 0 to 0 passes, 3 to 2 does not.
    const { salary_start = 0, salary_end = 0, exp_from = 0, exp_to = 0 } = job
    return {
      ...faultsOfLength(values, { title: 56, description: longestJobDescription }),
      ...((salary_start < 1 || salary_end < salary_start + 1) && { salary_end: texts.salary_backwards }),
      ...((exp_from < 0 || exp_to < exp_from) && { exp_to: texts.experience_backwards }),
      ...(await checkPlace(context, job, { needed: true })),
    }
  },
  async saved(context, { id }, body) {
    // Without `skills_ids` the skills stay as they are. Otherwise the ids are looked up first, so
    // that an unknown one is left out instead of being tied to the job.
    if (body.skills_ids === undefined) return
    const known = await context.db
      .select({ id: skills.id })
      .from(skills)
      .where(among(skills.id, asIds(body.skills_ids)))
    return tie(context, jobSkills, { job_id: id }, 'skill_id', idsOf(known) as number[])
  },
})

/** The fields of a job that the public page shows. */
const published = (job: Found<typeof jobRecord>) => {
  // Fields are named one by one, so a new column stays private until somebody adds it here. The
  // link, the counts and `closed_at` are left out. The salary appears only with `show_salary`;
  // without it both keys are absent, not null.
  const { id, title, description, period_type, location_type, created_at, state, country, show_salary } = job
  const { exp_from, exp_to, level, education, skills, properties, salary_start, salary_end } = job
  return {
    id,
    title,
    description,
    period_type,
    location_type,
    created_at,
    state,
    country,
    exp_from,
    exp_to,
    level,
    education,
    skills,
    properties,
    is_closed: job.is_closed,
    show_salary,
    ...(show_salary && { salary_start, salary_end }),
  }
}

export type PublishedJob = Sent<ReturnType<typeof published>>

/** Members who manage jobs get everything; all others get what is published. */
const read = async (context: Context) => {
  const job = await jobRecord.find(context, context.params.id)
  if (!job) throw notFound()
  if (context.can(right)) return { data: job }
  // Visits of members don't count. The database adds the 1 itself, so visits at the same moment
  // aren't lost, and `updated_at` is written back unchanged, so a visit doesn't look like an edit.
  if (!context.member)
    await context.db
      .update(jobs)
      .set({ views_count: sql`${jobs.views_count} + 1`, updated_at: job.updated_at })
      .where(eq(jobs.id, job.id))
  return { data: published(job) }
}

export default [...jobResource, get(`${jobsPath}/{id}`, read, { for: 'anyone' })]
