import { returnTypes } from '@contract/invoices'
import { modelClass } from '@contract/models'
import { sql, type SQLWrapper } from 'drizzle-orm'
import { isNumbered } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import { endOfDay, localTime, now } from '../../core/dates'
import { isPast, overdueBand, overdueOn, paidOn, paidStatus, stillOwed } from '../payments'
import { scheduledPayments } from '../payments/tables'
import { invoices } from './tables'

// SQL for use in queries that read the table `invoices` under its own name. Amounts are in the document's currency.

const id = sql`${invoices}.id`

/** Published and not canceled. */
export const isLive = sql`(not invoices.is_draft and not invoices.is_canceled)`
export const isSale = sql`(invoices.type = 'invoices' and ${isLive})`
export const isReturned = sql`(invoices.type in ${[...returnTypes]} and ${isLive})`

/** After all discounts and before tax, in the company's currency. */
export const net = sql`(invoices.subtotal - invoices.total_discount_amount)`

export const paid = paidOn(modelClass.invoice, id)

export const returned = sql<number>`(
  select coalesce(sum(back.currency_total), 0) from ${invoices} back
  where back.reference_id = ${id} and not back.is_draft and not back.is_canceled)`

/** Below zero if more was returned than was still to be paid. */
export const due = sql<number>`(invoices.currency_total - ${returned} - ${paid})`

export const paymentStatus = paidStatus(due, paid)

/**
 * Converts an amount as its share of the document's rounded total, so that a paid invoice leaves no remainder. The
 * result has enough decimals that sums by payment and sums by invoice never differ by a cent.
 */
export const inBase = (amount: SQLWrapper) => sql`(case when ${invoices.currency_rate} = 1 then ${amount}
  else coalesce(round((${amount}) * ${invoices.total} / nullif(${invoices.currency_total}, 0), 10), 0) end)`

/** An invoice is overdue when its due date, or else its date of issue, has ended on the caller's clock. */
export const dueAt = (context: Context) =>
  endOfDay(context, sql`coalesce(invoices.due_date, ${localTime(context, invoices.invoice_date)}::date)`)

export const overdue = (context: Context) => overdueOn(modelClass.invoice, id, due, dueAt(context), context)

/** Whether an amount of the invoice has been overdue for this range of days: an installment, or what none asks for. */
export const isOverdueIn = (context: Context, band: number | SQLWrapper) => {
  const { invoice_id, status, pay_at, amount } = scheduledPayments
  const pending = sql`${scheduledPayments} where ${invoice_id} = ${id} and ${status} = 'pending'`
  return sql`(${isSale} and ${due} > 0 and (
    exists (select from ${pending} and ${isPast(pay_at, context)} and ${overdueBand(pay_at, now(context))} = ${band}
      and ${stillOwed('invoice_id', due)} > 0)
    or (${overdueBand(dueAt(context), now(context))} = ${band} and ${due} > (select coalesce(sum(${amount}), 0) from ${pending}))))`
}

export const byNumber = (numbers: unknown) => isNumbered(invoices, numbers)
