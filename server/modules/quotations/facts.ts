import { sql } from 'drizzle-orm'
import { fact, factDates } from '../../core/facts'
import type { ReportScope } from '../../core/report-scope'
import { customerDimensions, ofCustomer, ofTags } from '../customers'
import { customers } from '../customers/tables'
import type { FactOptions } from '../sales'
import { customerQuotations as table } from './tables'

/** One row for each quotation to a customer. A quotation for a client without a record has no customer. */
export const quotations = (scope: ReportScope, { anyPeriod, as = 'quotation_rows' }: FactOptions = {}) =>
  fact(
    as,
    {
      quotation_id: table.id,
      member_id: table.member_id,
      project_id: table.project_id,
      customer_id: table.customer_id,
      ...customerDimensions,
      ...factDates(scope, table.created_at),
      status: table.status,
      stage: table.stage,
      refuse_reason: table.refuse_reason,
      /** In the company's currency. */
      amount: sql`(${table.price} * ${table.currency_rate})`,
    },
    sql`${table} left join ${customers} on ${customers.id} = ${table.customer_id}
      where ${scope.member(table.member_id)} and ${scope.filtered(table)} and ${ofCustomer(scope)}
        and ${ofTags(scope, { customer_id: table.customer_id, call_id: table.call_id })}
        and ${anyPeriod ? sql`true` : scope.during(table.created_at)}`,
  )
