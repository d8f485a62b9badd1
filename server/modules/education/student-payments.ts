/*
 * Keeps what a student owes for a group as a sale with installments. Saving holds the books,
 * checks the version and the plan, posts the journal and then follows one of two paths: cash,
 * where the sent status collects or takes back money, or a plan, where the sent list replaces the
 * stored installments. Whether a payment counts as completed is not stored but derived from its
 * amount and its completed installments. The installments and the journal are found by a reference
 * of type and id, which therefore has to be the same throughout.
 */
import { modelClass } from '@contract/models'
import { roundMoney, sumMoney } from '@contract/money'
import { numberOrZero } from '@contract/values'
import { and, asc, count, eq, max, ne, sql } from 'drizzle-orm'
import { workingBranch } from '../../core/branch-numbers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { asList, asObject } from '../../core/query'
import { idsOf, many, one, record, type RecordFrom } from '../../core/record'
import { invalid, Refusal } from '../../core/refusal'
import { during, refuseStale, resource } from '../../core/resource'
import { filled } from '../../core/texts'
import { defineTaxedLines, defineTradeFigures, type Taxed } from '../accounting'
import { credit, debit, holdBooks, postJournal, unpostJournal } from '../books'
import { baseCurrency } from '../common/exchange-rates'
import { faultOfCustomer } from '../customers'
import { customers } from '../customers/tables'
import {
  cancelInstallment,
  collectInCash,
  definePayable,
  installmentRecord,
  installmentsOf,
  keepAsPaid,
  paidOn,
  salesAndPayments,
  syncPayable,
} from '../payments'
import { scheduledPayments } from '../payments/tables'
import { enterInstallment, longestPlan, withdrawInstallment } from '../sales'
import { shortMember } from '../team/members'
import { isStudentOf, staffPath } from './access'
import { shortGroup, shortStudent } from './record'
import { studentPayments, type StudentPaymentRow } from './tables'
import { texts } from './texts'

const type = modelClass.lmsStudentPayment
/**
 * The id alone is not enough, since other kinds of documents have installments in the same table.
 */
const reference = (id: number) => ({ type, id })

// What a student owes for a group is a sale. It is booked on his account on the day on which it was entered.

definePayable(type, async ({ db }, id) => {
  const [payment] = await db.select().from(studentPayments).where(eq(studentPayments.id, id))
  if (!payment) return
  const { customer_id, amount: total, currency, branch_id, created_at: date } = payment
  const [{ name }] = await db
    .select({ name: customers.company_name })
    .from(customers)
    .where(eq(customers.id, customer_id))
  const account = { type: modelClass.customer, id: customer_id }
  return { state: 'open', total, currency, rate: 1, account, branch_id, date, name }
})

/**
 * Debits the customer and credits sales with the same amount, so the entry balances. It is dated
 * by `created_at`, so a later change of the amount stays on the day of the sale.
 */
export const postStudentPayment = (context: Context, payment: StudentPaymentRow) => {
  const { id, customer_id, amount, currency, branch_id, created_at: date } = payment
  const lines = [debit({ type: modelClass.customer, id: customer_id }, amount), credit('sales', amount)]
  return postJournal(context, reference(id), 'lms_student_payment', { date, branch_id, currency, rate: 1, lines })
}

const installments = many(
  () => installmentRecord,
  'payable_id',
  ({ pay_at, id }) => [asc(pay_at), asc(id)],
  eq(scheduledPayments.payable_type, type),
)

/**
 * When a payment and its installments were last changed, and how many installments there are, because one may have been
 * deleted.
 */
const versions = async ({ db }: Context, rows: StudentPaymentRow[]) => {
  const found = await db
    .select({ id: scheduledPayments.payable_id, latest: max(scheduledPayments.updated_at), parts: count() })
    .from(scheduledPayments)
    .where(and(eq(scheduledPayments.payable_type, type), among(scheduledPayments.payable_id, idsOf(rows))))
    .groupBy(scheduledPayments.payable_id)
  const byId = new Map(found.map(part => [part.id, part]))
  return rows.map(({ id, updated_at }) => {
    const { latest, parts = 0 } = byId.get(id) ?? {}
    return `${(latest && latest > updated_at ? latest : updated_at).toISOString()} ${parts}`
  })
}

type Planned = Pick<StudentPaymentRow, 'amount' | 'currency'> & {
  scheduled_payments: { status: string; amount: number }[]
}

/**
 * With 2600 owed and two completed installments of 650, 1300 is due. Pending installments do not
 * count, and the result is below zero if too much was paid.
 */
const dueOf = ({ amount, currency, scheduled_payments }: Planned) =>
  sumMoney([amount, ...scheduled_payments.map(part => (part.status === 'completed' ? -part.amount : 0))], currency)

const studentPaymentRecord = record(studentPayments, {
  member: one('member_id', () => shortMember),
  customer: one('customer_id', () => shortStudent),
  group: one('group_id', () => shortGroup),
  scheduled_payments: installments,
  // Derived on each read. An amount of 0 is completed without any installment. The status in a
  // request is not stored but tells `followCash` what to do.
  status: (_context, _rows, records: Planned[]) =>
    records.map((payment): 'completed' | 'pending' => (dueOf(payment) <= 0 ? 'completed' : 'pending')),
  version: versions,
})

export type StudentPayment = RecordFrom<typeof studentPaymentRecord>

/** If a cash payment is set back to pending, it is canceled. Paid installments stay paid. */
const takeBack = async (context: Context, payment: StudentPaymentRow) => {
  const parts = await installmentsOf(context, reference(payment.id))
  if (dueOf({ ...payment, scheduled_payments: parts }) > 0) return
  const inCash = parts.filter(part => part.is_automatic)
  const taken = inCash.length ? inCash : parts
  if (taken.some(part => part.confirmed_at)) throw new Refusal(409, texts.payment_confirmed)
  for (const part of taken.toReversed())
    if (part.is_automatic) await cancelInstallment(context, part.id)
    else await withdrawInstallment(context, reference(payment.id), part)
}

/**
 * Open installments are dropped first, because a cash payment has no plan; this also happens when
 * a plan is turned into cash. Without a status the money already paid stays as it is. The sync
 * comes before collecting, so that the payable knows a changed amount by then.
 */
const followCash = async (context: Context, payment: StudentPaymentRow, status: unknown) => {
  const document = reference(payment.id)
  for (const part of await installmentsOf(context, document))
    if (part.status !== 'completed') await cancelInstallment(context, part.id)
  if (status === 'pending') await takeBack(context, payment)
  await syncPayable(context, document)
  if (status === 'completed')
    await collectInCash(context, document, { pay_at: now(context), completed_at: now(context) })
}

/** Adds to a refusal the row of the schedule to which it belongs. */
const inRow = async (index: number, work: () => Promise<unknown>) => {
  try {
    await work()
  } catch (error) {
    if (!(error instanceof Refusal && error.errors)) throw error
    const errors = Object.entries(error.errors).map(([field, text]) => [`scheduled_payments.${index}.${field}`, text])
    throw invalid(Object.fromEntries(errors), error.text)
  }
}

/**
 * Writes the former `updated_at` back, so these steps inside a save do not count as changes of
 * their own in the version.
 */
const owe = ({ db }: Context, { id, updated_at }: StudentPaymentRow, amount: number) =>
  db.update(studentPayments).set({ amount, updated_at }).where(eq(studentPayments.id, id))

/**
 * Cancels rows that the schedule no longer has. A student who leaves early has paid more than he then owes. So he first gets
 * money back, while he still owes the former amount.
 */
const followPlan = async (
  context: Context,
  payment: StudentPaymentRow,
  sent: unknown,
  former_amount = payment.amount,
) => {
  const document = reference(payment.id)
  await keepAsPaid(context, document)
  if (sent === undefined) return syncPayable(context, document)
  // Remembers the position of each row as it was sent. The rows are entered in another order
  // below, and faults still have to name the right one.
  const plan = asList(sent).map((entry, index) => ({ entry: asObject(entry), index }))
  if (plan.length > longestPlan) throw invalid({ scheduled_payments: 'too_many_entries' })

  // If 2200 was owed and paid and only 1100 is owed now, the debt stays 2200 until 1100 has been
  // given back. When the amount rises, the new one applies at once.
  await owe(context, payment, Math.max(former_amount, payment.amount))
  // Keyed by text, because the id of a sent row may be a number or a string. A new row has no id
  // and finds no former part.
  const former = new Map((await installmentsOf(context, document)).map(part => [String(part.id), part]))
  const kept = new Set(plan.map(({ entry }) => String(entry.id)))
  // What is paid can be withdrawn only from the end.
  for (const [id, part] of [...former].toReversed())
    if (!kept.has(id)) await withdrawInstallment(context, document, part)
  type Part = (typeof plan)[number]
  const isPaid = ({ entry }: Part) => entry.status === 'completed'
  // True for a completed installment that is set back to pending or gets smaller. A missing amount
  // counts as 0 and so gives back too.
  const givesBack = ({ entry }: Part) => {
    const before = former.get(String(entry.id))
    return before?.status === 'completed' && (entry.status === 'pending' || numberOrZero(entry.amount) < before.amount)
  }
  const enter = async (parts: Part[]) => {
    for (const { entry, index } of parts)
      await inRow(index, () => enterInstallment(context, document, entry, former.get(String(entry.id))))
  }
  await enter(plan.filter(givesBack))
  await owe(context, payment, payment.amount)
  await syncPayable(context, document)
  // Rows that gave money back have been entered already and must not be entered twice. Of the
  // others, the unpaid go before the paid.
  const others = plan.filter(part => !givesBack(part))
  await enter([...others.filter(part => !isPaid(part)), ...others.filter(isPaid)])
}

/** The installments of a plan must add up to what the student owes. */
const faultOfPlan = async (context: Context, values: Partial<StudentPaymentRow>, before?: StudentPaymentRow) => {
  const { type, amount = 0, currency } = { ...before, ...values }
  const sent = context.body.scheduled_payments
  const isSame = sent === undefined && before?.type === type && before?.amount === amount
  if (type !== 'installment' || isSame) return
  const plan = sent === undefined && before ? await installmentsOf(context, reference(before.id)) : asList(sent)
  const total = sumMoney(
    plan.map(part => numberOrZero(asObject(part).amount)),
    currency,
  )
  if (total !== amount) return { scheduled_payments: filled(texts.plan_differs, { total, amount }) }
}

/**
 * Changing and deleting get the pair, which tells own payments from those of others. Creating gets
 * a plain list of both keys.
 */
const changing = { own: 'lms_modify_student_payments', all: 'lms_modify_student_payments_all' } as const

const studentPaymentResource = resource(`${staffPath}/student-payments`, studentPaymentRecord, {
  fields: ['customer_id', 'group_id', 'type', 'amount'],
  everyBranch: true,
  rights: {
    view: 'lms_view_student_payments',
    create: Object.values(changing),
    update: changing,
    delete: changing,
  },
  where: { date_range: (range, context) => during(studentPayments.created_at, range, context) },
  async complete(context, values, before) {
    // Comes before the version is read, so that no payment can slip in between the comparison and
    // the save.
    await holdBooks(context)
    // A payment may have arrived while this request waited.
    if (before) refuseStale(context.body.version, (await versions(context, [before]))[0])
    else
      Object.assign(values, {
        member_id: context.member!.id,
        branch_id: await workingBranch(context),
        currency: await baseCurrency(context),
      })
    const { currency } = { ...before, ...values }
    if (values.amount) values.amount = roundMoney(values.amount, currency)
  },
  async check(context, values, before) {
    // The id 0 stands for a new payment, so the search for others below excludes no row.
    const { id = 0, customer_id, group_id, amount } = { ...before, ...values }
    const faults = await faultOfCustomer(context, values, before)
    if (amount! < 0) faults.amount = 'not_negative'
    Object.assign(faults, await faultOfPlan(context, values, before))
    // The status is not among the fields of the resource, so nothing else here checks it before
    // `saved` uses it.
    if (![undefined, 'pending', 'completed'].includes(context.body.status)) faults.status = 'wrong'
    // While customer and group stay the same, the tests below are skipped. A student who has left
    // the group can still pay or get money back.
    if (faults.customer_id || (customer_id === before?.customer_id && group_id === before?.group_id)) return faults
    const others = and(
      eq(studentPayments.customer_id, customer_id!),
      eq(studentPayments.group_id, group_id!),
      ne(studentPayments.id, id),
    )
    // A student has one payment for a group, so a second one is refused even if the first is
    // completed.
    if (!(await isStudentOf(context, customer_id!, group_id!))) faults.group_id = texts.not_in_group
    else if (await context.db.$count(studentPayments, others)) faults.group_id = texts.owes_already
    return faults
  },
  // Posts the sale before any money moves. The former amount goes along because `followPlan` needs
  // it while it gives money back.
  async saved(context, payment, { status, scheduled_payments }, before) {
    await postStudentPayment(context, payment)
    if (payment.type === 'cash') await followCash(context, payment, status)
    else await followPlan(context, payment, scheduled_payments, before?.amount)
  },
  // The sync comes last: it then finds no payment under the reference, so nothing is owed any
  // more.
  async remove(context, { id }) {
    await unpostJournal(context, reference(id))
    await context.db.delete(studentPayments).where(eq(studentPayments.id, id))
    await syncPayable(context, reference(id))
  },
})

export default studentPaymentResource

// What the accountants see.

export const paidByStudent = paidOn(type, sql`lms_student_payments.id`)

// These sales carry no tax, so both tax columns are 0 and the whole amount is the price. They are
// counted by `created_at`, the same date as in the journal.
defineTaxedLines(
  'sales',
  scope => sql<Taxed>`
    select 0 as tax_value, amount as total_price, 0 as total_tax from ${studentPayments}
    where ${scope.branch(studentPayments.branch_id)} and ${scope.during(studentPayments.created_at)}`,
)

defineTradeFigures(scope => salesAndPayments(scope, studentPayments, studentPayments.amount))
