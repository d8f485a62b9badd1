import { getTableColumns, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import { localTime } from '../../core/dates'
import { namedColumns } from '../../core/facts'
import { provided } from '../../core/provided'
import type { ReportScope } from '../../core/report-scope'
import { isPast, moneyPaid } from '../payments'
import { scheduledPayments as parts } from '../payments/tables'
import { salesOrders as orders } from './tables'

// What orders have sold, for reports. A query says `from ${soldOrders(scope)}` and then reads `sold`. `orders` are the
// orders as they were placed.

type Asker = Pick<ReportScope, 'context'>

/** Amounts with the names that they have on orders. */
interface Billing {
  /** The invoices, by `id`. */
  invoices: SQL
  /** Their lines, by `invoice_id`. */
  lines: SQL
  /**
   * What has come back of orders, by `order_id`: `currency_total` and all that was `paid` in their currency; `total`,
   * `tax`, `net` and `cost` in the company's.
   */
  returns(scope: Asker): SQL
  /** The same for each line of their invoices, with `line_id`. */
  returnedLines(scope: Asker): SQL
  /** Each return of a line, with `line_id`, the day `returned_at` and the `part` of the line that came back. */
  returnsOfLines(scope: Asker): SQL
  /**
   * Each return that takes back paid money, with `invoice_id`, the day `returned_at`, the `part` of all payments that it takes
   * back, and its `share` in all that returns have taken.
   */
  returnsOfMoney(scope: Asker): SQL
  /** How much of an order's line has come back, if it sells something that is no item of the catalog. */
  returnedOf(line: SQL): SQL
}
/** An invoiced order is worth what its invoice says. Invoices belong to an app further up. */
export const billing = provided<Billing>('what invoices say of orders')

export const isPaid = sql`${parts.status} = 'completed'`
export const inBase = (amount: SQLWrapper) => sql`(${amount}) * ${parts.currency_rate}`

/** What an installment settles without money, but for withheld tax, and how much of that fell away with returned goods. */
const ofDiscount = (amount: SQL) => sql`(case when ${parts.method} = 'deduction_taxes' then 0 else ${amount} end)`
export const discount = ofDiscount(
  sql`(case when ${parts.method} = 'earned_discount' then ${parts.amount} else ${parts.discount} end)`,
)
export const unearnedDiscount = ofDiscount(sql`${parts.unearned}`)

/** What is known of a sold order beside the order's own columns. */
const further = [
  /** After all discounts and before tax. */
  'net',
  /** The day on which it is due where no installment says so. */
  'due_on',
  /** Whether anything came back. Few orders have returns, so all that follows from them is left out for the others. */
  'is_returned',
  /** What came back, in the company's currency. */
  'returned',
  'returned_tax',
  'returned_net',
  'returned_cost',
  /** What the customer keeps, in the order's currency. */
  'kept',
  /** The part of the money that was not paid for returned goods. */
  'part_earned',
  /** All completed payments in the order's currency, whenever they were made. */
  'paid',
  /** The same in the company's currency; what of it was a discount, and what was money. */
  'settled',
  'discounted',
  'received',
  'payments',
  /** What installments still ask for, and which of that is late since when. */
  'planned',
  'late',
  'late_since',
] as const
type Further = (typeof further)[number]

/** The columns of `soldOrders`. Once an order has its invoice, the amounts are those of the invoice. */
export const sold = {
  ...getTableColumns(alias(orders, 'sold')),
  ...(Object.fromEntries(further.map(name => [name, sql`sold.${sql.identifier(name)}`])) as Record<Further, SQL>),
}

/** All payments for each order: those of its invoice, once there is one. */
const payments = (scope: ReportScope) => {
  const isLate = sql`not ${isPaid} and ${isPast(parts.pay_at, scope.context)}`
  return sql`
    select ${parts.order_id}, coalesce(${parts.invoice_id}, 0) as invoice_id,
      sum(${parts.amount}) filter (where ${isPaid}) as paid,
      sum(${inBase(parts.amount)}) filter (where ${isPaid}) as settled,
      sum(${inBase(sql`${discount} - ${unearnedDiscount}`)}) filter (where ${isPaid}) as discounted,
      sum(${inBase(moneyPaid)}) filter (where ${isPaid}) as received,
      count(*) filter (where ${isPaid}) as payments,
      sum(${parts.amount}) filter (where not ${isPaid}) as planned,
      sum(${parts.amount}) filter (where ${isLate}) as late,
      min(${parts.pay_at}) filter (where ${isLate}) as late_since
    from ${parts} where ${scope.company(parts)} and ${parts.order_id} is not null group by 1, 2`
}

/** Follows `from` or `join`. `which` is a condition for the table of orders. */
export const soldOrders = (scope: ReportScope, which = sql`true`) => {
  const { context } = scope
  const columnOf = (table: string) => (name: string) => sql`${sql.identifier(table)}.${sql.identifier(name)}`
  const [billed, back, plan] = ['billed', 'back', 'plan'].map(columnOf)
  const orBilled = (ordered: SQLWrapper, amount: SQLWrapper) =>
    sql`(case when ${orders.invoice_id} is null then ${ordered} else ${amount} end)`
  const amounts = Object.fromEntries(
    (['sales', 'currency_sales', 'currency_rate', 'tax_total', 'discount_total'] as const).map(name => [
      name,
      orBilled(orders[name], billed(name)),
    ]),
  )
  const isReturned = sql`(back.order_id is not null)`
  const kept = sql`(case when ${isReturned} then ${amounts.currency_sales} - ${back('currency_total')} else ${amounts.currency_sales} end)`
  const orNothing = (amount: SQL) => sql`coalesce(${amount}, 0)`
  const known: Record<Further, SQL> = {
    net: orBilled(sql`${orders.sales} - ${orders.tax_total} + ${orders.extra_tax_amount}`, billed('net')),
    due_on: orBilled(
      sql`${localTime(context, sql`coalesce(${orders.pay_ends_at}, ${orders.created_at})`)}::date`,
      sql`coalesce(${billed('due_date')}, ${localTime(context, billed('invoice_date'))}::date)`,
    ),
    is_returned: isReturned,
    returned: orNothing(back('total')),
    returned_tax: orNothing(back('tax')),
    returned_net: orNothing(back('net')),
    returned_cost: orNothing(back('cost')),
    kept,
    part_earned: sql`(case when ${isReturned} then least(1, greatest(0, ${kept}) / nullif(${back('paid')}, 0)) else 1 end)`,
    paid: orNothing(plan('paid')),
    settled: orNothing(plan('settled')),
    discounted: orNothing(plan('discounted')),
    received: orNothing(plan('received')),
    payments: orNothing(plan('payments')),
    planned: orNothing(plan('planned')),
    late: orNothing(plan('late')),
    late_since: plan('late_since'),
  }
  const columns = {
    ...getTableColumns(orders),
    ...amounts,
    total_cost: orBilled(orders.total_cost, sql`${billed('total_cost')} + ${orders.extra_cost}`),
    ...known,
  }
  return sql`(
    select ${namedColumns(columns)} from ${orders}
      left join (${billing().invoices}) billed on billed.id = ${orders.invoice_id} and billed.tenant_id = ${context.tenant.id}
      left join (${payments(scope)}) plan on plan.order_id = ${orders.id} and plan.invoice_id = coalesce(${orders.invoice_id}, 0)
      left join (${billing().returns(scope)}) back on back.order_id = ${orders.id}
    where ${which}) sold`
}

/** The payments of an invoiced order are those of its invoice. What that had no room for is the customer's credit. */
export const isOfSale = sql`(${parts.invoice_id} is not distinct from ${sold.invoice_id})`
