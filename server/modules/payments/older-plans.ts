import { sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { documentsWithPlans, scheduledPayments } from './tables'

/**
 * An older version took each installment that was entered as paid for one that only its payment had made. But a payment
 * makes one of its own day, and only where nothing is planned.
 */
export const markPlanned = ({ db }: Pick<Context, 'db'>) =>
  db.execute(sql`
    update ${scheduledPayments} part set is_unplanned = false
    where is_unplanned and (entered_on not in ${documentsWithPlans} or abs(extract(epoch from completed_at - pay_at)) > 43200 or exists (
      select from ${scheduledPayments} other
      where other.payable_type = part.payable_type and other.payable_id = part.payable_id and other.id <> part.id
        and (not other.is_unplanned or other.created_at = part.created_at)))`)
