import { sql } from 'drizzle-orm'
import { fact, factDates } from '../../core/facts'
import type { ReportScope } from '../../core/report-scope'
import { ofCustomer } from '../customers'
import { customers } from '../customers/tables'
import { projects as table } from './tables'

/** One row for each project, with the area of the project itself. */
export const projects = (scope: ReportScope, { anyPeriod = false, as = 'project_rows' } = {}) =>
  fact(
    as,
    {
      project_id: table.id,
      name: table.name,
      member_id: table.member_id,
      customer_id: table.customer_id,
      area_id: table.area_id,
      type: table.type,
      status: table.status,
      ...factDates(scope, table.created_at),
      expected_at: table.expected_finish_date,
      expected: table.expected_finish_amount,
      likelihood: table.expected_finish_rate,
    },
    sql`${table} left join ${customers} on ${customers.id} = ${table.customer_id}
      where ${scope.member(table.member_id)} and ${ofCustomer(scope, { ...customers, area_id: table.area_id })}
      and ${anyPeriod ? sql`true` : scope.during(table.created_at)}`,
  )
