/*
 * Fills a database with made-up staff and half a million attendances, then measures a check-in,
 * four lists and six reports against it. The inserts build on one another, and the reports all use
 * the same previous month, held in `first` and `last`. Each report is paired with plain SQL
 * statements that fetch similar data, as a baseline for its time.
 */
import { dayBeside } from '@contract/attendance'
import { salaryAmountFields } from '@contract/salaries'
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'
import { today } from '../../testing/proof'

const at = 'modules/human-resources'

export default defineBench(async ({ owner, fill, figure }) => {
  // The day before the first of this month, so the period is the last complete month: if today is
  // 2024-05-17, `last` is 2024-04-30 and `first` is 2024-04-01.
  const last = dayBeside(`${today.slice(0, 7)}-01`, -1)
  const first = `${last.slice(0, 7)}-01`
  // The order matters, as later statements select from rows of earlier ones. 1,000 employees times
  // 500 days give 500,000 attendances. `chance` spreads them without randomness: id 13 with n = 0
  // gets 91, so 11 minutes late and a penalty; id 5 with n = 5 gets 0, so 60 minutes longer.
  // Values from 20 to 80 give neither. Salary months are dated on the 15th, so one row for each
  // employee falls between `first` and `last`.
  await fill(
    sql`insert into departments (name) select 'Department ' || n from generate_series(1, 20) n`,
    sql`
      insert into employees (name, department_id, job_title, basic_salary_amount)
      select 'Person ' || n, (select min(id) + n % 20 from departments), 'Job ' || n % 30, 5000 + n from generate_series(1, 1000) n`,
    sql`insert into attendance_shifts (name, starts, ends) values ('Day', 540, 1020)`,
    sql`insert into employee_shifts (employee_id, shift_id) select employees.id, attendance_shifts.id from employees, attendance_shifts`,
    sql`insert into delay_slices (name, minutes_from, minutes_to) values ('Short', 5, 15), ('Long', 16, 60)`,
    sql`insert into delay_slice_entries (slice_id, position, repeats, amount) select id, 0, 1, 0.25 from delay_slices`,
    sql`
      insert into attendances (employee_id, shift_id, day, shift_starts_at, shift_ends_at, checkin_at, checkout_at,
        checkin_delay_minutes, checkout_delay_minutes)
      select employees.id, (select min(id) from attendance_shifts), ${last}::date - n,
        ${last}::date - n + time '07:00', ${last}::date - n + time '15:00',
        ${last}::date - n + time '07:00' + make_interval(mins => late), ${last}::date - n + time '15:00' + make_interval(mins => longer),
        late, longer
      from employees, generate_series(0, 499) n,
        lateral (select (employees.id * 7 + n * 13) % 100 as chance) drawn,
        lateral (select greatest(0, chance - 80) as late, greatest(0, 20 - chance) * 3 as longer) minutes`,
    sql`
      insert into attendance_penalties (employee_id, attendance_id, slice_id, day, repeats, penalty_amount)
      select employee_id, id, (select min(id) from delay_slices), day, 1, 40 from attendances where checkin_delay_minutes > 4`,
    sql`
      insert into absences (employee_id, type, vacation_type, absent_starts_at, absent_ends_at, apply_status)
      select id, 'paid_vacation', 'ordinary', ${first}::date - n * 40, ${first}::date - n * 40 + 2, 'approved'
      from employees, generate_series(0, 9) n`,
    sql`
      insert into employee_salaries (employee_id, month, basic_salary_amount, final_salary)
      select id, (${first}::date + 14 - make_interval(months => n))::date, basic_salary_amount, basic_salary_amount
      from employees, generate_series(0, 15) n`,
  )
  const { data: people } = (await owner.get(`${at}/employees?per_page=500`)).body
  const [{ id: shift_id }] = (await owner.get(`${at}/attendance-shifts`)).body.data
  // Each run takes another employee. A second check-in for the same one would find the first still
  // running and return it, without the insert that is to be measured.
  await figure(
    'A check-in among 500,000 attendances',
    run => owner.post(`${at}/attendances/check-in`, { employee_id: people[run].id, shift_id }),
    { atMost: 50 },
  )

  const lists = {
    absences: 'absences',
    'attendances/penalties': 'penalties',
    holidays: 'holidays',
    'delay-slices': 'tiers',
  }
  for (const [path, name] of Object.entries(lists))
    await figure(`20 ${name}`, () => owner.get(`${at}/${path}?per_page=20`), { atMost: 50 })

  const range = `date_range[]=${first}&date_range[]=${last}`
  // Months count from zero in this parameter: a `first` of 2024-04-01 gives month 3 of 2024.
  const month = `month[month]=${Number(first.slice(5, 7)) - 1}&month[year]=${first.slice(0, 4)}`
  const inMonth = sql`day between ${first} and ${last}`
  const page = sql`(select id from employees order by name, id limit 15)`
  const salaries = sql`
    select employee_id, sum(final_salary), sum(penalty_total_amount) from employee_salaries
    where month between ${first} and ${last} group by 1`
  // Column names go in as quoted identifiers; as ordinary parameters they would be bound as
  // values, and the sums would not read the columns.
  const totals = sql.join(
    salaryAmountFields.map(name => sql`sum(${sql.identifier(name)})`),
    sql`, `,
  )
  // The key is the report's path with its query, the value the statements for its baseline.
  // `salaries` serves two reports.
  const reports = {
    [`attendance-penalties?${range}`]: [
      sql`select id, name, count(*) over () from employees order by name, id limit 15`,
      sql`select * from delay_slices`,
      sql`select employee_id, slice_id from attendance_penalties where ${inMonth} and employee_id in ${page}`,
    ],
    [`employee-attendances?${month}`]: [
      sql`select * from employees where id in ${page}`,
      sql`select * from attendances where ${inMonth} and employee_id in ${page} order by checkin_at, id`,
      sql`select * from absences where absent_starts_at <= ${last} and absent_ends_at >= ${first} and employee_id in ${page}`,
      sql`select * from holidays`,
    ],
    [`employee-overtime?${month}`]: [
      sql`
        select *, (select count(*) from attendances where ${inMonth} and checkout_delay_minutes > 0) from attendances
        where ${inMonth} and checkout_delay_minutes > 0 order by day desc, id limit 15`,
      sql`select * from employees where id in ${page}`,
      sql`select * from attendance_shifts`,
    ],
    [`employees-performance?${range}`]: [
      sql`select id, name from employees order by name, id`,
      sql`select employees.id, weekend_days from employees join departments on departments.id = department_id`,
      salaries,
      sql`select employee_id, sum(checkin_delay_minutes) from attendances where ${inMonth} group by 1`,
      sql`select * from holidays`,
      sql`select * from absences where absent_starts_at <= ${last} and absent_ends_at >= ${first}`,
    ],
    [`overview?${range}`]: [sql`select ${totals} from employee_salaries where month between ${first} and ${last}`],
    [`salary-monthly-stats?${range}`]: [salaries],
  }
  // The name is cut at the question mark, so figures keep their names when the month changes.
  for (const [path, baseline] of Object.entries(reports))
    await figure(`Report ${path.split('?')[0]}`, () => owner.get(`${at}/reports/${path}`), {
      baseline,
      atMostTimes: 1.5,
      atMost: 1000,
    })
})
