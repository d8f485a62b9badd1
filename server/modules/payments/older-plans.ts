import { sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { findPayable, payableOf } from './payables'
import { documentsWithPlans, scheduledPayments } from './tables'

// Only for data from before 2026-12-30: marks installments as planned that were taken for unplanned.

/** The documents whose installments ask for more than their total: somebody has paid beside a plan for all of it. */
const overplanned = async (context: Context) => {
  const { payable_type, payable_id, amount, status, is_unplanned } = scheduledPayments
  const plans = await context.db
    .select({ payable_type, payable_id, amount: sql`sum(${amount})`.mapWith(Number) })
    .from(scheduledPayments)
    .groupBy(payable_type, payable_id)
    .having(sql`bool_or(${is_unplanned}) and bool_or(${status} = 'pending')`)
  const found = []
  for (const plan of plans) {
    const payable = await findPayable(context, payableOf(plan))
    if (payable && plan.amount > payable.total) found.push(`${plan.payable_type} ${plan.payable_id}`)
  }
  return found
}

/**
 * An older version took each installment that was entered as paid for one that only its payment had made. But a payment
 * makes one of its own day, and only where nothing is planned, or where the plan has no room for it.
 */
export const markPlanned = async (context: Context) =>
  context.db.execute(sql`
    update ${scheduledPayments} part set is_unplanned = false
    where is_unplanned and (entered_on not in ${documentsWithPlans} or abs(extract(epoch from completed_at - pay_at)) > 43200 or exists (
      select from ${scheduledPayments} other
      where other.payable_type = part.payable_type and other.payable_id = part.payable_id and other.id <> part.id
        and (other.created_at = part.created_at or (not other.is_unplanned
          and part.payable_type || ' ' || part.payable_id <> all(${sql.param(await overplanned(context))}::text[])))))`)
