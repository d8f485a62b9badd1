/*
 * Describes to the proof harness how to trade at random with study sessions and student payments,
 * and what must hold afterwards. `trade` sets up groups and lecturers through the API and returns
 * the steps to draw from. `sold` reads the payments back through the API and adds them up, while
 * the invariants and `owed` look at the database directly.
 */
import { modelClass } from '@contract/models'
import { exactSum, sumOf } from '@contract/values'
import { sql } from 'drizzle-orm'
import { defineProof, none, repostsAlike } from '../../testing/proof'
import { paidOutOn } from '../payments'
import { paidByStudent, postStudentPayment, type StudentPayment } from './student-payments'
import { studentPayments } from './tables'

const partsOf = ({ scheduled_payments }: StudentPayment, status: string) =>
  scheduled_payments.filter(part => part.status === status)

/**
 * The SQL invariants select the offending rows. In the first, `coalesce` makes missing journal
 * lines count as 0, so a payment of 50 that was never booked is found; compared with null, it
 * would slip through.
 */
export default defineProof<'studentPayments' | 'studySessions'>({
  invariants: {
    'what a student payment has booked is its amount': none(sql`
      select id from lms_student_payments where amount <> (
        select coalesce(sum(currency_credit), 0) from journal_lines join journals on journals.id = journal_id
        where source_type = ${modelClass.lmsStudentPayment} and source_id = lms_student_payments.id
          and kind = 'lms_student_payment')`),
    'no session is paid more than its fee': none(sql`
      select id from lms_sessions where ${paidOutOn(modelClass.lmsSession, sql`lms_sessions.id`)} > fee`),
    'posting all student payments again changes nothing': repostsAlike(async context => {
      for (const payment of await context.db.select().from(studentPayments)) await postStudentPayment(context, payment)
    }),
  },
  owed: sql`select customer_id, currency, amount - ${paidByStudent} as amount from lms_student_payments`,

  paths: {
    studentPayments: 'modules/lms/members/student-payments',
    studySessions: 'modules/lms/members/sessions',
  },
  // Groups come first, each with all customers as students, because the later steps pick from the
  // ids collected here.
  async trade({ owner, customers, items, pick, chance, some, figure, date, method, send, on }) {
    const groups: number[] = []
    for (const name of ['Morning', 'Evening', 'Weekend']) {
      const { body } = await owner.post('modules/lms/members/groups', {
        name,
        course_item_id: pick(items).id,
        starts_at: date(),
        ends_at: date(),
      })
      groups.push(body.data.id)
      await owner.post(`modules/lms/members/groups/${body.data.id}/students`, {
        customer_id: customers.map(({ id }) => id),
      })
    }
    /** Sometimes the installments deliberately do not add up to what is owed. */
    const terms = () => {
      const scheduled_payments = some(() => ({
        ...method(),
        amount: figure(300),
        pay_at: date(),
        status: pick(['pending', 'completed']),
      }))
      // Usually the amount is the sum of the installments, so 100 and 200 give 300. Otherwise an
      // unrelated figure is drawn, which covers payments whose parts do not match.
      const amount = chance(0.1) ? figure(900, 3) : sumOf(scheduled_payments, 'amount')
      return {
        type: pick(['cash', 'installment']),
        amount,
        status: pick(['pending', 'completed']),
        scheduled_payments,
      }
    }
    const lecturers: number[] = []
    // One lecturer for each way of charging, both with the same cost amount, so sessions of either
    // kind occur.
    for (const cost_type of ['hours', 'sessions']) {
      const { body } = await owner.post('modules/lms/members/lecturers', {
        name: cost_type,
        cost_type,
        cost_amount: 70,
      })
      lecturers.push(body.data.id)
    }
    const session = () => {
      const hour = pick([8, 10, 13])
      // Minutes beyond 59 roll over into the next hour: a session at 8 with 95 minutes ends at
      // 9:35. The actual day is sent separately as `date`.
      const at = (minutes: number) => new Date(Date.UTC(2026, 0, 1, hour, minutes))
      const times = { starts_time_at: at(0), ends_time_at: at(pick([50, 95])) }
      // 864e5 milliseconds are one day, so the second choice lies nine days ahead and yields
      // sessions that have not begun. A null lecturer covers sessions without one.
      return {
        date: pick([date(), new Date(Date.now() + 9 * 864e5)]),
        ...times,
        lecturer_id: pick([...lecturers, null]),
      }
    }
    // Payments of 30 and 70 may hit the same session and add up to 100, which puts the invariant
    // about the fee to the test. When a student payment is updated, its known installments are
    // sent back, and new terms replace them if drawn; spreading `false` adds nothing.
    return [
      () => send('post', 'studySessions', [], { name: 'Class', group_id: pick(groups), ...session() }),
      on('studySessions', ({ id }) => send('put', 'studySessions', [id], pick<object>([session(), { name: 'Again' }]))),
      on('studySessions', ({ id }) =>
        send('post', 'payments', [], { type: 'lms_sessions', payable_id: id, amount: pick([30, 70]), paid_at: date() }),
      ),
      on('studySessions', ({ id }) => send('delete', 'studySessions', [id])),
      () =>
        send('post', 'studentPayments', [], {
          ...terms(),
          customer_id: pick(customers).id,
          group_id: pick(groups),
        }),
      on('studentPayments', ({ id, scheduled_payments }) =>
        send('put', 'studentPayments', [id], { scheduled_payments, ...(chance(0.5) && terms()) }),
      ),
      on(
        'studentPayments',
        ({ id }) => send('delete', 'studentPayments', [id]),
        () => chance(0.3),
      ),
    ]
  },
  async sold(owner) {
    const payments: StudentPayment[] = []
    // `last` starts at 1 so that the first page is read in any case; each answer then sets the
    // real end. With 1200 payments, three pages of 500 are fetched.
    for (let page = 1, last = 1; page <= last; page++) {
      const { body } = await owner.get(`modules/lms/members/student-payments?per_page=500&page=${page}`)
      payments.push(...body.data)
      last = body.last_page
    }
    const sales = sumOf(payments, 'amount')
    // Only completed installments count as paid, whatever the status of the payment itself. With
    // 100 completed and 200 pending, 100 is added here, while `sales` takes the payment's full
    // amount.
    const paid = exactSum(payments.map(payment => sumOf(partsOf(payment, 'completed'), 'amount')))
    return { sales, paid, subtotals: sales, net: sales }
  },
})
