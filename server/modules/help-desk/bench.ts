/*
 * Measures the ticket list and two reports on 100,000 tickets and compares each with plain SQL
 * that reads similar data. The tickets are filled in first, since the figures depend on their
 * number and spread. The limits are given next to each figure.
 */
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'
import { staffPath } from './tickets'

export default defineBench(async ({ owner, fill, figure }) => {
  // Tickets are five minutes apart and so reach back about 347 days. Four in five are closed and
  // nine in ten have a member. `n % 9` is added to the lowest category id, which needs the nine
  // ids to follow one another.
  await fill(
    sql`insert into hd_categories (name) select jsonb_build_object('en', 'Repairs ' || n, 'ar', 'إصلاح') from generate_series(1, 9) n`,
    sql`insert into hd_tickets (title, message, category_id, priority, status, name, member_id, resolve_time, resolved_at, created_at)
      select 'Lamp ' || n, 'It is dark', (select min(id) from hd_categories) + n % 9,
        (array['low', 'normal', 'high', 'critical'])[1 + n % 4], case when closed then 'closed' else 'open' end, 'Hany',
        case when n % 10 > 0 then ${owner.id}::int end, case when closed then 3600 end, case when closed then at + interval '1 hour' end, at
      from generate_series(1, 100000) n, lateral (select n % 5 > 0 as closed, now() - n * interval '5 minutes' as at) ticket`,
  )
  // Page 40 of 20 tickets skips 39 * 20 = 780, the offset of the baseline.
  await figure(
    '20 of 100,000 tickets',
    () => owner.get(`${staffPath}?per_page=20&page=40&sort_by=created_at&sort_desc=desc`),
    {
      baseline: sql`select * from hd_tickets order by created_at desc, id desc limit 20 offset 780`,
      atMost: 50,
    },
  )
  await figure('The overview of tickets', () => owner.get('modules/hd/members/reports/overview'), {
    baseline: [
      sql`select count(*) filter (where status = 'open'), count(*) filter (where status = 'closed'),
        sum(resolve_time) filter (where status = 'closed') from hd_tickets`,
      sql`select created_at::date, count(*) from hd_tickets where created_at >= date_trunc('month', now()) group by 1`,
      sql`select resolved_at::date, count(*) from hd_tickets where resolved_at >= date_trunc('month', now()) group by 1`,
    ],
    atMostTimes: 1.5,
    atMost: 1000,
  })
  await figure('The statistics of members', () => owner.get('modules/hd/members/reports/member-statistics'), {
    baseline: [
      sql`select members.user_id from hd_tickets left join members on members.id = member_id group by 1`,
      sql`select members.user_id, member_id, status, count(*), avg(resolve_time)
        from hd_tickets left join members on members.id = member_id group by 1, 2, 3`,
    ],
    atMostTimes: 1.5,
    atMost: 1000,
  })
})
