/*
 * Fills the sample company with job posts, applications and decisions, spread over the past
 * months. It goes through the same endpoints and the same `apply` as real use, so the rules hold
 * for sample data, too. The order matters: rights come first, then the posts, then the
 * applications that refer to them, and jobs are closed last, since a closed job takes no
 * applications.
 */
import type { PermissionKey } from '@contract/apps'
import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import type { Seeding } from '../../core/seeding'
import { statesOf } from '../central/places'
import { hrPath } from '../people'
import { skills } from '../ratings/tables'
import { apply } from './applications'
import { jobsPath } from './jobs'
import { jobs } from './tables'

const personnel: PermissionKey[] = ['hr_view_jobs', 'hr_view_job_applications']

/**
 * `days` and `closed` count back from today: the first job was posted 150 days ago and closed 100
 * days ago. `asks` names skills, which are turned into ids later. Applicants refer to a post by
 * its position, so a new post belongs at the end.
 */
const posts = [
  {
    days: 150,
    title: 'Driver',
    description: '<p>Deliveries in Greater Cairo.</p>',
    salary_start: 5000,
    salary_end: 5500,
    level: 'entry',
    education: 'none',
    asks: ['Driving'],
    properties: { requirements: ['A driving license'] },
    closed: 100,
  },
  {
    days: 40,
    title: 'Sales Representative',
    description:
      '<p>You look after our customers in Cairo and Giza: furniture dealers, offices and architects.</p>' +
      '<p>Two days a week you are in the showroom, otherwise with customers.</p>',
    salary_start: 6000,
    salary_end: 8000,
    show_salary: true,
    location_type: 'hybrid',
    exp_from: 1,
    exp_to: 3,
    level: 'experienced',
    education: 'bachelor',
    asks: ['English', 'Negotiation'],
    properties: { requirements: ['Experience with business customers', 'A driving license', 'Good spoken English'] },
  },
  {
    days: 15,
    title: 'نجار أثاث',
    description: '<p>تجميع المكاتب والخزائن وتركيبها لدى العملاء ضمن فريق من ثلاثة أشخاص.</p>',
    salary_start: 5000,
    salary_end: 6500,
    level: 'entry',
    education: 'secondary',
    asks: [],
    properties: { requirements: ['خبرة في أعمال النجارة', 'الالتزام بالمواعيد'] },
  },
]

/**
 * `post` is a position in `posts`, and `job` the name of a job title. Without a `state` the
 * application is neither opened nor decided on. `days` must lie between the posting and the
 * closing of the job to make sense.
 */
interface Applicant {
  post: number
  days: number
  full_name: string
  city: string
  birthday: string
  job: string
  state?: 'fit' | 'none'
}

const applicants: Applicant[] = [
  {
    post: 0,
    days: 130,
    full_name: 'Wael Hamdy',
    city: 'Cairo',
    birthday: '1988-12-11',
    job: 'Driver',
    state: 'fit',
  },
  {
    post: 1,
    days: 33,
    full_name: 'Nour Samir',
    city: 'Giza',
    birthday: '1996-02-03',
    job: 'Sales Representative',
    state: 'fit',
  },
  {
    post: 1,
    days: 28,
    full_name: 'Ahmed Lotfy',
    city: 'Cairo',
    birthday: '1990-10-21',
    job: 'Storekeeper',
    state: 'none',
  },
  { post: 2, days: 9, full_name: 'محمود عادل', city: 'الجيزة', birthday: '1994-07-30', job: 'Assembler' },
  { post: 1, days: 6, full_name: 'منى شريف', city: 'القاهرة', birthday: '1998-05-14', job: 'Support Agent' },
  { post: 2, days: 2, full_name: 'Peter Adly', city: 'Cairo', birthday: '2001-01-09', job: 'Assembler' },
]

const about =
  'Nile Trading furnishes offices, hotels and homes from its showrooms in Cairo and Alexandria. Ten people look after some ' +
  'hundred business customers.'

export const sample = async ({ as, db, context, grant, daysAgo }: Seeding) => {
  // Huda needs these rights before she can post jobs or decide on applications below.
  await grant('huda', { 'human-resources': personnel })
  const huda = as('huda')
  await as('omar').post('modules/settings', { group: 'human-resources', key: 'about_company', value: about })
  const known = await db.select().from(skills)
  const [province] = await statesOf(context, 'EG', 'Cairo')
  const titles = await huda.get<{ id: number; name: string }[]>(`${hrPath}/job-titles`)

  // Filled one after the other, so each position matches the one in `posts`. The applications and
  // the view counts rely on that.
  const made: { id: number }[] = []
  // `days`, `asks` and `closed` are taken out here, as they aren't fields of a job. The rest is
  // spread after the defaults and wins over them: the sales job becomes `hybrid` with 1 to 3 years
  // instead of `in_house` with 0 to 0.
  for (const { days, asks, closed, ...post } of posts)
    made.push(
      await as('huda', { on: daysAgo(days) }).post(jobsPath, {
        period_type: 'full_time',
        location_type: 'in_house',
        country_code: 'EG',
        state_id: province.id,
        exp_from: 0,
        exp_to: 0,
        ...post,
        skills_ids: known.filter(({ name }) => (asks as string[]).includes(name)).map(({ id }) => id),
      }),
    )

  // The index varies the details: applicants at even positions have an email and a description,
  // and every third one has secondary education. All have a phone number, so the rule of phone or
  // email is met even without an email.
  for (const [index, { post, days, job, state, ...applicant }] of applicants.entries()) {
    const { id } = await as('omar', { on: daysAgo(days) }).run(async given => {
      // Laid over the context of Omar, so the application arrives as from a visitor who is not
      // signed in and has no rights.
      const visitor = { member: undefined, user: undefined, can: () => false }
      const body = {
        ...applicant,
        phone_number: `+20110000${2200 + index}`,
        email: index % 2 ? undefined : `applicant${index + 1}@mail.example`,
        education_level: index % 3 ? 'bachelor' : 'secondary',
        current_job_id: titles.find(({ name }) => name === job)?.id,
        current_job_description: index % 2 ? undefined : 'Two years in the same house, since last summer as a deputy.',
      }
      return (await apply({ ...given, ...visitor, params: { id: String(made[post].id) }, query: {}, body } as Context))
        .data
    })
    // The decision falls two days after the application: sent 33 days ago, decided 31 days ago. It
    // is opened before it is decided on, because opening is what sets `viewed_at`.
    if (state) {
      const reader = as('huda', { on: daysAgo(days - 2) })
      await reader.get(`${hrPath}/job-applications/${id}`)
      await reader.put(`${hrPath}/job-applications/${id}`, { state })
    }
  }

  for (const [index, { id }] of made.entries()) {
    // Written directly to the table, as views otherwise grow by one with each visit. The numbers
    // follow the order of `posts`.
    await db
      .update(jobs)
      .set({ views_count: [158, 214, 63][index] })
      .where(eq(jobs.id, id))
    const { closed } = posts[index]
    if (closed) await as('huda', { on: daysAgo(closed) }).put(`${jobsPath}/${id}`, { is_closed: true })
  }
}
