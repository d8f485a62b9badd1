/*
 * Serves loan requests together with their installments. The rules shared by all orders come from
 * `orderKind`; this code adds what concerns the installments, which lie in a table of their own.
 * `complete` rounds amounts and puts back what the caller may not decide, `check` refuses changes
 * that contradict repayments or a plan that does not add up, and `saved` passes the order on to
 * its approvers.
 */
import { modelClass } from '@contract/models'
import { loanCollection } from '@contract/salaries'
import { roundMoney, sumMoney } from '@contract/money'
import { eq } from 'drizzle-orm'
import { isDeepStrictEqual } from 'node:util'
import type { Context } from '../../core/context'
import { linesOf } from '../../core/lines'
import { record, type RecordFrom } from '../../core/record'
import { Refusal } from '../../core/refusal'
import { during, equals, resource } from '../../core/resource'
import { filled } from '../../core/texts'
import { baseCurrency } from '../common/exchange-rates'
import { executesFor, orderKind } from './orders'
import { hrPath } from './organization'
import { loanInstallments, loanOrders, type LoanRow } from './tables'
import { texts } from './texts'

const path = `${hrPath}/loan-orders`

/**
 * To be called once, on loading: it also enters loans among the kinds whose approvers are renamed
 * when the HR structure changes. The terms cover only columns of the loan itself, so changes to
 * installments must be passed to `beginAnew` and `check` as a flag.
 */
const orders = orderKind<LoanRow>(loanOrders, {
  model: modelClass.hrLoanOrder,
  forAll: 'hr_create_loan_orders_all',
  terms: ['loan_amount', 'starts_at', 'ends_at', 'notes'],
  name: ['Loan request', 'طلب السلفة'],
  notice: 'HrLoanOrderNotification',
})

const installments = linesOf(loanInstallments, 'loan_id', {
  fields: ['amount', 'discount', 'pay_at', 'status', 'notes'],
  required: true,
  // Installments are rounded in the same currency as the loan, because `check` compares their sum
  // with the loan amount exactly.
  async complete(context, line) {
    line.amount = roundMoney(line.amount, await baseCurrency(context))
  },
  check: (_context, { amount }) => (amount > 0 ? undefined : { amount: 'above_zero' }),
})

const loanRecord = record(loanOrders, {
  ...orders.fields,
  scheduled_payments: installments.field(),
  collection: (_context, _rows, records) => records.map(({ scheduled_payments }) => loanCollection(scheduled_payments)),
  // Changes with the installments. They may be paid back while a form is open, and saving the form must not undo that.
  version: installments.version(),
})

export type HrLoanOrder = RecordFrom<typeof loanRecord>

type Installment = Awaited<ReturnType<typeof installments.stored>>[number]

type Payments = Pick<Installment, 'amount' | 'pay_at'>[]

/**
 * Two plans are equal if the same amounts are due on the same days, in whatever order. Status,
 * discount and notes do not count, so recording a repayment does not withdraw the approval. Moving
 * 500 from 2026-03-01 to 2026-04-01 does.
 */
const plan = (payments: Payments) => payments.map(({ amount, pay_at }) => `${pay_at} ${amount}`).sort()
const isOtherPlan = (one: Payments, other: Payments) => !isDeepStrictEqual(plan(one), plan(other))

/**
 * A single completed installment is enough; the loan need not be paid back in full.
 */
const isPaidBack = async (context: Context, id: number) =>
  (await installments.stored(context, id)).some(({ status }) => status === 'completed')

const right = 'hr_view_loan_orders'

const loanOrderResource = resource(path, loanRecord, {
  fields: ['loan_amount', 'starts_at', 'ends_at', 'notes', 'apply_status', 'apply_notes'],
  lines: { scheduled_payments: installments },
  filters: ['employee_id'],
  where: {
    order_id: id => equals(loanOrders.id, id),
    date_range: (range, context) => during(loanOrders.starts_at, range, context),
  },
  scope: orders.scope,
  // Somebody who has to approve an order can read it, even without the right to the page.
  rights: { create: right, update: right, delete: 'hr_delete_loan_orders' },
  async complete(context, values, before, lines) {
    // Has to come first: for a new loan it sets the `employee_id` that `executesFor` needs below,
    // so `before!` is reached only in updates.
    const maySetTerms = await orders.complete(context, values, before)
    if (values.loan_amount !== undefined)
      values.loan_amount = roundMoney(values.loan_amount, await baseCurrency(context))

    const stored = before ? await installments.stored(context, before.id) : []
    const sent = new Map(lines.scheduled_payments.map(line => [line.id, line]))
    // Without the right to the terms, the stored installments replace those sent, and only the
    // status is taken over. Added lines vanish, removed ones return, and the plan counts as
    // unchanged.
    if (!maySetTerms)
      lines.scheduled_payments = stored.map(line => ({ ...line, status: sent.get(line.id)?.status ?? line.status }))
    // Only HR can enter repayments. Repayments that were taken from a salary cannot be changed.
    const maySettle = await executesFor(context, values.employee_id ?? before!.employee_id)
    // A status that may not be set falls back to the stored one, and a new line starts as pending.
    for (const line of lines.scheduled_payments) {
      const known = stored.find(({ id }) => id === line.id)
      if (!maySettle || known?.salary_id) line.status = known?.status ?? 'pending'
    }
    // Compares the installments as they will be saved, so it must follow the replacement above.
    // For a new loan the flag has no effect, as there is no `before`.
    orders.beginAnew(values, before, isOtherPlan(stored, lines.scheduled_payments))
  },
  async check(context, values, before, lines) {
    // An amount that was not sent counts as 1 here, so that updates without it pass.
    if ((values.loan_amount ?? 1) <= 0) return { loan_amount: 'above_zero' }
    const stored = before ? await installments.stored(context, before.id) : []
    const isTakenBack = before?.apply_status === 'approved' && (values.apply_status ?? 'approved') !== 'approved'
    // Also true for a new loan, but that has no stored installments and so is not refused.
    const isOfAnother = (values.employee_id ?? before?.employee_id) !== before?.employee_id
    if ((isTakenBack || isOfAnother) && stored.some(({ status }) => status === 'completed'))
      throw new Refusal(409, texts.is_paid_back)
    const payments = lines.scheduled_payments
    // Installments are matched by id: a completed one cannot be replaced by a new one with the
    // same day and amount.
    const isGone = ({ id }: Installment) => !payments.some(payment => payment.id === id)
    if (stored.some(payment => payment.status === 'completed' && isGone(payment)))
      throw new Refusal(409, texts.is_paid_back)
    const isOther = isOtherPlan(stored, payments)
    const refusal = orders.check(values, before, isOther)
    const amount = values.loan_amount ?? before?.loan_amount ?? 0
    // A loan whose installments do not add up can still be approved and paid back, as long as they and its amount stay
    // unchanged.
    if (refusal || !(isOther || amount !== before?.loan_amount)) return refusal
    // Installments of 300, 300 and 300 for a loan of 1000 give 900 and are refused; with a last
    // one of 400 they pass.
    const total = sumMoney(
      payments.map(payment => payment.amount),
      await baseCurrency(context),
    )
    if (total !== amount) return { scheduled_payments: filled(texts.plan_differs, { total, amount }) }
  },
  saved: (context, loan, _body, before) => orders.saved(context, loan, before),
  async remove(context, loan) {
    if (await isPaidBack(context, loan.id)) throw new Refusal(409, texts.is_paid_back)
    await context.db.delete(loanOrders).where(eq(loanOrders.id, loan.id))
  },
})

/**
 * The decision route reads the order through this resource and answers with `loanRecord`,
 * installments included.
 */
export default [...loanOrderResource, orders.decision(path, loanOrderResource, loanRecord)]
