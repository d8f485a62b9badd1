import { and, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { endOfDay, localTime, now } from '../../core/dates'
import { chosenAs, fact, factDates, factFilters } from '../../core/facts'
import { provided } from '../../core/provided'
import type { ReportScope } from '../../core/report-scope'
import { customerDimensions, ofCustomer, ofTags } from '../customers'
import { customers } from '../customers/tables'
import { ofItem } from '../items'
import { items } from '../items/tables'
import { isPast, stillOwed } from '../payments'
import { scheduledPayments as parts } from '../payments/tables'
import { salesOrderItems as lines, salesOrders as orders } from './tables'

// The facts for the CRM's reports and targets. All amounts are in the company's currency, at the order's exchange rate.

const isPaid = sql`${parts.status} = 'completed'`
const inBase = (amount: SQLWrapper) => sql`(${amount}) * ${parts.currency_rate}`

/** Goods are returned through invoices, which belong to an app further up. */
interface Returns {
  /** Rows with `order_id`, its `total` and `tax` in the order's currency, and the `cost` in the company's. */
  byOrder(scope: Pick<ReportScope, 'context'>): SQL
  /** The same for each line, with `line_id`: of all orders, or of one. */
  byLine(scope: ReportScope, order?: PgColumn): SQL
  /** How much of a line has come back, if it sells something that is no item of the catalog. */
  ofLine(line: SQL): SQL
}
export const returnsOfOrders = provided<Returns>('what has come back of orders')

/**
 * Converts an amount as its share of the order's rounded total, so that a completely returned order leaves no
 * remainder.
 */
const inWorth = (amount: SQL) => sql`(case when ${amount} is null then 0 when ${orders.currency_rate} = 1 then ${amount}
  else coalesce(round(${amount} * ${orders.sales} / nullif(${orders.currency_sales}, 0), 10), 0) end)`

const returned = (columns: string) => {
  const column = (name: string) => sql.raw(columns + name)
  return {
    total: inWorth(column('total')),
    tax: inWorth(column('tax')),
    cost: sql`coalesce(${column('cost')}, 0)`,
  }
}

/**
 * All payments for each order, also those for its invoice, whenever they were made, and everything that was returned.
 */
const withPlan = (scope: ReportScope) => {
  const isLate = sql`not ${isPaid} and ${isPast(parts.pay_at, scope.context)}`
  return sql`left join (
    select ${parts.order_id},
      sum(${parts.amount}) filter (where ${isPaid}) as currency_paid,
      sum(${inBase(parts.amount)}) filter (where ${isPaid}) as paid,
      sum(${inBase(parts.discount)}) filter (where ${isPaid}) as discount,
      sum(${inBase(parts.amount)}) filter (where ${isLate}) as past,
      min(${parts.pay_at}) filter (where ${isLate}) as past_since,
      count(*) filter (where ${isPaid}) as completed,
      count(*) filter (where not ${isPaid}) as pending
    from ${parts} where ${scope.company(parts)} and ${parts.order_id} is not null group by 1) plan on plan.order_id = ${orders.id}
    left join (${returnsOfOrders().byOrder(scope)}) back on back.order_id = ${orders.id}`
}

const back = returned('back.')

/** What one installment still asks for. */
const asked = sql`(case when ${isPaid} or back.total is null then ${parts.amount}
  else ${stillOwed('order_id', sql`${orders.currency_sales} - back.total - coalesce(plan.currency_paid, 0)`)} end)`

/** A fully paid order has no remainder, however its payments were rounded. */
const unlessPaidUp = (amount: SQL) =>
  sql`(case when coalesce(plan.currency_paid, 0) + coalesce(back.total, 0) >= ${orders.currency_sales} then 0 else ${amount} end)`
/** An order that was paid before its goods were returned owes nothing. The customer's credit is on his account. */
const unpaid = sql`greatest(0, ${orders.sales} - ${back.total} - coalesce(plan.paid, 0))`
const due = unlessPaidUp(unpaid)

/** An order becomes overdue when its last payment date, or else its own day, has ended on the caller's clock. */
const dueAt = ({ context }: ReportScope) =>
  endOfDay(context, sql`${localTime(context, sql`coalesce(${orders.pay_ends_at}, ${orders.created_at})`)}::date`)

const overdue = (scope: ReportScope) =>
  unlessPaidUp(sql`greatest(0, least(${unpaid}, case
  when plan.pending > 0 then coalesce(plan.past, 0)
  when ${dueAt(scope)} < ${now(scope.context).toISOString()}::timestamptz then ${unpaid} else 0 end))`)

/** Filters orders and invoices by whether something is due, and by how many payments are completed. */
export const ofPlan = (scope: ReportScope, due: SQL, completed: SQL) =>
  and(
    chosenAs(scope, 'installment_status', sql`(case when ${due} > 0 then 'open' else 'closed' end)`),
    chosenAs(
      scope,
      'sales_installment_type',
      sql`(case when ${completed} > 1 then 'collected_multi_payments' when ${completed} = 1 then 'collected_one_payment' end)`,
    ),
  )

/** Filters by the dates on which installments are due, completed and confirmed. */
export const ofInstallmentDates = (scope: ReportScope) => sql`${scope.during(parts.pay_at, 'pay_date_range')}
  and ${scope.during(parts.completed_at, 'complete_date_range', 'collect_date_range')}
  and ${scope.during(parts.confirmed_at, 'confirm_date_range')}`

/** A completed installment counts on the day of its completion, a pending one on the day when it is due. */
export const paidInPeriod = (scope: ReportScope) =>
  sql`(${isPaid} and ${scope.during(parts.completed_at)} or not ${isPaid} and ${scope.during(parts.pay_at)})`

/**
 * The filters for orders in all facts about sales. The fact must join `salesOrders` and `customers`. The CRM adds
 * filters by action.
 */
export const ofOrder = factFilters<{ call_id: SQLWrapper }>(
  scope => ofCustomer(scope),
  (scope, { call_id }) => ofTags(scope, { customer_id: orders.customer_id, call_id }),
  scope => scope.filtered(orders),
  scope => scope.chosen(orders.payment_type, 'payment_type', 'sales_payment_type'),
  scope => scope.chosen(orders.source),
  scope => scope.chosen(orders.saleable_type),
  scope => ofPlan(scope, due, sql`plan.completed`),
)

let completingCalls: { table: PgTable & { tenant_id: PgColumn }; id: PgColumn; member: PgColumn } | undefined

/**
 * A payment counts for the member whose call completed it. The CRM calls this function to say where calls are stored.
 */
export const creditCallsTo = (calls: NonNullable<typeof completingCalls>) => void (completingCalls = calls)

export interface FactOptions {
  /** Counts records of all periods, as for overdue amounts. */
  anyPeriod?: boolean
  /** The name of the subquery, if a query uses the same fact twice. */
  as?: string
}

const orderDimensions = {
  order_id: orders.id,
  customer_id: orders.customer_id,
  ...customerDimensions,
  source: orders.source,
  payment_type: orders.payment_type,
  subscription_id: orders.subscription_id,
  /** Whether it is the customer's first order. All others are renewals. */
  is_first: sql`(${customers.first_order_id} is not distinct from ${orders.id})`,
}

const lineDimensions = {
  line_id: lines.id,
  item_id: lines.item_id,
  item_name: sql`coalesce(${items.name}, ${lines.name})`,
  item_category_id: items.category_id,
  share: lines.share,
}

const withCustomer = sql`left join ${customers} on ${customers.id} = ${orders.customer_id}`
const withLines = (scope: ReportScope, order: PgColumn) => sql`
  join ${lines} on ${lines.order_id} = ${order} and ${scope.company(lines)} left join ${items} on ${items.id} = ${lines.item_id}`

const withReturned = (scope: ReportScope) =>
  sql`left join (${returnsOfOrders().byLine(scope)}) gone on gone.line_id = ${lines.id}`

/** Nobody earns a commission on goods that came back. `gone` are the returns of the line. */
const commission = sql`(${lines.commission} * greatest(0, 1 - coalesce(${inWorth(sql`(gone.total - gone.tax)`)}
  / nullif((${orders.sales} - ${orders.tax_total}) * ${lines.share}, 0), 0)))`

/** How much of each order a fact counts: the whole order, or with a filter by item only the matching lines. */
const countedPart = (scope: ReportScope) => {
  const wanted = ofItem(scope)
  const sums = sql`
    select ${lines.order_id}, sum(${lines.share}) as share, sum(${lines.cost} * ${lines.quantity}) as cost,
      sum(${lines.quantity}) as quantity
      ${wanted && sql`, sum(${commission}) as commission, sum(gone.total) as gone_total, sum(gone.tax) as gone_tax, sum(gone.cost) as gone_cost`}
    from ${lines} ${
      wanted &&
      sql`join ${orders} on ${orders.id} = ${lines.order_id} left join ${items} on ${items.id} = ${lines.item_id}
        ${withReturned(scope)} where ${wanted}`
    } group by 1`
  return {
    join: sql`${sql.raw(wanted ? 'join' : 'left join')} (${sums}) sold on sold.order_id = ${orders.id}`,
    share: wanted && sql`sold.share`,
    cost: wanted ? sql`(sold.cost + ${orders.extra_cost} * sold.share)` : orders.total_cost,
    gone: wanted ? returned('sold.gone_') : back,
  }
}

/** Without a share, the whole measure. */
const partOf = (measure: SQLWrapper, share?: SQLWrapper) => (share ? sql`((${measure}) * ${share})` : sql`(${measure})`)

interface Counted {
  share?: SQLWrapper
  cost: SQLWrapper
  /** The part that was returned. */
  gone: ReturnType<typeof returned>
}

const saleColumns = (scope: ReportScope, { share, cost, gone }: Counted) => {
  const part = (measure: SQLWrapper) => partOf(measure, share)
  // Few orders have returns, so the subtraction is left out for all others.
  const unlessReturned = (measure: SQL, less: SQL) =>
    sql`(case when back.total is null then ${measure} else ${measure} - ${less} end)`
  const all = part(sql`${orders.sales} - ${orders.tax_total}`)
  const kept = sql`(${part(orders.sales)} - ${gone.total})`
  /** Nothing is owed for returned goods. */
  const owedPart = (measure: SQLWrapper) =>
    share
      ? partOf(
          measure,
          sql`(case when back.total is null then ${share}
          else coalesce(${kept} / nullif(${orders.sales} - ${back.total}, 0), 0) end)`,
        )
      : measure
  return {
    ...orderDimensions,
    ...factDates(scope, orders.created_at),
    member_id: orders.member_id,
    call_id: orders.call_id,
    /** With `anyPeriod`, shows which orders are within the period. */
    is_of_period: sql`(${scope.during(orders.created_at)})`,
    /** As ordered, with tax. */
    sales: part(orders.sales),
    tax: part(orders.tax_total),
    /** With tax. */
    returned: gone.total,
    returned_tax: gone.tax,
    /**
     * Without tax. Returned goods bring no income, so they are subtracted on the day of the order, here and in cost and
     * profit.
     */
    net: unlessReturned(all, sql`(${gone.total} - ${gone.tax})`),
    discount: part(orders.discount_total),
    cost: unlessReturned(sql`${cost}`, gone.cost),
    profit: unlessReturned(sql`(${all} - ${cost})`, sql`(${gone.total} - ${gone.tax} - ${gone.cost})`),
    /** These five are as of today, whenever the money was received. */
    paid: part(sql`coalesce(plan.paid, 0)`),
    payment_discount: part(sql`coalesce(plan.discount, 0)`),
    collection: part(sql`coalesce(plan.paid - plan.discount, 0)`),
    due: owedPart(due),
    overdue: owedPart(overdue(scope)),
    overdue_since: sql`(case when plan.pending > 0 then plan.past_since else ${dueAt(scope)} end)`,
  }
}

const ofSale = (scope: ReportScope, { anyPeriod }: FactOptions) => sql`
  ${scope.company(orders)} and ${scope.member(orders.member_id)} and ${ofOrder(scope, { call_id: orders.call_id })}
  and ${anyPeriod ? sql`true` : scope.during(orders.created_at)}`

/** One row for each order, approved or not. */
export const sales = (scope: ReportScope, options: FactOptions = {}) => {
  const { join, ...counted } = countedPart(scope)
  // Targets ask for the orders of a month: those few are looked up, rather than adding up the lines of all.
  const agreed = sql`(select sum(${lines.commission}) from ${lines} where ${lines.order_id} = ${orders.id})`
  // Few orders have returns. Their lines are read for each of them.
  const earned = sql`(case when back.total is null then ${agreed} else (
    select sum(${commission}) from (${returnsOfOrders().byLine(scope, orders.id)}) gone join ${lines} on ${lines.id} = gone.line_id) end)`
  return fact(
    options.as ?? 'sales',
    {
      ...saleColumns(scope, counted),
      quantity: sql`coalesce(sold.quantity, 0)`,
      commission: sql`coalesce(${counted.share ? sql`sold.commission` : earned}, 0)`,
    },
    sql`${orders} ${withCustomer} ${join} ${withPlan(scope)} where ${ofSale(scope, options)}`,
  )
}

/** One row for each line of an order, including free lines, with its share of the order's measures. */
export const saleLines = (scope: ReportScope, options: FactOptions = {}) =>
  fact(
    options.as ?? 'sale_lines',
    {
      ...saleColumns(scope, {
        share: lines.share,
        cost: sql`(${lines.cost} * ${lines.quantity} + ${orders.extra_cost} * ${lines.share})`,
        gone: returned('gone.'),
      }),
      ...lineDimensions,
      quantity: lines.quantity,
      commission,
    },
    sql`${orders} ${withCustomer} ${withLines(scope, orders.id)} ${withReturned(scope)} ${withPlan(scope)}
      where ${ofSale(scope, options)} and ${ofItem(scope) ?? sql`true`}`,
  )

export interface PaymentOptions extends FactOptions {
  /** The period applies to the day of the sale and not to the payment. The details of collections need that. */
  bySaleDate?: boolean
  /** Payments count for the member of the order, whoever has collected them. */
  bySeller?: boolean
  /** Without pending payments, for reports on received money. */
  completed?: boolean
}

const paymentColumns = (scope: ReportScope, share: SQLWrapper | undefined, { bySeller, completed }: PaymentOptions) => {
  const part = (amount: SQLWrapper, counted = sql`true`) =>
    sql`(case when ${counted} then ${partOf(inBase(amount), share)} else 0 end)`
  const counts = completed ? sql`true` : isPaid
  const money = sql`${parts.amount} - ${parts.discount}`
  return {
    ...orderDimensions,
    ...factDates(scope, completed ? parts.completed_at : sql`coalesce(${parts.completed_at}, ${parts.pay_at})`),
    payment_id: parts.id,
    status: parts.status,
    method: parts.method,
    call_id: parts.call_id,
    pay_at: parts.pay_at,
    completed_at: parts.completed_at,
    confirmed_at: parts.confirmed_at,
    sold_at: orders.created_at,
    order_sales: partOf(orders.sales, share),
    order_call_id: orders.call_id,
    member_id:
      completingCalls && !bySeller ? sql`coalesce(${completingCalls.member}, ${orders.member_id})` : orders.member_id,
    /** The paid or still owed amount. The next four are 0 while the installment is pending. */
    amount: part(asked),
    paid: part(parts.amount, counts),
    payment_discount: part(parts.discount, counts),
    collection: part(money, counts),
    unconfirmed: part(money, sql`${counts} and ${parts.confirmed_at} is null`),
  }
}

const paymentsFrom = (scope: ReportScope, options: PaymentOptions, member: PgColumn | SQL, joined: SQL) => {
  const ownPeriod = options.completed ? scope.during(parts.completed_at) : paidInPeriod(scope)
  const period = options.bySaleDate ? scope.during(orders.created_at) : ownPeriod
  const withCall =
    completingCalls &&
    sql`left join ${completingCalls.table} on ${completingCalls.id} = ${parts.call_id}
      and ${scope.company(completingCalls.table)}`
  return sql`${parts} left join ${orders} on ${orders.id} = ${parts.order_id} and ${scope.company(orders)}
    ${withCustomer} ${joined} ${withCall} ${withPlan(scope)}
    where ${scope.company(parts)} and ${parts.order_id} is not null
      and ${scope.member(member)} and ${ofOrder(scope, { call_id: orders.call_id })}
      and ${options.anyPeriod ? sql`true` : period} and ${ofInstallmentDates(scope)}
      and ${options.completed ? isPaid : sql`${asked} > 0`}`
}

/**
 * One row for each installment of an order, including those that its invoice has taken over. Pending ones count as far
 * as they are still owed after returns.
 */
export const payments = (scope: ReportScope, options: PaymentOptions = {}) => {
  const { join, share } = countedPart(scope)
  const columns = paymentColumns(scope, share, options)
  return fact(options.as ?? 'paid_in', columns, paymentsFrom(scope, options, columns.member_id, join))
}

/** The same, divided among the lines of the order. Use it for collection by item. */
export const paymentLines = (scope: ReportScope, options: PaymentOptions = {}) => {
  const columns = { ...paymentColumns(scope, lines.share, options), ...lineDimensions }
  const source = paymentsFrom(scope, options, columns.member_id, withLines(scope, parts.order_id))
  return fact(options.as ?? 'paid_in_lines', columns, sql`${source} and ${ofItem(scope) ?? sql`true`}`)
}
