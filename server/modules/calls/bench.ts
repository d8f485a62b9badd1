/*
 * Measures two pages that a team leader opens, against plain queries of the same table as
 * baseline. Members and teams are made through the endpoints, but the rows are inserted by SQL in
 * bulk.
 */
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'

export default defineBench(async ({ owner, member, fill, figure }) => {
  const people = []
  for (let count = 0; count < 20; count++) people.push(await member({ apps: ['crm'] }))
  const [leader, ...others] = people
  const ids = (some: { id: number }[]) => some.map(({ id }) => id)
  const team = (await owner.post('modules/team/teams', { name: 'Sales', member_ids: [leader.id] })).body.data
  const cairo = (await owner.post('modules/team/teams', { name: 'Cairo', member_ids: ids(others.slice(0, 4)) })).body
    .data
  await owner.put('modules/team/teams/rebuild', { tree: [{ id: team.id, children: [{ id: cairo.id }] }] })

  // SQL arrays start at 1, so 1 + n % 20 gives 1 to 20 and each member gets 1,000 of the 20,000
  // customers. Ten rounds make 200,000 calls, ordered by round so that ids grow along with
  // created_at. Only round 10 leaves its follow-up open, due id % 60 - 30 days from now: id 10 is
  // 20 days late, id 50 is due in 20 days.
  await fill(
    sql`
      insert into customers (company_name, country_code, referral, member_id)
      select 'Company ' || n, 'EG', 'Google', (${sql.param(ids(people))}::int[])[1 + n % 20] from generate_series(1, 20000) n`,
    sql`
      insert into customer_contacts (customer_id, is_primary, name, contact_phone, number)
      select id, true, 'Person ' || id, jsonb_build_object('value', '+2010' || 10000000 + id, 'country', 'EG'), '+2010' || 10000000 + id
      from customers`,
    sql`
      insert into calls (customer_id, representative_id, result, notes, created_at, follow_up_at, open_follow_up_at)
      select id, member_id, 'call_back', 'Asked to be called again', now() - (11 - round) * interval '30 days', due,
        case when round = 10 then due end
      from generate_series(1, 10) round, customers,
        lateral (select now() + (id % 60 - 30 - (10 - round) * 30) * interval '1 day' as due) follow_up
      order by round, id`,
  )

  // Asks for the records of the whole team: the leader's own and those of the four members in the
  // team below.
  const asked = '?records_access_type=team_records'
  await figure("A team leader's page of 200,000 calls", () => leader.get(`modules/crm/calls${asked}`), {
    baseline: sql`select * from calls order by id desc limit 15`,
    atMost: 50,
  })
  await figure('His delayed actions among them', () => leader.get(`modules/crm/delayed-actions${asked}`), {
    baseline: sql`select * from calls where open_follow_up_at < now() order by open_follow_up_at desc limit 15`,
    atMost: 50,
  })
})
