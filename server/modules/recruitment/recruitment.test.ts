/*
 * Tests jobs and applications through their endpoints, in the roles of owner, member and visitor.
 * `office` prepares a company with a job title and helpers that publish, upload and apply; each
 * test then changes single values of a valid post or application. The first test follows one job
 * from publishing to deletion, and its steps build on each other, so their order matters.
 */
import { expect, test } from 'vitest'
import { company } from '../../testing/suite'

const at = 'modules/human-resources'

/**
 * Valid as it stands, so a test that changes one value sees the effect of that value alone. The
 * script and the blank requirement are there to be removed on saving.
 */
const post = {
  title: 'Driver',
  description: '<p>Deliveries</p><script>x</script>',
  salary_start: 5000,
  salary_end: 7000,
  period_type: 'full_time',
  location_type: 'in_house',
  country_code: 'EG',
  exp_from: 0,
  exp_to: 2,
  level: 'entry',
  education: 'none',
  properties: { requirements: ['A license, valid', ' '] },
}

const office = async () => {
  const here = await company()
  const { owner, visitor } = here
  // The results keep the order of the codes: `state` is the first province of EG, `foreign` the
  // first of SA.
  const [state, foreign] = await Promise.all(
    ['EG', 'SA'].map(async code => (await owner.get(`central/resources/geo/children/${code}`)).body.data?.[0]),
  )
  const publish = (values: object = {}) => owner.post(`${at}/jobs`, { ...post, state_id: state.id, ...values })
  const title = (await owner.post(`${at}/job-titles`, { name: 'Courier' })).body.data
  const applicant = {
    full_name: 'Nour Samir',
    phone_number: '01000000001',
    birthday: '1996-02-03',
    education_level: 'secondary',
    city: 'Giza',
    current_job_id: title.id,
  }
  // Fetches a new captcha token for every application. `values` come last, so a test can replace
  // anything, even the token.
  const apply = async (id: number, values: object = {}) => {
    const recaptcha = (await visitor.post('auth/captcha')).body.token
    return visitor.post(`${at}/jobs/${id}/apply`, { ...applicant, recaptcha, ...values })
  }
  const upload = async (by: typeof visitor | typeof owner, path: string, name: string, content = 'My life') => {
    const form = new FormData()
    form.append('file', new File([content], name))
    return (await by.post(`modules/common/fm/entries${path}`, form)).body.data
  }
  return { ...here, publish, apply, upload, title, foreign }
}

test('a visitor reads what is published of a job and applies with one file of his own', async () => {
  const { owner, member, visitor, publish, apply, upload, title } = await office()
  const job = (await publish()).body.data
  expect(job.link).toMatch(new RegExp(`/hr/jobs/apply/${job.id}\\?__tenant=`))
  const shown = (await visitor.get(`${at}/jobs/${job.id}`)).body.data
  expect(shown).toMatchObject({
    title: 'Driver',
    description: '<p>Deliveries</p>',
    state: { name: expect.any(String) },
    properties: { requirements: ['A license, valid'] },
  })
  // The post doesn't ask to show its salary, so neither end of the range may appear. `show_salary`
  // itself may, as the pattern wants `salary_` at the start of the name.
  expect(Object.keys(shown).filter(name => /^salary_|_count|closed_at|link/.test(name))).toEqual([])
  const seen = async () => (await owner.get(`${at}/jobs`)).body.data[0]
  // The visitor has read the job once before. This visit by a member must leave the count at 1.
  await (await member()).get(`${at}/jobs/${job.id}`)
  expect((await seen()).views_count).toBe(1)
  const { data: titles } = (await visitor.get(`${at}/job-titles?search=cour`)).body
  expect(titles).toEqual([{ id: title.id, name: 'Courier' }])
  expect((await visitor.post(`${at}/job-titles`, { name: 'Spy' })).status).toBe(401)

  const cv = await upload(visitor, '/public', 'cv.txt')
  const ofCompany = await upload(owner, '', 'prices.txt')
  const ofAnother = new FormData()
  ofAnother.append('file', new File(['Her life'], 'hers.txt'))
  // A different browser makes it a different visitor, so this upload belongs to somebody else.
  const elsewhere = { 'client-browser': 'another' }
  const { id: hers } = (await visitor.post('modules/common/fm/entries/public', ofAnother, elsewhere)).body.data
  const refused = async (values: object) => (await apply(job.id, values)).status
  // Each call breaks one rule: no captcha, a file of the company, two files, a file of another
  // visitor, neither phone nor email, no city, and a description that is too long. None of them
  // may leave an application behind, which the count of 1 further down confirms.
  expect([
    await refused({ recaptcha: '' }),
    await refused({ files_ids: [ofCompany.id ?? ofCompany[0]?.id] }),
    await refused({ files_ids: [cv.id, (await upload(visitor, '/public', 'more.txt')).id] }),
    await refused({ files_ids: [hers] }),
    await refused({ phone_number: '' }),
    await refused({ city: '' }),
    await refused({ current_job_description: 'x'.repeat(5001) }),
  ]).toEqual([422, 422, 422, 422, 422, 422, 422])
  // The state must be ignored, as an applicant can't declare himself fit. The salary fields must
  // not get in the way either.
  const { body } = await apply(job.id, { files_ids: [cv.id], state: 'fit', salary_start: 0, salary_end: 1 })
  expect(Object.keys(body.data)).toEqual(['id'])
  expect(await seen()).toMatchObject({
    applications_count: 1,
    fit_applications_count: 0,
    unviewed_applications_count: 1,
  })

  // The clerk has the right to applications but not to jobs: he may open and decide on this one,
  // yet gets 403 for the list of jobs.
  const clerk = await member({ apps: ['human-resources'], keys: ['hr_view_job_applications'] })
  const address = `${at}/job-applications/${body.data.id}`
  expect((await clerk.get(address)).body.data).toMatchObject({
    full_name: 'Nour Samir',
    state: 'pending',
    viewed_at: expect.any(String),
    job: { title: 'Driver' },
    current_job: { name: 'Courier' },
    files: [{ id: cv.id }],
  })
  // No decision has been made yet, so nothing changes.
  expect((await clerk.put(address, { state: 'pending' })).body.data).toMatchObject({ state: 'pending' })
  expect((await clerk.put(address, { state: 'fit', full_name: 'X' })).body.data).toMatchObject({
    state: 'fit',
    full_name: 'Nour Samir',
  })
  // Once decided, an application can't return to `pending`.
  expect((await clerk.put(address, { state: 'pending' })).status).toBe(422)
  // The owner may delete jobs, but this one still has an application, hence 409. The same call
  // succeeds at the end, after the application is gone.
  expect([(await clerk.get(`${at}/jobs`)).status, (await owner.delete(`${at}/jobs/${job.id}`)).status]).toEqual([
    403, 409,
  ])
  // Opening the application has stamped it, so none is left unviewed.
  expect(await seen()).toMatchObject({ fit_applications_count: 1, unviewed_applications_count: 0 })

  await owner.put(`${at}/jobs/${job.id}`, { is_closed: true })
  const closed_at = (await seen()).closed_at
  // Closing it a second time along with another change must keep the first `closed_at`.
  await owner.put(`${at}/jobs/${job.id}`, { is_closed: true, title: 'Courier' })
  expect([(await seen()).closed_at, await refused({})]).toEqual([closed_at, 409])
  expect((await visitor.get(`${at}/jobs/${job.id}`)).body.data.is_closed).toBe(true)
  expect((await owner.put(`${at}/jobs/${job.id}`, { is_closed: false })).body.data.closed_at).toBeNull()

  await clerk.delete(address)
  expect((await owner.delete(`${at}/jobs/${job.id}`)).status).toBe(200)
})

// Each case alters the valid post in one place and expects exactly one field to be at fault. A
// range is reported at its end, even if the start is wrong: `salary_start: 0` gives an error for
// `salary_end`. With `exp_from: 3` the range would run from 3 to 2.
test.each<[string, object]>([
  ['salary_end', { salary_end: 5000 }],
  ['salary_end', { salary_start: 0 }],
  ['exp_to', { exp_from: 3 }],
  ['title', { title: 'x'.repeat(57) }],
  ['state_id', { state_id: null }],
])('a job post is refused for its %s: %j', async (field, values) => {
  const { publish } = await office()
  expect(Object.keys((await publish(values)).body.errors)).toEqual([field])
})

test('whoever has no job yet applies as well', async () => {
  const { owner, publish, apply } = await office()
  expect((await apply((await publish()).body.data.id, { current_job_id: null })).status).toBe(200)
  expect((await owner.get(`${at}/job-applications`)).body.data).toMatchObject([{ current_job: null }])
})

test('a job lies in a province of its country, and a company without HR has none', async () => {
  const { publish, foreign, owner, visitor, apply } = await office()
  const job = (await publish()).body.data
  expect((await publish({ state_id: foreign.id })).body.errors).toHaveProperty('state_id')
  // Only the country is sent, so the province stored before is what no longer fits.
  expect((await owner.put(`${at}/jobs/${job.id}`, { country_code: 'SA' })).body.errors).toHaveProperty('state_id')
  // Hong Kong has none.
  expect((await publish({ country_code: 'HK', state_id: null })).body.data).toMatchObject({ state: null })
  // An id that is no number and one that no job has both give 404, not an error of the database.
  expect([(await visitor.get(`${at}/jobs/x`)).status, (await apply(0)).status]).toEqual([404, 404])
})
