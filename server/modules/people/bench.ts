/*
 * Measures three requests of the personnel pages against a large set of data. It first adds 20
 * departments, 1,000 employees with 50 salaries each, and a loan with ten instalments for
 * everyone, then asks as the owner.
 */
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'

const at = 'modules/human-resources'

export default defineBench(async ({ owner, fill, figure }) => {
  // The order of the inserts counts, since the later ones select from the rows of earlier ones.
  // The salaries run from January 2020 to February 2024.
  await fill(
    sql`insert into departments (name) select 'Department ' || n from generate_series(1, 20) n`,
    sql`
      insert into employees (name, department_id, job_title, basic_salary_amount)
      select 'Person ' || n, (select min(id) + n % 20 from departments), 'Job ' || n % 30, 5000 + n from generate_series(1, 1000) n`,
    sql`
      insert into employee_salaries (employee_id, month, basic_salary_amount, final_salary)
      select id, ('2020-01-15'::date + make_interval(months => n))::date, basic_salary_amount, basic_salary_amount
      from employees, generate_series(0, 49) n`,
    sql`
      insert into loan_orders (employee_id, loan_amount, starts_at, ends_at, apply_status)
      select id, 1000, '2024-01-01', '2024-12-01', 'approved' from employees`,
    sql`
      insert into loan_installments (loan_id, position, amount, pay_at)
      select id, n, 100, ('2024-01-20'::date + make_interval(months => n))::date from loan_orders, generate_series(0, 9) n`,
  )
  const [{ id }] = (await owner.get(`${at}/employees`)).body.data
  const salaries = `${at}/employee-salaries?per_page=20`
  const baseline = sql`select * from employee_salaries order by month desc, id desc limit 20`
  await figure('20 of 50,000 salaries', () => owner.get(salaries), { baseline, atMost: 50 })
  // If the ids start at 1, this department has the 50 people whose number divides by 20, so 2,500
  // salaries.
  await figure('20 salaries of a department', () => owner.get(`${salaries}&department_ids[]=1`), { atMost: 50 })
  // March 2024 has no salary yet but an instalment on the 20th, so there is something to propose.
  await figure(
    'An employee with what a month holds',
    () => owner.get(`${at}/employees/${id}/settings?month_date=2024-03-15`),
    {
      atMost: 50,
    },
  )
})
