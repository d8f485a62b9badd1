import { sql } from 'drizzle-orm'
import { defineProof, none } from '../../testing/proof'

export default defineProof({
  invariants: {
    'a salary is what was earned less what was taken off': none(sql`
      select id from employee_salaries where abs(final_salary - (
        basic_salary_amount + commission_amount + transportation_allowance_amount + call_allowance_amount + bonus_amount
        + reward_amount + incentives_amount + work_nature_allowance_amount + travel_allowance_amount + overtime_amount
        - tax_amount - social_insurance_amount - penalty_total_amount - loan_amount - delay_penalty_amount - hire_month_sub
      )) > 0.01`),
    'a salary collects no more of loans than was taken off for them, and only what is marked as paid': none(sql`
      select salary.id from employee_salaries salary join loan_installments on salary_id = salary.id
      group by salary.id, salary.loan_amount
      having sum(amount) > salary.loan_amount or bool_or(status <> 'completed')`),
    'the installments of a loan come to the loan, whatever salaries have taken of them': none(sql`
      select loan_id from loan_installments join loan_orders on loan_orders.id = loan_id
      group by loan_id, loan_amount having sum(amount) <> loan_amount`),
  },
})
