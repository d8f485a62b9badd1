import { roundMoney, sumMoney } from '@contract/money'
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

/** Each document is settled and posted by itself, while nobody else posts anything. */
export const mostPaidAtOnce = 200

/** What the payments need to know of a document. */
export interface Payable {
  /** Only an open one takes money. A draft, a quotation or a return can merely be planned for; a canceled one not even that. */
  state: 'open' | 'draft' | 'canceled'
  /** In its own currency. */
  total: number
  /** The totals of the returns and credit notes that lower its due. */
  returns?: number[]
  /** What it comes to in the company's currency after them, if that is stored. */
  worth?: number
  currency: string
  rate: number
  /** For reports, what makes the total of an order, also of an invoiced one, what it is in the company's currency. */
  order_rate?: number
  /** Whose debt it is; an anonymous sale's is "walkIn". */
  account: AccountRef
  branch_id: number
  date: Date
  /** The party, as vouchers print it. */
  name?: string | null
  /** Reports count installments by order and by invoice. Other documents are neither. */
  is?: 'order' | 'invoice'
  /** Of an invoice: its order. */
  order?: Reference | null
  /** Of an order: its published invoice, which then takes the money. */
  invoice?: Reference | null
}

/** For documents that the company pays; the others are paid to it, in installments. */
interface PaidOut {
  /** The `type` of its payments: "pms_invoices". */
  key: string
  category: Words
  /** Who may pay these besides those who manage all payments. */
  access: Access
  /** Who may look at all payments of these. */
  viewing?: Access
  /** What a payment embeds as its `payable`. */
  record?: () => AnyRecordType
}

type Load = (context: Context, id: number) => Promise<Payable | undefined>

const kinds = new Map<string, { load: Load; paidOut?: PaidOut }>()

/** Lets a kind of document be paid. `load` answers nothing for one that is no more. */
export const definePayable = (type: string, load: Load, paidOut?: PaidOut) => void kinds.set(type, { load, paidOut })

export const paidOutAs = (type: string | null) => kinds.get(type ?? '')?.paidOut

/** The kind of document that payments of this `type` are for. */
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

/** What is left of a document once these are paid. Below zero, the party has paid too much. */
export const dueAfter = ({ total, returns = [], currency }: Payable, paid: { amount: number }[]) =>
  sumMoney([total, -sumMoney(returns, currency), -amountOf(paid, currency)], currency)

const told = (amount: number, currency: string) => `${amount.toLocaleString('en')} ${currency}`

export const moreThanDue = (due: number, currency: string) =>
  refused('amount', filled(texts.more_than_due, { due: told(Math.max(due, 0), currency) }))

export const belowPaid = (paid: number, currency: string) =>
  refused('total', filled(texts.below_paid, { paid: told(paid, currency) }))

/** The worths of amounts at a rate, rounded so that together they are worth as much as their sum. */
export const worthsAt = (amounts: number[], rate: number, base: string) => {
  let [sum, given] = [0, 0]
  return amounts.map(amount => {
    const upToHere = roundMoney((sum += amount) * rate, base)
    const worth = roundMoney(upToHere - given, base)
    given = upToHere
    return worth
  })
}

// For lists and reports. Columns of the outer query are named with their table: sql`invoices.id`.

const sumOf = (table: SQLWrapper, where: SQLWrapper) =>
  sql<number>`(select coalesce(sum(part.amount), 0) from ${table} part where ${where})`

const partOf = (type: string, id: SQLWrapper) => sql`part.payable_type = ${type} and part.payable_id = ${id}`

/** What a customer has paid on a document, discounts included, in its currency. */
export const paidOn = (type: string, id: SQLWrapper) =>
  sumOf(scheduledPayments, sql`${partOf(type, id)} and part.status = 'completed'`)

/** What a customer has paid on an order and on its invoice. */
export const paidOnOrder = (id: SQLWrapper) =>
  sumOf(scheduledPayments, sql`part.order_id = ${id} and part.status = 'completed'`)

/** What the company has paid out for a document, in its currency. */
export const paidOutOn = (type: string, id: SQLWrapper) => sumOf(payments, partOf(type, id))

const sumsOf = (table: SQLWrapper, type: string, which = sql`true`) =>
  sql`(select payable_id, sum(amount) as paid from ${table} where payable_type = ${type} and ${which} group by 1)`

/** `paidOn` and `paidOutOn` for reports over many documents: rows of `payable_id` and `paid` to join, where any is. */
export const allPaidOn = (type: string) => sumsOf(scheduledPayments, type, sql`status = 'completed'`)
export const allPaidOutOn = (type: string) => sumsOf(payments, type)

/** "paid", "unpaid", or what the app calls the state between them. */
export const paidStatus = (due: SQLWrapper, paid: SQLWrapper, partly = 'partially_paid') =>
  sql<string>`(case when (${due}) <= 0 then 'paid' when (${paid}) > 0 then ${partly}::text else 'unpaid' end)`

type Asker = Parameters<typeof startOfToday>[0]

/** An installment is overdue once its day has ended where the caller is. */
export const isPast = (payAt: SQLWrapper, asker: Asker) =>
  sql`(${payAt} < ${startOfToday(asker).toISOString()}::timestamptz)`

/**
 * What is overdue: the pending installments that are past, or without any all that is due once `dueAt` is past. Never more
 * than is due.
 */
export const overdueOn = (type: string, id: SQLWrapper, due: SQLWrapper, dueAt: SQLWrapper, asker: Asker) => {
  return sql<number>`(
    select greatest(0, least(${due}, case
      when count(*) > 0 then coalesce(sum(part.amount) filter (where ${isPast(sql`part.pay_at`, asker)}), 0)
      when ${dueAt} < ${now(asker).toISOString()}::timestamptz then ${due} else 0 end))
    from ${scheduledPayments} part where ${partOf(type, id)} and part.status = 'pending')`
}

/**
 * What a pending installment still asks for where goods have come back and only so much is `left` to pay: the oldest
 * installments are the ones owed.
 */
export const stillOwed = (document: 'order_id' | 'invoice_id', left: SQLWrapper) => {
  const { amount, pay_at, id, [document]: key } = scheduledPayments
  return sql<number>`greatest(0, least(${amount}, ${left} - (
    select coalesce(sum(earlier.amount), 0) from ${scheduledPayments} earlier
    where earlier.${sql.identifier(document)} = ${key} and earlier.status = 'pending' and (earlier.pay_at, earlier.id) < (${pay_at}, ${id}))))`
}

/** How long ago something fell due: up to 30, 45, 60 or 90 days, 120 for longer, and null while it has not. */
export const overdueBand = (dueAt: SQLWrapper, moment: Date) => {
  const days = sql`extract(epoch from ${moment.toISOString()}::timestamptz - ${dueAt}) / 86400`
  const bands = [30, 45, 60, 90].map(band => sql`when floor(${days}) <= ${sql.raw(`${band} then ${band}`)}`)
  return sql<number | null>`(case when ${days} <= 0 then null ${sql.join(bands, sql` `)} else 120 end)`
}
