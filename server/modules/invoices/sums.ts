import { returnTypes } from '@contract/invoices'
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { overdueOn, paidOn, paidStatus } from '../payments'
import { scheduledPayments } from '../payments/tables'
import { invoices } from './tables'

// SQL over the table under its own name, `invoices`. Amounts are in the document's currency.

const id = sql`invoices.id`

/** Published and not canceled. */
export const isLive = sql`(not invoices.is_draft and not invoices.is_canceled)`
export const isSale = sql`(invoices.type = 'invoices' and ${isLive})`
export const isReturned = sql`(invoices.type in ${[...returnTypes]} and ${isLive})`

export const paid = paidOn(modelClass.invoice, id)

export const returned = sql<number>`(
  select coalesce(sum(back.currency_total), 0) from ${invoices} back
  where back.reference_id = ${id} and not back.is_draft and not back.is_canceled)`

/** Below zero where more has come back than was left to pay. */
export const due = sql<number>`(invoices.currency_total - ${returned} - ${paid})`

export const paymentStatus = paidStatus(due, paid)

/** The due date lasts until its day has ended where the caller is. */
const dueAt = ({ timezoneOffset }: Context) => sql`coalesce(
  (invoices.due_date + 1 + make_interval(mins => ${timezoneOffset}::int)) at time zone 'UTC', invoices.invoice_date)`

export const overdue = (context: Context) => overdueOn(modelClass.invoice, id, due, dueAt(context), now(context))

/** Debts are told apart as up to 30, 45, 60 and 90 days late; 120 stands for all that are older. */
export const overdueBand = (context: Context, since = dueAt(context)) => {
  const days = sql`floor(extract(epoch from ${now(context).toISOString()}::timestamptz - ${since}) / 86400)`
  return sql<number>`(case when ${days} <= 30 then 30 when ${days} <= 45 then 45 when ${days} <= 60 then 60
    when ${days} <= 90 then 90 else 120 end)`
}

/** An invoice of which something is overdue in this band. */
export const isOverdueIn = (context: Context, band: number) => sql`(${isSale} and ${overdue(context)} > 0 and coalesce(
  (select bool_or(part.pay_at < ${now(context).toISOString()}::timestamptz
      and ${overdueBand(context, sql`part.pay_at`)} = ${band})
    from ${scheduledPayments} part where part.invoice_id = ${id} and part.status = 'pending'),
  ${overdueBand(context)} = ${band}))`
