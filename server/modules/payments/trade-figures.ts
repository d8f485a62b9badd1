import { sql } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { kindOf } from '../../core/columns'
import type { ReportScope } from '../../core/report'
import { paidOn } from './payables'

/** What an app has sold and received, for `defineTradeFigures`. */
export const salesAndPayments = (
  scope: ReportScope,
  sold: PgTable & { id: PgColumn },
  total: PgColumn,
  where = sql`true`,
) =>
  scope.row(sql<Record<'sales' | 'salesPaymentAmount', number>>`
    select coalesce(sum(${total}), 0) as sales,
      coalesce(sum(${paidOn(kindOf(sold), sql`${sold.id}`)}), 0) as "salesPaymentAmount"
    from ${sold} where ${where}`)
