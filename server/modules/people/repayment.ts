import { groupsOf } from '@contract/groups'
import { modelClass } from '@contract/models'
import { roundMoney, sumMoney } from '@contract/money'
import { numberOrZero } from '@contract/values'
import { and, asc, eq, exists, inArray, lte, or, type SQL } from 'drizzle-orm'
import { isDeepStrictEqual } from 'node:util'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import type { Changes } from '../../core/events'
import { idsOf } from '../../core/record'
import { filled } from '../../core/texts'
import { approvedRecords } from '../approvals/record'
import { baseCurrency } from '../common/exchange-rates'
import { employees, loanInstallments as installments, loanOrders, type SalaryRow } from './tables'
import { texts } from './texts'

// How salaries pay back loans: the deducted amount pays the oldest installments. If an installment is paid only partly,
// the rest stays due.

const ofLoans = ({ db }: Context, employee_id: number, which: SQL) =>
  exists(
    db
      .select()
      .from(loanOrders)
      .where(and(eq(loanOrders.id, installments.loan_id), eq(loanOrders.employee_id, employee_id), which)),
  )

const ofExecutedLoans = (context: Context, employee_id: number) =>
  ofLoans(context, employee_id, eq(loanOrders.apply_status, 'approved'))

/** What would be due by a day for approved loans if HR had recorded that they were carried out. */
export const waitingForExecution = async (context: Context, employee_id: number, last: string) => {
  const approved = inArray(loanOrders.id, approvedRecords(context, modelClass.hrLoanOrder))
  const waiting = ofLoans(context, employee_id, and(eq(loanOrders.apply_status, 'pending'), approved)!)
  const due = and(waiting, eq(installments.status, 'pending'), lte(installments.pay_at, last))
  return totalOf(await context.db.select().from(installments).where(due), await baseCurrency(context))
}

/**
 * The installments that a salary can pay, the oldest first: those that are open, and those that this salary has already
 * paid.
 */
export const openInstallments = (context: Context, employee_id: number, salary_id?: number) =>
  context.db
    .select()
    .from(installments)
    .where(
      and(
        ofExecutedLoans(context, employee_id),
        or(eq(installments.status, 'pending'), salary_id ? eq(installments.salary_id, salary_id) : undefined),
      ),
    )
    .orderBy(asc(installments.pay_at), asc(installments.id))

const totalOf = (amounts: { amount: number }[], currency: string) =>
  sumMoney(
    amounts.map(({ amount }) => amount),
    currency,
  )

/**
 * The amount that a salary deducts beyond the employee's fixed amount. The fixed amount is for a loan that is not
 * recorded here.
 */
const takenOff = async ({ db }: Context, { employee_id, loan_amount }: SalaryRow, currency: string) => {
  const [employee] = await db.select().from(employees).where(eq(employees.id, employee_id))
  return Math.max(0, roundMoney(numberOrZero(loan_amount) - employee.loan_amount, currency))
}

/** If an employee has no recorded loan, HR may enter any amount. */
export const faultOfRepayment = async (context: Context, salary: SalaryRow) => {
  const currency = await baseCurrency(context)
  const taken = await takenOff(context, salary, currency)
  if (!taken || !(await context.db.$count(installments, ofExecutedLoans(context, salary.employee_id)))) return
  const left = totalOf(await openInstallments(context, salary.employee_id, salary.id), currency)
  if (taken > left)
    return { loan_amount: filled(texts.more_than_loan, { left, more: roundMoney(taken - left, currency) }) }
}

/**
 * Reopens the installments that a salary has paid. Installments that were split by a partial payment are joined again.
 */
export const giveBack = async (context: Context, salary_id: number) => {
  const { db } = context
  const taken = await db
    .update(installments)
    .set({ status: 'pending', salary_id: null })
    .where(eq(installments.salary_id, salary_id))
    .returning()
  if (!taken.length) return []
  const loans = taken.map(({ loan_id }) => loan_id)
  const open = await db
    .select()
    .from(installments)
    .where(and(among(installments.loan_id, loans), eq(installments.status, 'pending')))
    .orderBy(asc(installments.id))
  const currency = await baseCurrency(context)
  const parts = groupsOf(open, ({ loan_id, pay_at, notes }) => `${loan_id} ${pay_at} ${notes}`)
  for (const [first, ...rests] of parts.values()) {
    if (!rests.length) continue
    const [amount, discount] = (['amount', 'discount'] as const).map(name =>
      sumMoney(
        [first, ...rests].map(part => part[name]),
        currency,
      ),
    )
    await db.update(installments).set({ amount, discount }).where(eq(installments.id, first.id))
    await db.delete(installments).where(among(installments.id, idsOf(rests)))
  }
  return idsOf(taken)
}

/**
 * Pays the oldest installments with the amount that a salary deducts. Installments that the salary had paid before are
 * reopened first.
 */
export const payBack = async (context: Context, salary: SalaryRow): Promise<Changes> => {
  const { db } = context
  const currency = await baseCurrency(context)
  const former = await giveBack(context, salary.id)
  const settled: number[] = []
  let left = await takenOff(context, salary, currency)
  for (const installment of await openInstallments(context, salary.employee_id)) {
    if (!left) break
    const amount = Math.min(left, installment.amount)
    left = roundMoney(left - amount, currency)
    const rest = roundMoney(installment.amount - amount, currency)
    if (rest) await db.insert(installments).values({ ...installment, id: undefined, discount: 0, amount: rest })
    await db
      .update(installments)
      .set({ amount, status: 'completed', salary_id: salary.id })
      .where(eq(installments.id, installment.id))
    settled.push(installment.id)
  }
  return isDeepStrictEqual(former, settled) ? {} : { loan_installments: [former, settled] }
}
