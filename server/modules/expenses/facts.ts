import { sql } from 'drizzle-orm'
import { fact, factDates } from '../../core/facts'
import type { ReportScope } from '../../core/report-scope'
import { customerDimensions, ofCustomer, ofTags } from '../customers'
import { customers } from '../customers/tables'
import { cashExpenses as table } from './tables'

/** The member whose expense it is. */
const spender = sql`coalesce(${table.expense_member_id}, ${table.member_id})`

/** One row for each published expense, approved or not, on the expense's own date. */
export const expenses = (scope: ReportScope, { anyPeriod = false, as = 'expense_rows' } = {}) =>
  fact(
    as,
    {
      expense_id: table.id,
      member_id: spender,
      customer_id: table.customer_id,
      ...customerDimensions,
      ...factDates(scope, table.date),
      category_id: table.category_id,
      subcategory_id: table.subcategory_id,
      amount: table.amount,
    },
    sql`${table} left join ${customers} on ${customers.id} = ${table.customer_id}
      where not ${table.is_draft} and ${scope.member(spender)} and ${ofCustomer(scope)}
        and ${ofTags(scope, { customer_id: table.customer_id })} and ${scope.during(table.created_at, 'create_range')}
        and ${anyPeriod ? sql`true` : scope.during(table.date)}`,
  )
