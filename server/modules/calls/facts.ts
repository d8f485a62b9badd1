import { sql } from 'drizzle-orm'
import { fact, factDates } from '../../core/facts'
import type { ReportScope } from '../../core/report-scope'
import { ofCustomer } from '../customers/report-filters'
import { customers } from '../customers/tables'
import { calls } from './tables'

/** One row for each call, visit and meeting. */
export const actions = (scope: ReportScope) =>
  fact(
    'actions',
    {
      call_id: calls.id,
      member_id: calls.representative_id,
      customer_id: calls.customer_id,
      ...factDates(scope, calls.created_at),
    },
    sql`${calls} join ${customers} on ${customers.id} = ${calls.customer_id}
      where ${scope.member(calls.representative_id)} and ${scope.filtered(calls)} and ${ofCustomer(scope)}
        and ${scope.during(calls.created_at)}`,
  )
