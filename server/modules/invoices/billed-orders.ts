import { sql, type SQL } from 'drizzle-orm'
import type { ReportScope } from '../../core/report-scope'
import { scheduledPayments } from '../payments/tables'
import { billing } from '../sales'
import { net } from './sums'
import { invoiceItems, invoices } from './tables'

// What invoices say of their orders, and what came back of these through returns and credit notes. For the facts about
// orders.

type Asker = Pick<ReportScope, 'context'>

const totals = sql`
  select tenant_id, id, total as sales, currency_total as currency_sales, currency_rate, taxes as tax_total, ${net} as net,
    discount + total_discount_amount as discount_total, total_cost, due_date, invoice_date
  from ${invoices}`

const lines = sql`
  select tenant_id, id, order_id, invoice_id, position, item_id, name, quantity, net_amount, net_tax, round(cost * quantity, 4),
    commission, null::numeric
  from ${invoiceItems}`

/** Follows the invoices in a query: those that take something back of an order. */
const thatReturn = ({ context }: Asker) => sql`
  join ${invoices} sale on sale.id = invoices.reference_id and sale.sales_order_id is not null
  where invoices.tenant_id = ${context.tenant.id} and not invoices.is_draft and not invoices.is_canceled`

const returns = (scope: Asker) => sql`
  select sale.sales_order_id as order_id, sum(invoices.currency_total) as currency_total, sum(invoices.total) as total,
    sum(invoices.taxes) as tax, sum(${net}) as net, sum(invoices.total_cost) as cost,
    (select sum(amount) from ${scheduledPayments} part where part.invoice_id = max(sale.id) and part.status = 'completed') as paid
  from ${invoices} ${thatReturn(scope)} group by 1`

/** Whatever is paid for an invoice beyond what its customer keeps was taken back by its returns, by one after the other. */
const returnsOfMoney = (scope: Asker) => sql`
  select *, part / sum(part) over (partition by invoice_id) as share
  from (
    select invoice_id, returned_at, upto - lag(upto, 1, 0) over (partition by invoice_id order by returned_at, id) as part
    from (
      select sale.id as invoice_id, invoices.id, invoices.invoice_date as returned_at,
        1 - least(1, greatest(0, sale.currency_total - sum(invoices.currency_total) over earlier) / nullif(paid, 0)) as upto
      from ${invoices} join lateral (
        select sum(amount) as paid from ${scheduledPayments} part where part.invoice_id = invoices.reference_id and part.status = 'completed'
      ) payments on paid > 0 ${thatReturn(scope)}
      window earlier as (partition by sale.id order by invoices.invoice_date, invoices.id)
    ) taken
  ) returns where part > 0`

/**
 * What came back of each line, by sales or by single returns (`each`). Few orders have returns, so their lines are read
 * separately for each. What names no line is divided among all that have sold the same, by their share. Other returned
 * amounts, such as shipping, are divided among all lines.
 */
const returnedBy = (scope: Asker, each: SQL, key: SQL) => {
  const goods = sql`coalesce(item_id::text, name)`
  const amounts = {
    total: sql`(line.net_amount + line.net_tax)`,
    tax: sql`line.net_tax`,
    net: sql`line.net_amount`,
    cost: sql`round(line.cost * line.quantity, 4)`,
  }
  const ofEach = (write: (column: string, amount: SQL) => SQL) =>
    sql.join(
      Object.entries(amounts).map(([column, amount]) => write(column, amount)),
      sql`, `,
    )
  const partOf = (group: SQL, amount: SQL) =>
    sql`coalesce(${amount} / nullif(sum(${amount}) over (partition by ${group}), 0), 1.0 / count(*) over (partition by ${group}))`
  const spread = (column: string) => {
    const own = sql.raw(`(coalesce(line_${column}, 0) + coalesce(goods_${column} * part_${column}, 0))`)
    return sql`${own} + (${sql.raw(column)} - sum(${own}) over (partition by back_id)) * share as ${sql.raw(column)}`
  }
  const back = (prefix: string, by: SQL, where: SQL) => sql`
    select ${each} as ${sql.raw(`${prefix}_back`)}, ${by} as ${sql.raw(`${prefix}_name`)},
      ${ofEach((column, amount) => sql`sum(${amount}) as ${sql.raw(`${prefix}_${column}`)}`)}
    from ${invoiceItems} line join ${invoices} on invoices.id = line.invoice_id ${thatReturn(scope)} and ${where}
    group by 1, 2`
  // Each line has one row. Saying so lets the database leave out the returns where no report asks for them.
  return sql`
    select distinct on (${key}) line_id, back_id, returned_at, goods_worth, ${ofEach(spread)}
    from (
      select line.id as line_id, back_id, returned_at, line.net_amount as goods_worth, whole.total, whole.tax, whole.net, whole.cost, ${goods} as goods,
        ${partOf(sql`back_id`, amounts.total)} as share,
        ${ofEach((column, amount) => sql`${partOf(sql`back_id, ${goods}`, amount)} as ${sql.raw(`part_${column}`)}`)}
      from (
        select ${each} as back_id, max(sale.id) as sale_id, max(invoices.invoice_date) as returned_at, sum(invoices.total) as total, sum(invoices.taxes) as tax, sum(${net}) as net,
          sum(invoices.total_cost) as cost
        from ${invoices} ${thatReturn(scope)} group by 1
      ) whole, lateral (select * from ${invoiceItems} line where line.invoice_id = sale_id offset 0) line
    ) sold
    left join (${back('line', sql`line.sale_line_id`, sql`line.sale_line_id is not null`)}) named on line_back = back_id and line_name = line_id
    left join (${back('goods', sql`coalesce(line.item_id::text, line.name)`, sql`line.sale_line_id is null`)}) others
      on goods_back = back_id and goods_name = goods`
}

const returnedLines = (scope: Asker) => returnedBy(scope, sql`sale.id`, sql`line_id`)

/** Together they are never more than the line. */
const returnsOfLines = (scope: Asker) => sql`
  select line_id, returned_at, least(1, upto / nullif(goods_worth, 0)) - least(1, (upto - net) / nullif(goods_worth, 0)) as part
  from (
    select *, sum(net) over (partition by line_id order by returned_at, back_id) as upto
    from (${returnedBy(scope, sql`${invoices.id}`, sql`line_id, back_id`)}) each_time
  ) returns`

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

billing.provide({ invoices: totals, lines, returns, returnedLines, returnsOfLines, returnsOfMoney, returnedOf })
