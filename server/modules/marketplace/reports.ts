import { and, sql } from 'drizzle-orm'
import { figures, type ReportScope } from '../../core/report'
import { defineSoldLines, defineTaxedLines, defineTradeFigures, type Sold, type Taxed } from '../accounting'
import { customers } from '../customers/tables'
import { salesAndPayments } from '../payments'
import { byChosenMembers } from '../team/access'
import { base } from './catalog'
import { ecomOrderItems, ecomOrders } from './tables'

/** Orders have no member of their own. They count for the member who looks after the customer. */
const ofChosenMembers = ({ context }: ReportScope) => {
  const chosen = byChosenMembers(context, customers.member_id)
  return chosen ? sql`customer_id in (select id from ${customers} where ${chosen})` : sql`true`
}

/** Counts orders whether they are paid or not. */
export const overview = figures(
  `${base}/reports/overview`,
  async scope => {
    const { total_items, ...orderStatistics } = await scope.row(sql<{
      total_orders: number
      total_sales: number
      total_items: number
    }>`
      select count(*) as total_orders, coalesce(sum(total), 0) as total_sales, coalesce(sum(quantity), 0) as total_items
      from ${ecomOrders} where ${and(
        scope.company(ecomOrders),
        sql`status <> 'canceled'`,
        scope.during(ecomOrders.created_at),
        scope.filtered(ecomOrders),
        ofChosenMembers(scope),
      )}`)
    return { orderStatistics, orderItemStatistics: { total_items } }
  },
  { can: 'ecom_view_reports' },
)

// Figures about sold orders, for the accountants and for sales reports. An order is sold when it is completed.

const isSold = sql`ecom_orders.status = 'completed'`

defineTaxedLines(
  'sales',
  scope => sql<Taxed>`
    select 0 as tax_value, total as total_price, 0 as total_tax
    from ${ecomOrders} where ${isSold} and ${scope.branch(ecomOrders.branch_id)} and ${scope.during(ecomOrders.completed_at)}`,
)

defineSoldLines(
  scope => sql<Sold>`
    select line.item_id, completed_at as sold_at, line.qty as quantity, line.net_amount as net
    from ${ecomOrders} join ${ecomOrderItems} line on line.order_id = ecom_orders.id and line.item_id is not null
    where ${isSold} and ${scope.during(ecomOrders.completed_at)}`,
)

defineTradeFigures(scope => salesAndPayments(scope, ecomOrders, ecomOrders.total, isSold))
