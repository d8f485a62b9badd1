/*
 * Defines what must hold for salaries, loans and penalties after any mix of requests, and supplies
 * the requests. The invariants are queries that select the rows breaking a rule, so an empty
 * result means that it holds. trade first creates the employees and a penalty type, and then
 * returns actions with random values that create, change and delete records.
 */
import { sql } from 'drizzle-orm'
import { defineProof, none } from '../../testing/proof'
import { hrPath } from './organization'

export default defineProof<'salaries' | 'loans' | 'penalties'>({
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
  paths: {
    salaries: `${hrPath}/employee-salaries`,
    loans: `${hrPath}/loan-orders`,
    penalties: `${hrPath}/employee-penalties`,
  },
  async trade({ owner, pick, chance, figure, date, send, on }) {
    const employees: number[] = []
    // 3333.33 doesn't divide evenly by 30, so amounts for single days need rounding.
    for (const [name, basic_salary_amount] of Object.entries({ Karim: 9000, Nadia: 3333.33 }))
      employees.push((await owner.create(`${hrPath}/employees/settings`, { name, basic_salary_amount })).id)
    const { id: penalty_type_id } = await owner.create(`${hrPath}/penalty-types`, { name: 'Late' })
    const penalty = () => ({ penalty_type_id, employee_id: pick(employees), amount: figure(90), date: date() })
    /** What the form proposes, sometimes with another repayment of the loan. */
    const salary = async () => {
      const [employee_id, month] = [pick(employees), date().toISOString()]
      const { body } = await owner.get(`${hrPath}/employees/${employee_id}/settings?month_date=${month}`)
      // The month and employee are set after the proposal is spread, so they win over fields of
      // the same name. When chance gives false, the last spread adds nothing and the proposed
      // repayment stays.
      return { ...body.data, employee_id, month, ...(chance(0.3) && { loan_amount: figure(200) }) }
    }
    return [
      async () => send('post', 'salaries', [], await salary()),
      on('salaries', ({ id }) =>
        send('put', 'salaries', [id], pick([{ loan_amount: figure(200) }, { bonus_amount: 50 }])),
      ),
      on('salaries', ({ id }) => send('delete', 'salaries', [id])),
      () => {
        // 100 + 33.33 + 66.67 = 200, which must match the loan_amount below.
        const parts = [100, 33.33, 66.67].map(amount => ({ amount, pay_at: date() }))
        const given = { employee_id: pick(employees), starts_at: date(), ends_at: new Date() }
        return send('post', 'loans', [], { ...given, loan_amount: 200, scheduled_payments: parts })
      },
      on('loans', ({ id }) => send('put', 'loans', [id], { apply_status: pick(['approved', 'approved', 'declined']) })),
      () => send('post', 'penalties', [], penalty()),
      on('penalties', ({ id }) => send('put', 'penalties', [id], penalty())),
      on('penalties', ({ id }) => send('delete', 'penalties', [id])),
    ]
  },
})
