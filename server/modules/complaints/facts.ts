import { sql } from 'drizzle-orm'
import { fact, factDates } from '../../core/facts'
import type { ReportScope } from '../../core/report-scope'
import { ofCustomer } from '../customers'
import { customers } from '../customers/tables'
import { complaintFollows as follows, complaints as table } from './tables'

/** A complaint that was already closed when it was entered took no time. */
const daysToClose = sql`(case when ${table.status} = 'closed'
  then greatest(0, extract(epoch from ${table.closed_at} - ${table.created_at}) / 86400) end)`

/** One row for each complaint, with the area of the complaint itself. */
export const complaints = (scope: ReportScope) =>
  fact(
    'complaint_rows',
    {
      member_id: table.member_id,
      customer_id: table.customer_id,
      area_id: table.area_id,
      status: table.status,
      ...factDates(scope, table.created_at),
      follows: sql`(select count(*) from ${follows} where ${follows.complaint_id} = ${table.id})`,
      days_to_close: daysToClose,
    },
    sql`${table} join ${customers} on ${customers.id} = ${table.customer_id}
      where ${scope.member(table.member_id)} and ${ofCustomer(scope, { ...customers, area_id: table.area_id })}
      and ${scope.during(table.created_at)}`,
  )
