/*
 * Measures how fast sales reports add up their facts over a large company. It fills the tables
 * with plain SQL, then times sums by referral, by item and by month, each read as the owner
 * through a report scope.
 */
import { modelClass } from '@contract/models'
import { sql, type SQL } from 'drizzle-orm'
import { asOwner } from '../../core/callers'
import { reportScope, type ReportScope } from '../../core/report-scope'
import { defineBench } from '../../testing/bench'
import { payments, saleLines, sales } from './facts'

export default defineBench(async ({ fill, figure, ...company }) => {
  const order = modelClass.salesOrder
  // The order matters, as each statement builds on rows of the one before. `n % 500` is subtracted
  // from the highest customer id, which gives each of the 500 buyers 40 orders. The series from 0
  // to 1 doubles the 20,000 orders into 40,000 lines and as many installments.
  await fill(
    sql`insert into customers (company_name, country_code, referral)
      select 'Buyer ' || n, 'EG', 'Source ' || n % 20 from generate_series(1, 500) n`,
    sql`insert into sales_orders (number, branch_id, customer_id, currency, currency_rate, currency_sales, sales)
      select n, (select min(id) from branches), (select max(id) from customers) - n % 500, 'EGP', 1, 200, 200
      from generate_series(1, 20000) n`,
    sql`insert into sales_order_items (order_id, position, name, quantity, currency_rate, share)
      select id, n, 'Line ' || id % 50, 1, 1, 0.5 from sales_orders, generate_series(0, 1) n`,
    sql`insert into scheduled_payments
        (payable_type, entered_on, payable_id, order_id, branch_id, pay_at, amount, currency, currency_rate)
      select ${order}, ${order}, id, id, branch_id, now(), 100, 'EGP', 1 from sales_orders, generate_series(0, 1)`,
  )

  // `group by 1` refers to the first column, which is `by`.
  const sum = (fact: SQL, by: SQL, measure: SQL) => sql`select ${by}, sum(${measure}) from ${fact} group by 1`
  // Returns a function, so the query doesn't run until it is called.
  const grouped = (query: (scope: ReportScope) => SQL) => () =>
    asOwner(company, context => context.db.execute(query(reportScope(context, []))))
  // The same grouping straight from the tables, without the report's facts, to compare both
  // measures with.
  const baseline = sql`select referral, sum(sales) from sales_orders join customers on customers.id = customer_id group by 1`

  for (const measure of ['sales', 'due'] as const) {
    const byReferral = grouped(scope => sum(sales(scope), sales(scope).referral, sales(scope)[measure]))
    await figure(`Of 20,000 orders: ${measure} by referral`, byReferral, { baseline })
  }
  await figure(
    'Of their 40,000 lines: profit by item',
    grouped(scope => sum(saleLines(scope), saleLines(scope).item_name, saleLines(scope).profit)),
  )
  await figure(
    'Of their 40,000 installments: amount by month',
    grouped(scope => sum(payments(scope), payments(scope).month, payments(scope).amount)),
  )
})
