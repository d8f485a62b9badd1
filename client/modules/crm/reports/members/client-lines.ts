/*
 * Joins payments and sales into lines by member and customer. Both lists are grouped under the
 * same text key, so a pair found in either gives one line with the sums from both. `inBandsOf`
 * then puts the lines in the order of the members on the page and drops those of other members.
 */
import { groupsOf } from '@contract/groups'
import { exactSum, sumOf } from '@contract/values'
import type { memberDetailedStatistics } from '@server/modules/crm-reports/members'
import type { AnswerOf } from '@/components/report/use-report'
import { inBandsOf } from './members'

type Answer = Pick<AnswerOf<typeof memberDetailedStatistics>, 'members' | 'payments' | 'sales' | 'clients'>

/**
 * One line for each member and customer. The collected amount is without tax, and the remaining amount is without
 * discounts.
 */
export const clientLines = ({ members, payments, sales, clients }: Answer) => {
  type Pair = { representative_id: number | null; customer_id: number | null }
  // The dash keeps ids apart: 1 and 23 give "1-23", while 12 and 3 give "12-3".
  const keyOf = ({ representative_id, customer_id }: Pair) => `${representative_id}-${customer_id}`
  const [paid, sold] = [groupsOf(payments, keyOf), groupsOf(sales, keyOf)]
  const known = new Map(clients.map(client => [client.id, client]))

  const lines = [...groupsOf<Pair, string>([...payments, ...sales], keyOf)].map(([key, [pair]]) => {
    // A pair may be on one side only. With taxes of 14 and 6 but no payment, the collection is 0 -
    // 20 = -20.
    const [collected, orders] = [paid.get(key) ?? [], sold.get(key) ?? []]
    const [tax, discount] = [sumOf(orders, 'tax_total'), sumOf(collected, 'total_discount')]
    return {
      ...known.get(pair.customer_id),
      member_id: pair.representative_id,
      sales: sumOf(orders, 'total_sales'),
      tax,
      discount,
      collection: exactSum([sumOf(collected, 'total_collection'), -tax]),
      remaining: exactSum([sumOf(orders, 'total_due'), -discount]),
    }
  })
  return inBandsOf(members.data, lines)
}

export type ClientLine = ReturnType<typeof clientLines>[number]
