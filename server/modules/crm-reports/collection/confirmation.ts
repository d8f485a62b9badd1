/*
 * Shows what members have collected and which part of it still waits for confirmation. Two reports
 * list members with their figures and then fetch the detail rows for the members in `shown`. The
 * third lists the unconfirmed payments themselves, each with its member.
 */
import { sumOf } from '@contract/values'
import { sql } from 'drizzle-orm'
import { one } from '../../../core/record'
import { payments } from '../../sales'
import { shortMember } from '../../team/members'
import { crmReport } from '../frame'
import { count, measure, measures, paidIn } from '../measures'
import { inBands, membersWith, rowsOfMembers } from '../members/by-member'
import { overall, totals } from '../totals'

const { collection, unconfirmed } = measures

/**
 * An order on which two members collected gives two rows, one for each of them.
 */
const ofOrder = {
  member_id: 'member_id',
  customer_id: 'customer_id',
  customer_name: 'customer_name',
  sales_order_id: 'order_id',
} as const
/**
 * These are names of output columns, so they must match the keys of `ofOrder`.
 */
const byCustomer = sql`customer_name, sales_order_id`

export const memberDetailedSettles = crmReport('member-detailed-settles', scope => membersWith(scope, { collection }), {
  ...inBands,
  async extra(scope, _all, shown) {
    const collected = totals(scope, ofOrder, { total_amount: collection, unconfirmed_amount: unconfirmed })
    const completedPayments = await rowsOfMembers(scope, collected, shown, byCustomer)
    // The second list is a selection from the first, so an order with 500 collected and 200 of it
    // unconfirmed is in both.
    return { completedPayments, unsettledCollections: completedPayments.filter(entry => entry.unconfirmed_amount) }
  },
})

const waiting = {
  unconfirmed_amount: unconfirmed,
  total_payments: measure(paidIn, payment => count(sql`${payment.unconfirmed} <> 0`)),
}

/** Payments that wait for confirmation. With `group_by=order`, those of the same order are added up. */
export const memberUnconfirmedSop = crmReport('member-unconfirmed-sop', scope => membersWith(scope, waiting), {
  ...inBands,
  async extra(scope, all, shown) {
    const single = { payment_id: 'payment_id', completed_at: 'completed_at' } as const
    const isSingle = scope.context.query.group_by !== 'order'
    // With the payment id in the grouping, each payment keeps its own row. The cast hides that
    // `payment_id` and `completed_at` are missing when orders are added up, which is also why the
    // order below leaves them out then.
    const by = { ...ofOrder, ...(isSingle && single) } as typeof ofOrder & typeof single
    const order = isSingle ? sql`${byCustomer}, completed_at, payment_id` : byCustomer
    // The details follow `shown`, while the totals are added up over `all` members.
    return {
      payments: await rowsOfMembers(scope, totals(scope, by, waiting), shown, order),
      totals: {
        unconfirmed_amount: sumOf(all, 'unconfirmed_amount'),
        total_payments: sumOf(all, 'total_payments'),
        ...(await overall(scope, { total_collection: collection })),
      },
    }
  },
})

interface Unconfirmed {
  id: number
  member_id: number | null
  collectable: { payable: { id: number; customer: { company_name: string } } }
  /**
   * Only the unconfirmed part of the payment, not its full amount.
   */
  collection: number
  /** When the money was received. */
  created_at: string
}

export const memberUnconfirmedCollections = crmReport(
  'member-unconfirmed-collections',
  scope => {
    const part = payments(scope, { completed: true })
    return sql<Unconfirmed>`
      select ${part.payment_id} as id, ${part.member_id}, ${part.unconfirmed} as collection, ${part.date} as created_at,
        jsonb_build_object('payable', jsonb_build_object('id', ${part.order_id},
          'customer', jsonb_build_object('company_name', ${part.customer_name}))) as collectable
      from ${part} where ${part.unconfirmed} <> 0`
  },
  { sort: ['created_at', 'id'], fields: { member: one('member_id', () => shortMember) } },
)
