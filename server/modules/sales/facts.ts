import { and, getTableColumns, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { endOfDay, localTime, now } from '../../core/dates'
import { chosenAs, fact, factDates, factFilters, namedColumns } from '../../core/facts'
import { provided } from '../../core/provided'
import type { ReportScope } from '../../core/report-scope'
import { customerDimensions, ofCustomer, ofTags } from '../customers'
import { customers } from '../customers/tables'
import { ofItem } from '../items'
import { items } from '../items/tables'
import { isPast, moneyPaid, stillOwed } from '../payments'
import { scheduledPayments as parts } from '../payments/tables'
import { salesOrderItems, salesOrders as orders } from './tables'

// The facts for the CRM's reports and targets. All amounts are in the company's currency, at the order's exchange rate.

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
  returns(scope: Pick<ReportScope, 'context'>): SQL
  /** The same for each line of their invoices, with `line_id`: of all, or of one. */
  returnedLines(scope: ReportScope, invoice?: SQL): SQL
  /** How much of an order's line has come back, if it sells something that is no item of the catalog. */
  returnedOf(line: SQL): SQL
}
/** An invoiced order is worth what its invoice says. Invoices belong to an app further up. */
export const billing = provided<Billing>('what invoices say of orders')

const isPaid = sql`${parts.status} = 'completed'`
export const inBase = (amount: SQLWrapper) => sql`(${amount}) * ${parts.currency_rate}`

/** The table of orders, with the amounts of their invoices in place of what was ordered. */
export const soldOrders = (scope: ReportScope) => {
  const { context } = scope
  const billed = (name: string) => sql`billed.${sql.identifier(name)}`
  const orBilled = (ordered: SQLWrapper, amount: SQLWrapper) =>
    sql`(case when ${orders.invoice_id} is null then ${ordered} else ${amount} end)`
  const columns: Record<string, SQLWrapper> = {
    ...getTableColumns(orders),
    net: orBilled(sql`${orders.sales} - ${orders.tax_total} + ${orders.extra_tax_amount}`, billed('net')),
    total_cost: orBilled(orders.total_cost, sql`${billed('total_cost')} + ${orders.extra_cost}`),
    due_on: orBilled(
      sql`${localTime(context, sql`coalesce(${orders.pay_ends_at}, ${orders.created_at})`)}::date`,
      sql`coalesce(${billed('due_date')}, ${localTime(context, billed('invoice_date'))}::date)`,
    ),
  }
  for (const name of ['sales', 'currency_sales', 'currency_rate', 'tax_total', 'discount_total'] as const)
    columns[name] = orBilled(orders[name], billed(name))
  return sql`(select ${namedColumns(columns)} from ${orders}
    left join (${billing().invoices}) billed on billed.id = ${orders.invoice_id} and billed.tenant_id = ${context.tenant.id}) sales_orders`
}
const [net, dueOn] = [sql`sales_orders.net`, sql`sales_orders.due_on`]

/**
 * Converts an amount as its share of the rounded total, so that a completely paid order leaves no remainder, whatever
 * rates its payments have.
 */
const inWorth = (amount: SQLWrapper) => sql`(case when ${orders.currency_rate} = 1 then ${amount}
  else coalesce(round((${amount}) * ${orders.sales} / nullif(${orders.currency_sales}, 0), 10), 0) end)`

/** The payments of an invoiced order are those of its invoice. What that had no room for is the customer's credit. */
export const isOfSale = sql`(${parts.invoice_id} is not distinct from ${orders.invoice_id})`

const discount = sql`(case when ${parts.method} = 'deduction_taxes' then 0
  else case when ${parts.method} = 'earned_discount' then ${parts.amount} else ${parts.discount} end - ${parts.unearned} end)`

export const withReturns = (scope: ReportScope) =>
  sql`left join (${billing().returns(scope)}) back on back.order_id = ${orders.id}`

/**
 * All payments for each order, whenever they were made, and everything that was returned: in the order's currency, but for
 * `settled`, `discount` and `money`.
 */
const withPlan = (scope: ReportScope) => {
  const isLate = sql`not ${isPaid} and ${isPast(parts.pay_at, scope.context)}`
  return sql`left join (
    select ${parts.order_id}, coalesce(${parts.invoice_id}, 0) as invoice_id,
      sum(${parts.amount}) filter (where ${isPaid}) as paid,
      sum(${inBase(parts.amount)}) filter (where ${isPaid}) as settled,
      sum(${inBase(discount)}) filter (where ${isPaid}) as discount,
      sum(${inBase(moneyPaid)}) filter (where ${isPaid}) as money,
      sum(${parts.amount}) filter (where not ${isPaid}) as planned,
      sum(${parts.amount}) filter (where ${isLate}) as past,
      min(${parts.pay_at}) filter (where ${isLate}) as past_since,
      count(*) filter (where ${isPaid}) as completed
    from ${parts} where ${scope.company(parts)} and ${parts.order_id} is not null group by 1, 2) plan
      on plan.order_id = ${orders.id} and plan.invoice_id = coalesce(${orders.invoice_id}, 0)
    ${withReturns(scope)}`
}

const returned = (columns: string) => {
  const column = (name: string) => sql`coalesce(${sql.raw(columns + name)}, 0)`
  return { total: column('total'), tax: column('tax'), net: column('net'), cost: column('cost') }
}
const back = returned('back.')

/** What the customer keeps, in the order's currency. */
export const kept = sql`(case when back.order_id is null then ${orders.currency_sales}
  else ${orders.currency_sales} - back.currency_total end)`
const paid = sql`coalesce(plan.paid, 0)`

/** What one installment still asks for. */
const asked = sql`(case when ${isPaid} then ${parts.amount} when not ${isOfSale} then 0 when back.order_id is null then ${parts.amount}
  else ${stillOwed('invoice_id', sql`${kept} - ${paid}`)} end)`

/**
 * An amount of what an order leaves to pay. An order that was paid before its goods were returned owes nothing: the
 * customer's credit is on his account. Most orders are paid, and for those nothing more is worked out.
 */
const owed = (amount: (left: SQL) => SQL) =>
  sql`(case when ${kept} <= ${paid} then 0 else ${inWorth(amount(sql`(${kept} - ${paid})`))} end)`
const due = owed(left => left)

/** Money that was paid for goods that came back was not earned. */
export const staying = (amount: SQLWrapper) =>
  sql`(case when back.order_id is null then ${amount} else ${amount} * least(1, greatest(0, ${kept}) / nullif(back.paid, 0)) end)`

/** An order becomes overdue when its last payment date, or else its own day, has ended on the caller's clock. */
const dueAt = ({ context }: ReportScope) => endOfDay(context, dueOn)

/** What no installment asks for is due on the order's own day. */
const overdue = (scope: ReportScope) =>
  owed(left => {
    const unplanned = sql`${left} - coalesce(plan.planned, 0)`
    const isLate = sql`${dueAt(scope)} < ${now(scope.context).toISOString()}::timestamptz`
    return sql`least(${left}, coalesce(plan.past, 0) + case when ${isLate} then greatest(0, ${unplanned}) else 0 end)`
  })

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

const line = (name: string) => sql`line.${sql.identifier(name)}`
const withCustomer = sql`left join ${customers} on ${customers.id} = ${orders.customer_id}`

/** The lines of all orders, and of all invoices for orders. */
const allLines = () => sql`(
  select tenant_id, id, order_id, null::int as invoice_id, position, item_id, name, quantity, net_amount, net_tax,
    round(cost * quantity, 4) as cost, commission, share
  from ${salesOrderItems} union all ${billing().lines}) line`
/** An invoiced order has sold what its invoice says. */
const isSold = sql`line.order_id = ${orders.id}
  and case when ${orders.invoice_id} is null then line.invoice_id is null else line.invoice_id = ${orders.invoice_id} end`

/**
 * A line's part of what includes tax, as the total, its payments and what is due. If an invoice charges nothing but
 * shipping, that stands with its first line.
 */
const share = sql`(case when line.invoice_id is null then line.share
  else coalesce((line.net_amount + line.net_tax) / nullif(${net} + ${orders.tax_total}, 0), (line.position = 0)::int) end)`

const withLines = (scope: ReportScope) => sql`
  join ${allLines()} on ${isSold} and line.tenant_id = ${scope.context.tenant.id}
  left join ${items} on ${items.id} = line.item_id
  left join (${billing().returnedLines(scope)}) gone on gone.line_id = line.id and line.invoice_id is not null`

const lineDimensions = {
  item_id: line('item_id'),
  item_name: sql`coalesce(${items.name}, line.name)`,
  item_category_id: items.category_id,
  share,
}

/** Nobody earns a commission on goods that came back. `gone` are the returns of the line. */
const commission = sql`(case when gone.line_id is null then line.commission
  else line.commission * greatest(0, 1 - coalesce(gone.net / nullif(line.net_amount, 0), 0)) end)`

/** What a fact counts of an order: all of it, or some of its lines. */
interface Counted {
  /** The part of what includes tax. */
  share?: SQLWrapper
  net: SQLWrapper
  tax: SQLWrapper
  cost: SQLWrapper
  /** What came back of it. */
  gone: ReturnType<typeof returned>
}

const countedLine = {
  share,
  net: line('net_amount'),
  tax: line('net_tax'),
  cost: sql`(line.cost + ${orders.extra_cost} * ${share})`,
  gone: returned('gone.'),
}

/** With a filter by item, an order counts as far as its lines match. */
const countedPart = (scope: ReportScope): Counted & { join: SQL; commission?: SQL } => {
  const wanted = ofItem(scope)
  if (!wanted) {
    const join = sql`left join (select order_id, coalesce(invoice_id, 0) as invoice_id, sum(quantity) as quantity from ${allLines()} group by 1, 2) line
      on line.order_id = ${orders.id} and line.invoice_id = coalesce(${orders.invoice_id}, 0)`
    return { join, net, tax: orders.tax_total, cost: orders.total_cost, gone: back }
  }
  const { gone, ...own } = countedLine
  const added: Record<string, SQL> = { ...own, quantity: line('quantity'), commission }
  for (const [name, amount] of Object.entries(gone)) added[`gone_${name}`] = amount
  for (const [name, amount] of Object.entries(added)) added[name] = sql`sum(${amount})`
  return {
    join: sql`join (select ${orders.id} as order_id, ${namedColumns(added)}
      from ${soldOrders(scope)} ${withLines(scope)} where ${wanted} group by 1) line on line.order_id = ${orders.id}`,
    share: line('share'),
    net: line('net'),
    tax: line('tax'),
    cost: line('cost'),
    commission: line('commission'),
    gone: returned('line.gone_'),
  }
}

/** Without a share, the whole measure. */
const partOf = (measure: SQLWrapper, share?: SQLWrapper) => (share ? sql`((${measure}) * ${share})` : sql`(${measure})`)

const saleColumns = (scope: ReportScope, { share, net, tax, cost, gone }: Counted) => {
  const part = (measure: SQLWrapper) => partOf(measure, share)
  // Few orders have returns, so the subtraction is left out for all others.
  const unlessReturned = (measure: SQLWrapper, less: SQL) =>
    sql`(case when back.order_id is null then ${measure} else ${measure} - ${less} end)`
  /** Nothing is owed for returned goods. */
  const owedPart = (measure: SQLWrapper) =>
    share
      ? partOf(
          measure,
          sql`(case when back.order_id is null then ${share}
          else coalesce((${part(orders.sales)} - ${gone.total}) / nullif(${orders.sales} - ${back.total}, 0), 0) end)`,
        )
      : measure
  return {
    ...orderDimensions,
    ...factDates(scope, orders.created_at),
    member_id: orders.member_id,
    call_id: orders.call_id,
    /** With `anyPeriod`, shows which orders are within the period. */
    is_of_period: sql`(${scope.during(orders.created_at)})`,
    /** With tax. */
    sales: part(orders.sales),
    tax: sql`(${tax})`,
    /** With tax. */
    returned: gone.total,
    returned_tax: gone.tax,
    /**
     * Without tax. Returned goods bring no income, so they are subtracted on the day of the order, here and in cost and
     * profit.
     */
    net: unlessReturned(net, gone.net),
    discount: part(orders.discount_total),
    cost: unlessReturned(cost, gone.cost),
    profit: unlessReturned(sql`(${net} - ${cost})`, sql`(${gone.net} - ${gone.cost})`),
    /** These five are as of today, whenever the money was received. */
    paid: part(sql`coalesce(plan.settled, 0)`),
    payment_discount: part(sql`coalesce(plan.discount, 0)`),
    collection: part(sql`coalesce(${staying(sql`plan.money`)}, 0)`),
    due: owedPart(due),
    overdue: owedPart(overdue(scope)),
    overdue_since: sql`(case when plan.past > 0 then plan.past_since else ${dueAt(scope)} end)`,
  }
}

const ofSale = (scope: ReportScope, { anyPeriod }: FactOptions) => sql`
  ${scope.company(orders)} and ${scope.member(orders.member_id)} and ${ofOrder(scope, { call_id: orders.call_id })}
  and ${anyPeriod ? sql`true` : scope.during(orders.created_at)}`

/** One row for each order, approved or not. */
export const sales = (scope: ReportScope, options: FactOptions = {}) => {
  const { join, commission: ofPart, ...counted } = countedPart(scope)
  // Targets ask for the orders of a month: those few are looked up, rather than adding up the lines of all. Few orders have
  // returns, so their lines are read for each of them.
  const earned = sql`(case when back.order_id is null then (select sum(commission) from ${allLines()} where ${isSold})
    else (select sum(${commission}) from (${billing().returnedLines(scope, sql`${orders.invoice_id}`)}) gone
      join (${billing().lines}) line on line.id = gone.line_id) end)`
  return fact(
    options.as ?? 'sales',
    {
      ...saleColumns(scope, counted),
      quantity: sql`coalesce(line.quantity, 0)`,
      commission: sql`coalesce(${ofPart ?? earned}, 0)`,
    },
    sql`${soldOrders(scope)} ${withCustomer} ${join} ${withPlan(scope)} where ${ofSale(scope, options)}`,
  )
}

/** One row for each line of an order or of its invoice, including free lines, with its share of the order's measures. */
export const saleLines = (scope: ReportScope, options: FactOptions = {}) =>
  fact(
    options.as ?? 'sale_lines',
    { ...saleColumns(scope, countedLine), ...lineDimensions, quantity: line('quantity'), commission },
    sql`${soldOrders(scope)} ${withCustomer} ${withLines(scope)} ${withPlan(scope)}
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
    payment_discount: part(discount, sql`${counts} and ${isOfSale}`),
    collection: part(staying(moneyPaid), sql`${counts} and ${isOfSale}`),
    /** Money that nobody has confirmed, also if it was given back since. */
    unconfirmed: part(moneyPaid, sql`${counts} and ${parts.confirmed_at} is null`),
  }
}

const paymentsFrom = (scope: ReportScope, options: PaymentOptions, member: PgColumn | SQL, joined: SQL) => {
  const ownPeriod = options.completed ? scope.during(parts.completed_at) : paidInPeriod(scope)
  const period = options.bySaleDate ? scope.during(orders.created_at) : ownPeriod
  const withCall =
    completingCalls &&
    sql`left join ${completingCalls.table} on ${completingCalls.id} = ${parts.call_id}
      and ${scope.company(completingCalls.table)}`
  return sql`${parts} join ${soldOrders(scope)} on ${orders.id} = ${parts.order_id} and ${scope.company(orders)}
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
  const columns = { ...paymentColumns(scope, share, options), ...lineDimensions }
  const source = paymentsFrom(scope, options, columns.member_id, withLines(scope))
  return fact(options.as ?? 'paid_in_lines', columns, sql`${source} and ${ofItem(scope) ?? sql`true`}`)
}
