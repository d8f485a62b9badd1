/*
 * Measures the rating requests on a large company: 1,000 more people with five areas each, and
 * rounds with five reviewers. One round is created before anything is measured, so that there are
 * reviews to list and a round to save again. The figures run in order and build on each other,
 * since the second creates another round that the last one then has to deal with.
 */
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'
import { ratingsPath } from './resources'

export default defineBench(async ({ owner, fill, figure }) => {
  await fill(
    sql`insert into users (first_name, last_name, email) select 'Person', n::text, 'rated' || n || '@bench.example' from generate_series(1, 1000) n`,
    sql`insert into members (user_id) select id from users where email like 'rated%@bench.example'`,
    sql`insert into employees (name, member_id) select 'Person ' || id, id from members where not is_owner`,
    sql`insert into hr_kras (name) select 'Area ' || n from generate_series(1, 20) n`,
    sql`
      insert into employee_kras (employee_id, kra_id, progress)
      select member_id, (select min(id) from hr_kras) + n, 20 from employees, generate_series(0, 4) n`,
  )
  const reviewers = (await owner.get('modules/team/members')).body.data.slice(0, 5)
  // The dates span decades so that a round is running whenever the bench is run. Saving the first
  // round again sends exactly these values.
  const round = (name: string) => ({
    name,
    starts_at: '2020-01-01T00:00:00Z',
    ends_at: '2099-01-01T00:00:00Z',
    self_rating: true,
    multi_rater: true,
    rate_kra: true,
    reviewers_ids: reviewers.map(({ id }: { id: number }) => id),
  })
  const { id } = (await owner.post(`${ratingsPath}/orders`, round('Running'))).body.data
  // Borrows the area and employee of an existing assignment, so that the last figure posts ids
  // that are known to exist.
  const [{ kra_id, employee_id }] = (await owner.get(`${ratingsPath}/employees/kras`)).body.data

  await figure('20 of 5,000 reviews', () => owner.get(`${ratingsPath}/ratings/review?per_page=20`), { atMost: 50 })
  await figure(
    'A round of 1,000 employees and five reviewers',
    () => owner.post(`${ratingsPath}/orders`, round('New')),
    {
      atMost: 1000,
    },
  )
  await figure('The same, saved again', () => owner.put(`${ratingsPath}/orders/${id}`, round('Running')), {
    atMost: 500,
  })
  await figure(
    'An assignment while several rounds run',
    () => owner.post(`${ratingsPath}/employees/kras`, { kra_id, employee_id, progress: 10 }),
    { atMost: 100 },
  )
})
