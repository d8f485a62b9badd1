import { exactSum } from '@contract/values'
import { sql, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { kindOf } from '../../core/columns'
import type { ReportScope } from '../../core/report'
import { paidOn } from './payables'

/** The totals of an app's sales that are paid at once, for `defineTradeFigures`. Any unpaid amount is overdue. */
export const cashSales = async (scope: ReportScope, sold: PgTable & { id: PgColumn }, where: SQL) => {
  const { sales, paid } = await scope.row(sql<{ sales: number; paid: number }>`
    select coalesce(sum(total), 0) as sales, coalesce(sum(${paidOn(kindOf(sold), sql`${sold.id}`)}), 0) as paid
    from ${sold} where ${where}`)
  const due = exactSum([sales, -paid])
  return { sales, salesPaymentAmount: paid, salesDue: due, salesOverDue: due }
}
