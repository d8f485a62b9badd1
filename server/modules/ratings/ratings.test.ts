/*
 * Plays whole rating rounds through the HTTP endpoints and checks what each login gets to see. The
 * first three tests build their own `office`, a company with helpers to hire people, assign work
 * and start a round. They then change assignments, reviewers or the round itself and read the
 * lists again, because ratings are created and deleted as a side effect of such changes. Steps
 * within a test build on each other, so their order matters. The last test is a plain table for
 * `meanScore`.
 */
import type { PermissionKey } from '@contract/apps'
import { meanScore } from '@contract/ratings'
import { expect, test } from 'vitest'
import { company } from '../../testing/suite'

const hr = 'modules/human-resources'
const at = `${hr}/ratings`

/**
 * Negative days lie in the past and fractions work too: -0.5 is twelve hours ago.
 */
const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString()

const office = async () => {
  const here = await company()
  const { owner } = here
  // Returns the id of the new record, which later steps use in paths and expected entries.
  const add = async (path: string, values: object) => (await owner.post(`${at}/${path}`, values)).body.data.id as number
  /** An employee who can log in. */
  const hire = async (name: string, ...keys: PermissionKey[]) => {
    // The login comes first because the employee is tied to its id. `hire` returns the login, so
    // the `employee_id` values that the tests send are member ids, not ids of employee rows.
    const login = await here.member({ apps: ['human-resources'], keys })
    await owner.post(`${hr}/employees/settings`, { name, member_id: login.id })
    return login
  }
  // Started yesterday and ends in nine days, so its ratings can be given unless a test overrides
  // the dates.
  const order = (values: object) =>
    owner.post(`${at}/orders`, { name: 'Yearly', starts_at: inDays(-1), ends_at: inDays(9), ...values })
  type Login = Awaited<ReturnType<typeof hire>>
  const listed = async (by: Login | typeof owner, type: string) => (await by.get(`${at}/ratings/${type}`)).body.data
  return { ...here, add, hire, order, listed }
}

test('an employee rates himself, and his reviewer sees that only if the round allows it', async () => {
  const { owner, add, hire, order, listed } = await office()
  const [karim, lead, other] = [await hire('Karim'), await hire('Mona'), await hire('Sara')]
  const kra_id = await add('kras', { name: 'Customer care' })
  const kra = await add('employees/kras', { kra_id, employee_id: karim.id, progress: 30 })
  const skill_id = (await owner.post(`${hr}/skills`, { name: 'English', description: 'Spoken' })).body.data.id
  const skill = await add('employees/skills', { skill_id, employee_id: karim.id, progress: 10, level: 60 })
  const question = await add('questions', { content: 'What went well?', show_in_self: true, show_in_review: true })
  await add('questions', { content: 'Would you promote him?', show_in_review: true })

  // The round rates KRAs and skills, so the two colleagues, who have neither, get no rating of
  // their own. That is why the list of `other` is empty below.
  const round = { self_rating: true, rate_kra: true, rate_skills: true, reviewers_ids: [lead.id] }
  const { id: order_id } = (await order(round)).body.data
  const [own] = await listed(karim, 'self')
  expect(own).toMatchObject({ employee: { name: 'Karim' }, order: { name: 'Yearly' }, status: 'pending' })
  expect([await listed(other, 'self'), await listed(karim, 'review')]).toEqual([[], []])

  const address = `${at}/ratings/self/${own.id}`
  // Nothing is stored yet: score 0 is the default of the sheet, and the weight is the assigned
  // progress of 30. The second question is missing because it is not shown in self ratings.
  expect((await karim.get(address)).body.data).toMatchObject({
    can_submit: true,
    entries: [
      { kind: 'kra', id: kra, title: 'Customer care', weight: 30, entity: { score: 0 }, employeeEntity: null },
      { kind: 'skill', id: skill, title: 'English', level: 60 },
    ],
    questions: [{ id: question, employee_answer: null }],
  })
  const stars = (care: number, english: number) => ({
    entries: [
      { kind: 'kra', id: kra, score: care, review: 'Quick' },
      { kind: 'skill', id: skill, score: english },
    ],
    questions: [{ id: question, answer: 'Sales' }],
  })
  // Too low, too high, not a whole star, and no scores at all: each one refuses the whole sheet.
  for (const wrong of [stars(0, 5), stars(6, 5), stars(4.5, 5), { entries: [] }])
    expect((await karim.post(address, wrong)).status).toBe(422)
  expect((await owner.post(address, stars(5, 5))).status).toBe(403)
  const given = (await karim.post(address, stars(4, 5))).body.data
  // `employee_rating` looks for a completed self rating of the same order and employee, so here
  // the row finds itself.
  expect(given).toMatchObject({ id: own.id, status: 'completed', employee_rating: { id: own.id } })

  // A rating that was given keeps its names and weights, and can be changed until the order ends.
  await owner.put(`${at}/kras/${kra_id}`, { name: 'Service' })
  await owner.put(`${at}/employees/kras/${kra}`, { progress: 90 })
  await karim.post(address, stars(3, 5))
  expect((await karim.get(address)).body.data.entries[0]).toMatchObject({
    title: 'Customer care',
    weight: 30,
    entity: { score: 3, review: 'Quick' },
  })

  // The review is still pending, so its sheet follows the present data and shows the new name
  // 'Service', while the completed self rating above kept the old one. Both questions are shown in
  // reviews.
  const [review] = await listed(lead, 'review')
  const read = async () => (await lead.get(`${at}/ratings/review/${review.id}`)).body.data
  expect(review.employee_rating).toBeTruthy()
  const hidden = await read()
  expect([hidden.can_review_self, hidden.entries[0].title, hidden.questions.length]).toEqual([false, 'Service', 2])
  // The reviewer may learn that a self rating exists, but not what is in it. The quotes around
  // Sales match it as a complete JSON value, the way the answer would appear.
  expect(JSON.stringify(hidden)).not.toMatch(/Quick|"Sales"/)
  // Sent without `reviewers_ids`, which keeps the present reviewers, so the pending review
  // survives with its id.
  await owner.put(`${at}/orders/${order_id}`, { review_self_rating: true })
  // The second question was never put to the employee, so his answer to it is null rather than
  // empty.
  expect(await read()).toMatchObject({
    can_review_self: true,
    entries: [{ employeeEntity: { score: 3, review: 'Quick' } }, { employeeEntity: { score: 5 } }],
    questions: [{ employee_answer: 'Sales' }, { employee_answer: null }],
  })
  await lead.post(`${at}/ratings/review/${review.id}`, stars(2, 4))

  // HR can read all of them, but nobody can read what others say about him. The history contains no answers.
  const clerk = await hire('Huda', 'hr_modify_rating_orders')
  expect(await listed(clerk, 'review')).toMatchObject([{ id: review.id, status: 'completed' }])
  // For the employee himself the review does not exist: 404, not 403.
  const reads = async (by: typeof karim) => (await by.get(`${at}/ratings/review/${review.id}`)).status
  expect([await reads(clerk), await reads(karim)]).toEqual([200, 404])
  expect(JSON.stringify((await owner.get('modules/common/core/audits')).body.data)).not.toMatch(/Quick/)

  // Half a day ago is still after the start one day ago, so the order accepts the new end, and the
  // rating is refused because the period is over.
  await owner.put(`${at}/orders/${order_id}`, { ends_at: inDays(-0.5) })
  expect((await karim.post(address, stars(5, 5))).status).toBe(409)
})

test('who rates whom follows the round, what is assigned and who gets a login', async () => {
  const { owner, add, hire, order, listed } = await office()
  const [karim, lead, sara] = [await hire('Karim'), await hire('Mona'), await hire('Sara')]
  // No `rate_` flag is set, so everybody who can log in takes part, with nothing assigned.
  const { data: round } = (await order({ self_rating: true, multi_rater: true, reviewers_ids: [lead.id, sara.id] }))
    .body
  const reviewed = async (by: typeof lead) =>
    (await listed(by, 'review')).map(({ employee }: { employee: { name: string } }) => employee.name).sort()
  expect([await reviewed(lead), await reviewed(sara)]).toEqual([
    ['Karim', 'Sara'],
    ['Karim', 'Mona'],
  ])
  const handOver = (from: typeof lead, to: typeof lead) =>
    owner.post(`modules/team/members/${from.id}/hand-over`, { member_id: to.id })
  // Of the reviews that `sara` had to give, the one about `karim` is dropped, since he would
  // review himself, and the one about Mona moves to him. He also gets a new one about `sara`, who
  // is no longer a reviewer and can now be rated.
  await handOver(sara, karim)
  expect([await reviewed(sara), await reviewed(karim)]).toEqual([[], ['Mona', 'Sara']])
  await handOver(karim, sara)
  expect([await reviewed(sara), await reviewed(karim)]).toEqual([['Karim', 'Mona'], []])
  // Hiring alone adds the missing ratings to the running round.
  const late = await hire('Adel')
  expect(await reviewed(lead)).toEqual(['Adel', 'Karim', 'Sara'])
  // HR can read the reviews of everybody except their own.
  const clerk = await hire('Huda', 'hr_modify_rating_orders')
  expect(await reviewed(lead)).toContain('Huda')
  // Two reviewers with four reviews each make eight. The two about the clerk herself are left out,
  // which leaves six.
  expect(await reviewed(clerk)).toEqual(['Adel', 'Adel', 'Karim', 'Karim', 'Mona', 'Sara'])

  // Only one reviewer is left, and only employees with goals are rated.
  const { body } = await owner.put(`${at}/orders/${round.id}`, { multi_rater: false, rate_goals: true })
  expect(body.data.reviewers).toMatchObject([{ id: lead.id }])
  expect([await reviewed(lead), await listed(karim, 'self')]).toEqual([[], []])
  const goal = await add('employees/goals', { employee_id: karim.id, name: 'Open a shop', progress: 100 })
  expect([await reviewed(lead), (await listed(karim, 'self')).length]).toEqual([['Karim'], 1])
  const [own] = await listed(karim, 'self')
  await karim.post(`${at}/ratings/self/${own.id}`, { entries: [{ kind: 'goal', id: goal, score: 5 }] })
  // Without the goal he no longer takes part: the pending review goes, the completed self rating
  // stays.
  await owner.delete(`${at}/employees/goals/${goal}`)
  // Ratings that were given stay.
  expect([await reviewed(lead), (await listed(karim, 'self')).length]).toEqual([[], 1])
  expect(await listed(late, 'self')).toEqual([])
  // The default start is one day ago, so an end two days ago lies before it.
  expect((await order({ ends_at: inDays(-2) })).body.errors).toHaveProperty('ends_at')
})

test('everybody reads what he is rated on, and only HR changes it', async () => {
  const { add, hire } = await office()
  const [karim, sara, clerk] = [
    await hire('Karim'),
    await hire('Sara'),
    await hire('Huda', 'hr_modify_employee_performance'),
  ]
  const kra_id = await add('kras', { name: 'Sales' })
  const path = `${at}/employees/kras`
  const assign = (values: object, by = clerk) => by.post(path, { kra_id, employee_id: karim.id, ...values })
  expect((await assign({ progress: 101 })).status).toBe(422)
  expect((await assign({}, karim)).status).toBe(403)
  expect((await assign({ progress: 40 })).body.data).toMatchObject({
    kra: { name: 'Sales' },
    employee: { id: karim.id },
    assigned_by: { id: clerk.id },
  })
  const total = async (by: typeof karim, query = '') => (await by.get(`${path}${query}`)).body.total
  // Asking for a colleague by `employee_id` does not widen what an employee sees, while for the
  // clerk the filter narrows the full list.
  expect([
    await total(karim),
    await total(sara),
    await total(sara, `?employee_id=${karim.id}`),
    await total(clerk),
    await total(clerk, `?employee_id=${sara.id}`),
  ]).toEqual([1, 0, 0, 1, 0])
})

// Means are weighted and rounded to one decimal: (4·30 + 5·10) / 40 = 4.25 gives 4.3. If all
// weights are 0, the plain mean counts: 14 / 3 gives 4.7. Next to a weighted entry, one with
// weight 0 has no effect. A score of 0 means not rated and is left out, otherwise the last case
// would give 1.5.
test.each([
  [[], undefined],
  [
    [
      { score: 4, weight: 30 },
      { score: 5, weight: 10 },
    ],
    4.3,
  ],
  [
    [
      { score: 4, weight: 0 },
      { score: 5, weight: 0 },
      { score: 5, weight: 0 },
    ],
    4.7,
  ],
  [
    [
      { score: 2, weight: 0 },
      { score: 5, weight: 10 },
    ],
    5,
  ],
  [
    [
      { score: 0, weight: 50 },
      { score: 3, weight: 50 },
    ],
    3,
  ],
])('the mean of %j is %s', (entries, mean) => expect(meanScore(entries)).toBe(mean))
