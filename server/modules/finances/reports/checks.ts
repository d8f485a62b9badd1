/*
 * Builds the query for checks received from revenues and a sortable report on it. Canceled
 * revenues are left out, and the query can also be used without the report.
 */
import { sql } from 'drizzle-orm'
import { report, type ReportScope } from '../../../core/report'
import { walletFields } from '../../books'
import { revenues, type RevenueRow } from '../../payments/tables'

type Check = Pick<RevenueRow, 'id' | 'amount' | 'currency' | 'details' | 'due_date' | 'is_collected'> & {
  is_bank_revenue: boolean
}

/**
 * Adds the named wallet, or null, for each of the wallet fields.
 */
export type ReceivedCheck = Check & Record<keyof typeof walletFields, { name: string } | null>

/** The period refers to the collection dates. */
export const receivedChecks = ({ context, during }: ReportScope) => {
  // Any value other than collected or uncollected, or none, shows both sorts.
  const status = context.query.collect_status
  return sql<Check>`
    select id, amount, currency, details, due_date, is_collected, treasury_id, bank_account_id,
      bank_account_id is not null as is_bank_revenue
    from ${revenues} where method = 'check' and canceled_at is null and ${during(revenues.due_date)}
      and ${status === 'collected' ? sql`is_collected` : status === 'uncollected' ? sql`not is_collected` : sql`true`}`
}

export const checks = report('modules/general-finances/reports/under-collection-checks', receivedChecks, {
  can: 'gf_view_reports',
  sort: ['due_date', 'id', 'amount'],
  fields: walletFields,
})
