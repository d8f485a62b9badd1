/*
 * Fills a company with a large education centre and measures how long its lists and reports take.
 * The rows are made by SQL inside the database, and the figures are then taken through the same
 * paths that staff use. The session list and the calendar have a fixed limit, while each report is
 * also held against plain queries that read comparable data.
 */
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'
import { staffPath } from './access'

/**
 * Shared by the reports, which have baseline queries to be compared with as well as an absolute
 * limit.
 */
const byReport = { atMostTimes: 1.5, atMost: 1000 }

export default defineBench(async ({ owner, fill, figure }) => {
  // The order matters, because later statements find earlier rows by their smallest or largest id.
  // Adding a remainder to the smallest id spreads rows evenly, which needs ids without gaps:
  // sessions 1 and 1001 both fall in the group at offset 1. Sessions start every 26 minutes,
  // counted back from 60 days ahead, so about 3,300 of the 100,000 are still to come and the rest
  // reach back almost five years.
  await fill(
    sql`insert into customers (company_name, country_code, referral) select 'Student ' || n, 'EG', 'Google' from generate_series(1, 20000) n`,
    sql`insert into items (name, code, price, cost, is_service) values ('English', 'BENCH-EN', 3000, 0, true)`,
    sql`insert into lms_groups (member_id, name, course_item_id, starts_at, ends_at)
      select ${owner.id}::int, 'Group ' || n, (select max(id) from items), now() - n * interval '2 days', now() + (100 - n) * interval '2 days'
      from generate_series(1, 1000) n`,
    sql`insert into lms_group_students (group_id, customer_id, joined_at)
      select (select min(id) from lms_groups) + n % 1000, (select max(id) from customers) - n, now() from generate_series(1, 20000 - 1) n`,
    sql`insert into lms_lecturers (name, cost_type, cost_amount) select 'Lecturer ' || n, 'hours', 150 from generate_series(1, 100) n`,
    sql`insert into lms_sessions (member_id, branch_id, name, group_id, lecturer_id, starts_at, ends_at, student_count, cost_type, cost_amount, fee)
      select ${owner.id}::int, (select min(id) from branches), 'Session ' || n, (select min(id) from lms_groups) + n % 1000,
        (select min(id) from lms_lecturers) + n % 100, at, at + interval '105 minutes', 20, 'hours', 150, 262.5
      from generate_series(1, 100000) n, lateral (select now() + interval '60 days' - n * interval '26 minutes' as at) times`,
    sql`insert into lms_attendances (customer_id, session_id, checkin_at, checkout_at)
      select (select max(id) from customers) - n % 19999, session.id, starts_at + n % 9 * interval '1 minute', ends_at
      from generate_series(1, 500000) n join lms_sessions session on session.id = (select min(id) from lms_sessions) + n % 100000
      on conflict do nothing`,
    sql`insert into payments (type, payable_type, payable_id, branch_id, amount, currency, currency_rate, paid_at, ga_account_id, created_at, updated_at)
      select 'lms_sessions', ${modelClass.lmsSession}::text, id, branch_id, fee, 'EGP', 1, ends_at, (select min(id) from accounts), ends_at, ends_at
      from lms_sessions where id % 2 = 0`,
    sql`insert into lms_student_payments (member_id, branch_id, customer_id, group_id, amount, currency, created_at)
      select ${owner.id}::int, (select min(id) from branches), customer_id, group_id, 3000, 'EGP', now() - id % 700 * interval '1 day'
      from lms_group_students`,
  )
  await figure('20 of 100,000 sessions', () => owner.get(`${staffPath}/sessions?per_page=20`), { atMost: 50 })
  await figure('A month of the calendar', () => owner.get(`${staffPath}/sessions-calendar`), { atMost: 50 })

  const reports = `${staffPath}/reports`
  // Who counts as a student in the baselines: anybody in a group, or with a stage other than
  // pending. A customer without a stage gives null in the second test and counts through a group
  // alone.
  const studying = sql`customers.id in (select customer_id from lms_group_students) or lms->>'stage' <> 'pending'`
  // The parts are summed per payment before the join, so a payment in three parts does not add its
  // amount three times.
  await figure('The dashboard of the education centre', () => owner.get(`${reports}/dashboard`), {
    baseline: [
      sql`select count(distinct lms_groups.id), count(distinct customer_id) from lms_groups
        left join lms_group_students on group_id = lms_groups.id where starts_at <= now() and ends_at >= now()`,
      sql`select type, sum(amount), sum(paid) from lms_student_payments left join (
        select payable_id, sum(amount) as paid from scheduled_payments where payable_type = ${modelClass.lmsStudentPayment} group by 1
      ) parts on payable_id = lms_student_payments.id group by 1`,
      sql`select lms->>'stage', count(*) from customers where ${studying} group by 1`,
    ],
    ...byReport,
  })
  // A list report has to find one page and the total, so its baseline is a page of 15 rows and a
  // count.
  await figure('Students with their groups', () => owner.get(`${reports}/students`), {
    baseline: [
      sql`select * from customers where ${studying} order by created_at limit 15`,
      sql`select count(*) from customers where ${studying}`,
    ],
    ...byReport,
  })
  await figure('Attendances', () => owner.get(`${reports}/students-attendance`), {
    baseline: [
      sql`select * from lms_attendances order by checkin_at desc limit 15`,
      sql`select count(*) from lms_attendances`,
    ],
    ...byReport,
  })
  // Grouped by session before it is joined. Otherwise a session paid in two steps would count its
  // hours and fee twice.
  const paid = sql`(select payable_id, sum(amount) as paid from payments where payable_type = ${modelClass.lmsSession} group by 1) out`
  // The first query gives the rows per lecturer and group, the second the totals over all of them.
  await figure('Lecturers with their hours', () => owner.get(`${reports}/lecturer-statistics`), {
    baseline: [
      sql`select lecturer_id, group_id, count(*), sum(ends_at - starts_at), sum(fee), sum(paid)
        from lms_sessions left join ${paid} on payable_id = lms_sessions.id where starts_at <= now() group by 1, 2`,
      sql`select count(*), sum(ends_at - starts_at), sum(fee), sum(paid)
        from lms_sessions left join ${paid} on payable_id = lms_sessions.id where starts_at <= now()`,
    ],
    ...byReport,
  })
  // The join leaves out payments whose session no longer exists, in the page and in the count
  // alike.
  await figure('What lecturers were paid', () => owner.get(`${reports}/lecturer-payments`), {
    baseline: [
      sql`select payments.* from payments join lms_sessions on lms_sessions.id = payable_id
        where payable_type = ${modelClass.lmsSession} order by payments.updated_at desc limit 15`,
      sql`select count(*) from payments join lms_sessions on lms_sessions.id = payable_id
        where payable_type = ${modelClass.lmsSession}`,
    ],
    ...byReport,
  })
})
