import { sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import type { ReportScope } from '../../core/report-scope'
import { returnsOfOrders } from '../sales'
import { salesOrderItems as lines } from '../sales/tables'
import { invoiceItems, invoices } from './tables'

// What was returned from orders, through the returns and credit notes of their invoices. For the facts about orders.

const documents = (scope: Pick<ReportScope, 'context'>, order?: PgColumn) => sql`
  ${invoices} back join ${invoices} sale on sale.id = back.reference_id and sale.sales_order_id is not null
  where back.tenant_id = ${scope.context.tenant.id} and not back.is_draft and not back.is_canceled
    and ${order ? sql`sale.sales_order_id = ${order}` : sql`true`}`

const byOrder = (scope: Pick<ReportScope, 'context'>, order?: PgColumn) => sql`
  select sale.sales_order_id as order_id, sum(back.currency_total) as total, sum(back.currency_taxes) as tax,
    sum(back.total_cost) as cost
  from ${documents(scope, order)} group by 1`

/**
 * Few orders have returns, so their lines are read separately for each. Other returned amounts, such as shipping or
 * lines that the order does not have, are divided among the lines by their share.
 */
const byLine = (scope: ReportScope, order?: PgColumn) => {
  const goods = sql`coalesce(item_id::text, name)`
  const own = (column: string) => sql`coalesce(${sql.raw(`goods_${column}`)} * part, 0)`
  const spread = (column: string) =>
    sql`${own(column)} + (${sql.raw(column)} - sum(${own(column)}) over (partition by order_id)) * share as ${sql.raw(column)}`
  return sql`
    select line_id, ${sql.join(['total', 'tax', 'cost'].map(spread), sql`, `)}
    from (
      select line.id as line_id, line.order_id, share, share / nullif(sum(share) over (partition by line.order_id, ${goods}), 0) as part,
        whole.total, whole.tax, whole.cost, ${goods} as goods
      from (${byOrder(scope, order)}) whole, lateral (select * from ${lines} line where line.order_id = whole.order_id offset 0) line
    ) sold left join (
      select back.order_id as goods_order, coalesce(line.item_id::text, line.name) as goods_name,
        sum((line.net_amount + line.net_tax) * back.currency_total / nullif(back.total, 0)) as goods_total,
        sum(line.net_tax * back.currency_total / nullif(back.total, 0)) as goods_tax, sum(line.cost * line.quantity) as goods_cost
      from ${invoiceItems} line join (select back.*, sale.sales_order_id as order_id from ${documents(scope, order)}) back on back.id = line.invoice_id
      group by 1, 2
    ) returned on goods_order = order_id and goods_name = goods`
}

/** Invoices know such goods only by their name, and whoever returns a whole invoice returns all of them. */
const ofLine = (line: SQL) => sql`coalesce((
  select case when sum(back.currency_total) >= max(sale.currency_total) then ${line}.quantity else sum((
    select sum(gone.quantity) from ${invoiceItems} gone
    where gone.invoice_id = back.id and gone.item_id is null and gone.name = ${line}.name)) end
  from ${invoices} back join ${invoices} sale on sale.id = back.reference_id
  where sale.sales_order_id = ${line}.order_id and back.type = 'bounce_invoice' and not back.is_draft and not back.is_canceled), 0)`

returnsOfOrders.provide({ byOrder, byLine, ofLine })
