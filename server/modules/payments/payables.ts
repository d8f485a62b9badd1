import { roundMoney, sumMoney } from '@contract/money'
import { movesMoney, paymentMethods } from '@contract/payments'
import { and, eq, sql, type SQLWrapper } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { now, startOfToday } from '../../core/dates'
import type { Access } from '../../core/endpoint'
import type { AnyRecordType } from '../../core/record'
import { notFound } from '../../core/refusal'
import { filled, type Words } from '../../core/texts'
import type { AccountRef, Reference } from '../books'
import { refused } from './rows'
import { payments, scheduledPayments } from './tables'
import { texts } from './texts'

// What the payments know of a document, and what is left to pay on it.

/** Each document is settled and booked separately, and nobody else can book meanwhile. */
export const mostPaidAtOnce = 200

/** A return or credit note that reduces what a customer has to pay for a document. */
interface Returned {
  document: Reference
  /** The number by which people know it. */
  number: string
  date: Date
  amount: number
  /** In the company's currency. */
  worth: number
  /** Only for data from before 2026-12-30: this return was booked with the payments of its invoice. */
  is_older?: boolean
}

/** What the payments need to know about a document. */
export interface Payable {
  /**
   * Only open documents accept money. Payments can be planned for drafts, quotations and returns, but not for canceled
   * documents.
   */
  state: 'open' | 'draft' | 'canceled'
  /** In its own currency. */
  total: number
  returns?: Returned[]
  /** What is settled otherwise, and not paid again. */
  covered?: number
  /** The total in the company's currency, if it is stored. */
  worth?: number
  currency: string
  rate: number
  /** For reports: the rate at which all payments add up to the stored total in the company's currency. */
  worth_rate?: number
  /** The account that owes it. For a sale without a customer it is "walkIn". */
  account: AccountRef
  branch_id: number
  date: Date
  /** When it is due, if that is not its own day. */
  due_on?: Date | string | null
  /** Only for data from before 2026-12-30: discounts, taxes and exchange differences were booked with the payments, on their days. */
  is_older?: boolean
  /** The name of the customer or supplier, as printed on vouchers. */
  name?: string | null
  /** Reports count installments by order and by invoice. Leave it out for other documents. */
  is?: 'order' | 'invoice'
  /** For an invoice: its order. */
  order?: Reference | null
  /** For an order: its published invoice, which then receives the money. */
  invoice?: Reference | null
}

/** For documents that the company pays. All others are paid by customers, in installments. */
interface PaidOut {
  /** The `type` of its payments, such as "pms_invoices". */
  key: string
  category: Words
  /** Who may pay these documents, besides members who manage all payments. */
  access: Access
  /** Who may see all payments for these documents. */
  viewing?: Access
  /** The record that a payment shows as its `payable`. */
  record?: () => AnyRecordType
  /** Refuses a caller whom the money itself would reach. */
  checkPayer?: (context: Context, id: number) => Promise<void>
}

type Load = (context: Context, id: number) => Promise<Payable | undefined>

const kinds = new Map<string, { load: Load; paidOut?: PaidOut }>()

/** Allows a kind of document to be paid. `load` returns undefined for a document that no longer exists. */
export const definePayable = (type: string, load: Load, paidOut?: PaidOut) => void kinds.set(type, { load, paidOut })

export const paidOutAs = (type: string | null) => kinds.get(type ?? '')?.paidOut

/** The kind of document for payments of this `type`. */
export const paidOutKind = (key: unknown) => {
  const [type, { paidOut }] = [...kinds].find(([, kind]) => kind.paidOut && kind.paidOut.key === key) ?? ['', {}]
  return paidOut && { ...paidOut, type }
}

export const findPayable = async (context: Context, { type, id }: Reference) => {
  const payable = await kinds.get(type)?.load(context, id)
  return payable && { ...payable, total: roundMoney(payable.total, payable.currency) }
}

export const loadPayable = async (context: Context, document: Reference) => {
  const payable = await findPayable(context, document)
  if (!payable) throw notFound()
  return payable
}

export const payableOf = (row: { payable_type: string | null; payable_id: number | null }): Reference => ({
  type: row.payable_type!,
  id: row.payable_id!,
})

export const namesPayable = (table: typeof payments | typeof scheduledPayments, { type, id }: Reference) =>
  and(eq(table.payable_type, type), eq(table.payable_id, id))

export const amountOf = (rows: { amount: number }[], currency: string) =>
  sumMoney(
    rows.map(row => row.amount),
    currency,
  )

/**
 * What is left to pay after these payments. Below zero, the customer or supplier has paid too much. Without `unearned`,
 * all that settled the document counts, also what nobody gives back.
 */
export const dueAfter = (
  { total, returns = [], covered = 0, currency }: Payable,
  paid: { amount: number; unearned?: number }[],
) =>
  sumMoney(
    [total, -covered, -amountOf(returns, currency), ...paid.flatMap(({ amount, unearned = 0 }) => [-amount, unearned])],
    currency,
  )

const told = (amount: number, currency: string) => `${amount.toLocaleString('en')} ${currency}`

export const moreThanDue = (due: number, currency: string) =>
  refused('amount', filled(texts.more_than_due, { due: told(Math.max(due, 0), currency) }))

export const belowPaid = (paid: number, currency: string, text = texts.below_paid) =>
  refused('total', filled(text, { paid: told(paid, currency) }))

/** Converts amounts at a rate and rounds them so that they add up to their converted sum. */
export const worthsAt = (amounts: number[], rate: number, base: string) => {
  let [sum, given] = [0, 0]
  return amounts.map(amount => {
    const upToHere = roundMoney((sum += amount) * rate, base)
    const worth = roundMoney(upToHere - given, base)
    given = upToHere
    return worth
  })
}

// SQL for lists and reports. Write columns of the outer query with their table: sql`invoices.id`.

const sumOf = (table: SQLWrapper, where: SQLWrapper, amount = sql`part.amount`) =>
  sql<number>`(select coalesce(sum(${amount}), 0) from ${table} part where ${where})`
const earned = sql`part.amount - part.unearned`

/** The money that an installment brings in. Discounts and withheld taxes settle a debt without any. */
export const moneyPaid = sql`(case when ${scheduledPayments.method} in ${paymentMethods.filter(method => !movesMoney(method))} then 0
  else ${scheduledPayments.amount} - ${scheduledPayments.discount} end)`

const partOf = (type: string, id: SQLWrapper) => sql`part.payable_type = ${type} and part.payable_id = ${id}`

/** How much a customer has paid for a document, including discounts, in its currency. */
export const paidOn = (type: string, id: SQLWrapper) =>
  sumOf(scheduledPayments, sql`${partOf(type, id)} and part.status = 'completed'`, earned)

/** How much the company has paid for a document, in its currency. */
export const paidOutOn = (type: string, id: SQLWrapper) => sumOf(payments, partOf(type, id))

const sumsOf = (table: SQLWrapper, type: string, which = sql`true`) =>
  sql`(select payable_id, sum(amount) as paid from ${table} where payable_type = ${type} and ${which} group by 1)`

/**
 * Like `paidOn` and `paidOutOn`, but for reports on many documents: rows of `payable_id` and `paid` to join. Documents
 * without payments have no row.
 */
export const allPaidOn = (type: string) => sumsOf(scheduledPayments, type, sql`status = 'completed'`)
export const allPaidOutOn = (type: string) => sumsOf(payments, type)

/** "paid", "unpaid", or the app's own word for partly paid. */
export const paidStatus = (due: SQLWrapper, paid: SQLWrapper, partly = 'partially_paid') =>
  sql<string>`(case when (${due}) <= 0 then 'paid' when (${paid}) > 0 then ${partly}::text else 'unpaid' end)`

type Asker = Parameters<typeof startOfToday>[0]

/** An installment is overdue when its day has ended on the caller's clock. */
export const isPast = (payAt: SQLWrapper, asker: Asker) =>
  sql`(${payAt} < ${startOfToday(asker).toISOString()}::timestamptz)`

/**
 * The overdue amount: all pending installments that are past due, and once `dueAt` is past also what no installment asks
 * for. Never more than the due amount.
 */
export const overdueOn = (type: string, id: SQLWrapper, due: SQLWrapper, dueAt: SQLWrapper, asker: Asker) => {
  const planned = sql`coalesce(sum(part.amount), 0)`
  return sql<number>`(
    select greatest(0, least(${due}, coalesce(sum(part.amount) filter (where ${isPast(sql`part.pay_at`, asker)}), 0)
      + case when ${dueAt} < ${now(asker).toISOString()}::timestamptz then greatest(0, ${due} - ${planned}) else 0 end))
    from ${scheduledPayments} part where ${partOf(type, id)} and part.status = 'pending')`
}

/**
 * What a pending installment still asks for if returned goods leave only this much to pay: the oldest installments are
 * the ones still owed.
 */
export const stillOwed = (document: 'order_id' | 'invoice_id', left: SQLWrapper) => {
  const { amount, pay_at, id, [document]: key } = scheduledPayments
  return sql<number>`greatest(0, least(${amount}, ${left} - (
    select coalesce(sum(earlier.amount), 0) from ${scheduledPayments} earlier
    where earlier.${sql.identifier(document)} = ${key} and earlier.status = 'pending' and (earlier.pay_at, earlier.id) < (${pay_at}, ${id}))))`
}

/**
 * For how many days something has been due: up to 30, 45, 60 or 90 days, 120 if longer, and null if it is not due yet.
 */
export const overdueBand = (dueAt: SQLWrapper, moment: Date) => {
  const days = sql`extract(epoch from ${moment.toISOString()}::timestamptz - ${dueAt}) / 86400`
  const bands = [30, 45, 60, 90].map(band => sql`when floor(${days}) <= ${sql.raw(`${band} then ${band}`)}`)
  return sql<number | null>`(case when ${days} <= 0 then null ${sql.join(bands, sql` `)} else 120 end)`
}
