import { sql, type SQL } from 'drizzle-orm'
import type { ReportScope } from '../../core/report-scope'
import { scheduledPayments } from '../payments/tables'
import { billing } from '../sales'
import { net } from './sums'
import { invoiceItems, invoices } from './tables'

// What invoices say of their orders, and what came back of these through returns and credit notes. For the facts about
// orders.

const totals = sql`
  select tenant_id, id, total as sales, currency_total as currency_sales, currency_rate, taxes as tax_total, ${net} as net,
    discount + total_discount_amount as discount_total, total_cost, due_date, invoice_date
  from ${invoices}`

const lines = sql`
  select tenant_id, id, order_id, invoice_id, position, item_id, name, quantity, net_amount, net_tax, round(cost * quantity, 4),
    commission, null::numeric
  from ${invoiceItems}`

/** Follows the invoices in a query: those that take something back of an order. */
const thatReturn = ({ context }: Pick<ReportScope, 'context'>) => sql`
  join ${invoices} sale on sale.id = invoices.reference_id and sale.sales_order_id is not null
  where invoices.tenant_id = ${context.tenant.id} and not invoices.is_draft and not invoices.is_canceled`

const returns = (scope: Pick<ReportScope, 'context'>) => sql`
  select sale.sales_order_id as order_id, sum(invoices.currency_total) as currency_total, sum(invoices.total) as total,
    sum(invoices.taxes) as tax, sum(${net}) as net, sum(invoices.total_cost) as cost,
    (select sum(amount) from ${scheduledPayments} part where part.invoice_id = max(sale.id) and part.status = 'completed') as paid
  from ${invoices} ${thatReturn(scope)} group by 1`

/**
 * Few orders have returns, so their lines are read separately for each. What names no line is divided among all that have
 * sold the same, by their share. Other returned amounts, such as shipping, are divided among all lines.
 */
const returnedLines = (scope: ReportScope, invoice = sql`sale.id`) => {
  const goods = sql`coalesce(item_id::text, name)`
  const amounts = {
    total: sql`(line.net_amount + line.net_tax)`,
    tax: sql`line.net_tax`,
    net: sql`line.net_amount`,
    cost: sql`round(line.cost * line.quantity, 4)`,
  }
  const each = (write: (column: string, amount: SQL) => SQL) =>
    sql.join(
      Object.entries(amounts).map(([column, amount]) => write(column, amount)),
      sql`, `,
    )
  const partOf = (group: SQL, amount: SQL) =>
    sql`coalesce(${amount} / nullif(sum(${amount}) over (partition by ${group}), 0), 1.0 / count(*) over (partition by ${group}))`
  const spread = (column: string) => {
    const own = sql.raw(`(coalesce(line_${column}, 0) + coalesce(goods_${column} * part_${column}, 0))`)
    return sql`${own} + (${sql.raw(column)} - sum(${own}) over (partition by sale_id)) * share as ${sql.raw(column)}`
  }
  const back = (prefix: string, by: SQL, where: SQL) => sql`
    select sale.id as ${sql.raw(`${prefix}_sale`)}, ${by} as ${sql.raw(`${prefix}_name`)},
      ${each((column, amount) => sql`sum(${amount}) as ${sql.raw(`${prefix}_${column}`)}`)}
    from ${invoiceItems} line join ${invoices} on invoices.id = line.invoice_id ${thatReturn(scope)} and sale.id = ${invoice} and ${where}
    group by 1, 2`
  // Each line has one row. Saying so lets the database leave out the returns where no report asks for them.
  return sql`
    select distinct on (line_id) line_id, ${each(spread)}
    from (
      select line.id as line_id, sale_id, whole.total, whole.tax, whole.net, whole.cost, ${goods} as goods,
        ${partOf(sql`sale_id`, amounts.total)} as share,
        ${each((column, amount) => sql`${partOf(sql`sale_id, ${goods}`, amount)} as ${sql.raw(`part_${column}`)}`)}
      from (
        select sale.id as sale_id, sum(invoices.total) as total, sum(invoices.taxes) as tax, sum(${net}) as net,
          sum(invoices.total_cost) as cost
        from ${invoices} ${thatReturn(scope)} and sale.id = ${invoice} group by 1
      ) whole, lateral (select * from ${invoiceItems} line where line.invoice_id = sale_id offset 0) line
    ) sold
    left join (${back('line', sql`line.sale_line_id`, sql`line.sale_line_id is not null`)}) named on line_name = line_id
    left join (${back('goods', sql`coalesce(line.item_id::text, line.name)`, sql`line.sale_line_id is null`)}) others
      on goods_sale = sale_id and goods_name = goods`
}

/**
 * What names no line of its invoice counts by its name, and whoever returns a whole invoice returns all that it has sold.
 */
const returnedOf = (line: SQL) => {
  const valid = sql`not back.is_draft and not back.is_canceled`
  return sql`(coalesce((
    -- The few lines that bill this one come first, not all that ever came back.
    select sum(returned.quantity) from ${invoiceItems} sold, lateral (
      select sum(gone.quantity) as quantity from ${invoiceItems} gone join ${invoices} back on back.id = gone.invoice_id and ${valid}
      where gone.sale_line_id = sold.id and not gone.is_price_only) returned
    where sold.order_line_id = ${line}.id), 0) + coalesce((
    select case when sum(back.currency_total) >= max(sale.currency_total) then ${line}.quantity else sum((
      select sum(gone.quantity) from ${invoiceItems} gone
      where gone.invoice_id = back.id and gone.sale_line_id is null and gone.item_id is null and gone.name = ${line}.name)) end
    from ${invoices} back join ${invoices} sale on sale.id = back.reference_id
    where sale.sales_order_id = ${line}.order_id and back.type = 'bounce_invoice' and ${valid}), 0))`
}

billing.provide({ invoices: totals, lines, returns, returnedLines, returnedOf })
