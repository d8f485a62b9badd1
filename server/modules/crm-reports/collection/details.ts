/*
 * Lists sales with their payments in two ways: one row for each order that came from a call, and
 * one row for each payment. The first report reads the orders, and `collectedOn` then adds their
 * completed payments as a field, from which the sheet derives `paid` and `last_due_date`. The
 * second takes everything, including the figures of the order, from a single query on `payments`.
 */
import { groupsOf } from '@contract/groups'
import { modelClass } from '@contract/models'
import { sumOf } from '@contract/values'
import { sql } from 'drizzle-orm'
import { keysToSeeAll } from '../../../core/access'
import type { Context } from '../../../core/context'
import { one } from '../../../core/record'
import { asList } from '../../../core/query'
import { reportScope } from '../../../core/report-scope'
import { calls } from '../../calls/tables'
import { payments, sales } from '../../sales'
import { memberName } from '../../team/member-name'
import { shortMember } from '../../team/members'
import { crmReport } from '../frame'

type PaymentType = 'cash' | 'installment'

interface CallWithSale {
  id: number
  is_visit: boolean
  representative_id: number
  sold_at: string
  customer: { id: number; company_name: string }
  synced_sales_order: { id: number; sales: number; created_at: string; payment_type: PaymentType }
}

interface Collected extends Record<'id' | 'order_id' | 'amount', number> {
  completed_at: string
  pay_at: string
}

/** An order is listed with all its payments, whoever has collected them. */
const ofTheSale = { bySaleDate: true, bySeller: true }

/**
 * Reads the payments of all rows in one query and returns one list for each row. The lists must
 * stay in the order of `rows`, because they carry no key that would tell which row they belong to.
 */
const collectedOn = async (context: Context, rows: CallWithSale[]) => {
  // A field receives the context and the rows but not the scope of the report, so a scope is built
  // here.
  const scope = reportScope(context, keysToSeeAll('crm'))
  const part = payments(scope, ofTheSale)
  const orders = rows.map(row => row.synced_sales_order.id)
  // The ids are written as one array literal: 4 and 9 become `{4,9}`. Without rows it is `{}`,
  // which is valid and matches nothing. The order by `pay_at` matters to the sheet, which takes
  // the last entry as the last due date.
  const found = await scope.rows(sql<Collected>`
    select ${part.payment_id} as id, ${part.order_id}, ${part.paid} as amount, ${part.completed_at}, ${part.pay_at}
    from ${part} where ${part.status} = 'completed' and ${part.order_id} = any(${`{${orders}}`}::int[])
    order by ${part.pay_at}, 1`)
  const byOrder = groupsOf(found, ({ order_id }) => order_id)
  // An order without completed payments gets an empty list, so its last due date stays empty.
  return orders.map(id => byOrder.get(id) ?? [])
}

/** Each order appears once, with the call that led to it. */
export const callCollectionDetails = crmReport(
  'call-collection-details',
  scope => {
    const [order, part] = [sales(scope), payments(scope, ofTheSale)]
    // The condition is added only when a range is given. Without this check, orders that have no
    // payment would disappear from the list.
    const byDueDate = asList(scope.context.query.pay_date_range).length > 0
    // The inner join drops orders without a call. Payments are tested with `in` and not joined,
    // because a join would repeat an order for each of its payments.
    return sql<CallWithSale>`
      select ${calls.id}, ${calls.is_visit}, ${calls.representative_id}, ${order.date} as sold_at,
        jsonb_build_object('id', ${order.customer_id}, 'company_name', ${order.customer_name}) as customer,
        jsonb_build_object('id', ${order.order_id}, 'sales', ${order.sales}, 'created_at', ${order.date},
          'payment_type', ${order.payment_type}) as synced_sales_order
      from ${order} join ${calls} on ${calls.id} = ${order.call_id}
      ${byDueDate ? sql`where ${order.order_id} in (select ${part.order_id} from ${part})` : undefined}`
  },
  {
    sort: ['sold_at', 'id'],
    fields: { representative: one('representative_id', () => shortMember), completed_scheduled_payments: collectedOn },
    sheet: [
      { key: 'id', label: 'call_id' },
      { key: 'representative.name', label: 'member' },
      { key: 'customer' },
      { key: 'synced_sales_order.sales', label: 'total_sales', amount: true },
      { key: 'sold_at', label: 'sales_created_at' },
      { key: 'synced_sales_order.payment_type', label: 'payment_type' },
      { key: 'paid', amount: true, value: row => sumOf(row.completed_scheduled_payments, 'amount') },
      { key: 'last_due_date', day: true, value: row => row.completed_scheduled_payments.at(-1)?.pay_at },
    ],
  },
)

/**
 * `sales_amount` belongs to the order and is repeated on each payment, so it must not be added up
 * over the rows: an order of 900 in three payments shows 900 three times. `paid_amount` is the
 * amount of the payment whatever its status, so a pending one has it too.
 */
interface Installment extends Record<'id' | 'client_id' | 'sales_order_id' | 'sales_amount' | 'paid_amount', number> {
  member_name: string | null
  client_name: string
  saleable_type: string | null
  saleable_id: number | null
  sales_date: string
  payment_type: PaymentType
  status: 'pending' | 'completed'
  payment_date: string
}

export const collectionDetails = crmReport(
  'collection-details',
  scope => {
    const part = payments(scope, { bySaleDate: true })
    // `saleable_type` and `saleable_id` are filled together: both are null if the order has no
    // call.
    return sql<Installment>`
      select ${part.payment_id} as id, ${memberName(part.member_id)} as member_name, ${part.customer_name} as client_name,
        ${part.customer_id} as client_id, ${part.order_call_id} as saleable_id,
        case when ${part.order_call_id} is not null then ${modelClass.crmCall}::text end as saleable_type,
        ${part.order_id} as sales_order_id, ${part.order_sales} as sales_amount, ${part.sold_at} as sales_date,
        ${part.amount} as paid_amount, ${part.payment_type}, ${part.status}, ${part.date} as payment_date
      from ${part}`
  },
  {
    sort: ['sales_date', 'sales_order_id', 'payment_date', 'id'],
    sheet: [
      { key: 'member_name', label: 'member' },
      { key: 'client_name', label: 'customer' },
      { key: 'sales_order_id' },
      { key: 'sales_amount', label: 'total_sales', amount: true },
      { key: 'sales_date', label: 'sales_created_at' },
      { key: 'paid_amount', label: 'payment_amount', amount: true },
      { key: 'payment_type' },
      { key: 'status' },
      { key: 'payment_date' },
    ],
  },
)
