/*
 * Reports on the orders of the till, for its own overview and for the accountants. The overview
 * groups orders by hour, branch, delivery type and status and counts called-off ones too. The
 * definitions below it register queries with accounting, which supplies the scope with branch and
 * period; they count live orders only.
 */
import { isLiveOrder, posOrderStatuses, type PosOrderStatus } from '@contract/till'
import { sumOf } from '@contract/values'
import { sql } from 'drizzle-orm'
import { figures } from '../../core/report'
import { defineSoldLines, defineTaxedLines, defineTradeFigures, type Sold, type Taxed } from '../accounting'
import { salesAndPayments } from '../payments'
import { base } from './sessions'
import { posOrderItems, posOrders } from './tables'

interface OrderStats {
  /** Any moment within the group. */
  created_at: string
  /**
   * Taken from the group's earliest order. Any other would give the same, as a group lies within
   * one hour.
   */
  created_hour: number
  branch_id: number
  delivery_type: string
  status: PosOrderStatus
  total: number
  total_sales: number
  total_subtotal: number
  total_tax_amount: number
  total_discount_amount: number
  /**
   * The sum of the quantities, not the number of lines.
   */
  products: number
}

/** All orders by their status, including canceled ones. Only what is still sold counts among the products. */
export const overview = figures(
  `${base}/reports/overview`,
  async scope => {
    const { created_at, branch_id } = posOrders
    // Hours are cut in local time. Orders at 14:05 and 14:50 share a row, while the same hour of
    // the next day gets its own.
    const orderStats = await scope.rows(sql<OrderStats>`
      select min(created_at) as created_at, ${scope.numberOf('hour', sql`min(${created_at})`)} as created_hour, branch_id,
        delivery_type, status, count(*) as total, sum(total) as total_sales, sum(subtotal) as total_subtotal,
        sum(tax_amount) as total_tax_amount, sum(discount_amount) as total_discount_amount, sum(quantity) as products
      from ${posOrders} where ${scope.company(posOrders)} and ${scope.branch(branch_id)}
        and ${scope.during(created_at)} and ${scope.filtered(posOrders)}
      group by date_trunc('hour', ${scope.local(created_at)}), branch_id, delivery_type, status`)
    // With 10 pieces delivered and 4 canceled, the statistics show both rows, but the products
    // come to 10.
    const sold = orderStats.filter(({ status }) => isLiveOrder(status))
    return { orderStats, productsStats: [{ total: sumOf(sold, 'products') }] }
  },
  { can: 'pos_view_reports' },
)

// Figures about orders for the accountants. The service charge counts as a sale, but belongs to no item.

const isLive = sql`pos_orders.status in ${posOrderStatuses.filter(isLiveOrder)}`
/**
 * What the items alone brought in: a total of 670 less 70 tax, 60 service and 30 delivery gives
 * 510.
 */
const net = sql`total - tax_amount - services_amount - delivery_cost`

defineTaxedLines(
  'sales',
  scope => sql<Taxed>`
    select tax_value, ${net} as total_price, tax_amount as total_tax
    from ${posOrders} where ${isLive} and ${scope.branch(posOrders.branch_id)} and ${scope.during(posOrders.created_at)}`,
)

// Uses the net amounts that were spread over the lines at the sale, so reductions on the whole
// order need no further handling here.
defineSoldLines(
  scope => sql<Sold>`
    select line.item_id, pos_orders.created_at as sold_at, line.quantity, line.net_amount as net
    from ${posOrders} join ${posOrderItems} line on line.order_id = pos_orders.id
    where ${isLive} and ${scope.during(posOrders.created_at)}`,
)

defineTradeFigures(scope => salesAndPayments(scope, posOrders, posOrders.total, isLive))
