import { sql, type SQL } from 'drizzle-orm'
import type { ReportScope } from '../../../core/report'
import { invoiced, invoicePayments } from '../facts'

export const forReaders = { can: 'invoices_view_reports' } as const
export const forOverseers = { can: 'invoices_view_others_reports' } as const

/** 0 if there are no rows. */
export const total = (measure: SQL) => sql`coalesce(sum(${measure}), 0)`

export const amountColumn = <Key extends string>(key: Key, label: string) => ({ key, label, amount: true })

/** `(key, sales, discount, paid)`: what was sold and what was paid in the period, each on its own day. */
export const soldAndPaidBy = (scope: ReportScope, dimension: 'member_id' | 'customer_category_id') => {
  const [sold, paid] = [invoiced(scope), invoicePayments(scope, { completed: true })]
  return sql`(
    select key, sum(sales) as sales, sum(discount) as discount, sum(paid) as paid from (
      select ${sold[dimension]} as key, sum(${sold.sales}) as sales, sum(${sold.discount}) as discount, 0 as paid
      from ${sold} where ${sold.is_sale} group by 1
      union all select ${paid[dimension]}, 0, 0, sum(${paid.paid}) from ${paid} group by 1
    ) moved group by 1 having sum(sales) <> 0 or sum(discount) <> 0 or sum(paid) <> 0) groups`
}
