import { and, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import { alias, type PgColumn, type PgTable } from 'drizzle-orm/pg-core'
import { endOfDay, now } from '../../core/dates'
import { chosenAs, fact, factDates, factFilters, namedColumns } from '../../core/facts'
import type { ReportScope } from '../../core/report-scope'
import { customerDimensions, ofCustomer, ofTags } from '../customers'
import { customers } from '../customers/tables'
import { ofItem } from '../items'
import { items } from '../items/tables'
import { moneyPaid, stillOwed } from '../payments'
import { scheduledPayments as parts } from '../payments/tables'
import { billing, discount, inBase, isOfSale, isPaid, sold, soldOrders, unearnedDiscount } from './order-worth'
import { salesOrderItems, salesOrders as orders } from './tables'

// The facts for the CRM's reports and targets. All amounts are in the company's currency, at the order's exchange rate.

/**
 * Converts an amount as its share of the rounded total, so that a completely paid order leaves no remainder, whatever
 * rates its payments have.
 */
const inWorth = (amount: SQLWrapper) => sql`(case when ${sold.currency_rate} = 1 then ${amount}
  else coalesce(round((${amount}) * ${sold.sales} / nullif(${sold.currency_sales}, 0), 10), 0) end)`

const left = sql`(${sold.kept} - ${sold.paid})`

/** What one installment still asks for. */
const asked = sql`(case when ${isPaid} then ${parts.amount} when not ${isOfSale} then 0 when not ${sold.is_returned} then ${parts.amount}
  else ${stillOwed('invoice_id', left)} end)`

/**
 * An amount of what an order leaves to pay. An order that was paid before its goods were returned owes nothing: the
 * customer's credit is on his account. Most orders are paid, and for those nothing more is worked out.
 */
const owed = (amount: SQL) => sql`(case when ${sold.kept} <= ${sold.paid} then 0 else ${inWorth(amount)} end)`
const due = owed(left)

/** An order becomes overdue when its last payment date, or else its own day, has ended on the caller's clock. */
const dueAt = ({ context }: ReportScope) => endOfDay(context, sold.due_on)

/** What no installment asks for is due on the order's own day. */
const overdue = (scope: ReportScope) => {
  const isLate = sql`${dueAt(scope)} < ${now(scope.context).toISOString()}::timestamptz`
  return owed(
    sql`least(${left}, ${sold.late} + case when ${isLate} then greatest(0, ${left} - ${sold.planned}) else 0 end)`,
  )
}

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
export const ofInstallmentDates = (scope: ReportScope, completedAt: PgColumn = parts.completed_at) => sql`
  ${scope.during(parts.pay_at, 'pay_date_range')}
  and ${scope.during(completedAt, 'complete_date_range', 'collect_date_range')}
  and ${scope.during(parts.confirmed_at, 'confirm_date_range')}`

/** A completed installment counts on the day of its completion, a pending one on the day when it is due. */
export const paidInPeriod = (scope: ReportScope) =>
  sql`(${isPaid} and ${scope.during(parts.completed_at)} or not ${isPaid} and ${scope.during(parts.pay_at)})`

/** The filters for orders in all facts about sales. The fact must join `customers`. The CRM adds filters by action. */
export const ofOrder = factFilters<{ call_id: SQLWrapper }>(
  scope => ofCustomer(scope),
  (scope, { call_id }) => ofTags(scope, { customer_id: sold.customer_id, call_id }),
  scope => scope.chosen(sold.payment_type, 'payment_type', 'sales_payment_type'),
  scope => scope.chosen(sold.source),
  scope => scope.chosen(sold.saleable_type),
  scope => ofPlan(scope, due, sold.payments),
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
  order_id: sold.id,
  customer_id: sold.customer_id,
  ...customerDimensions,
  source: sold.source,
  payment_type: sold.payment_type,
  subscription_id: sold.subscription_id,
  /** Whether it is the customer's first order. All others are renewals. */
  is_first: sql`(${customers.first_order_id} is not distinct from ${sold.id})`,
}

/** The sold orders that the caller may see, with their customers. */
const ordersFor = (scope: ReportScope) => soldOrders(scope, scope.filtered(orders))
const withCustomer = sql`left join ${customers} on ${customers.id} = ${sold.customer_id}`

const line = (name: string) => sql`line.${sql.identifier(name)}`

/** The lines of all orders, and of all invoices for orders. */
const allLines = () => sql`(
  select tenant_id, id, order_id, null::int as invoice_id, position, item_id, name, quantity, net_amount, net_tax,
    round(cost * quantity, 4) as cost, commission, share
  from ${salesOrderItems} union all ${billing().lines}) line`

/**
 * A line's part of what includes tax, as the total, its payments and what is due. If an invoice charges nothing but
 * shipping, that stands with its first line.
 */
const share = sql`(case when line.invoice_id is null then line.share
  else coalesce((line.net_amount + line.net_tax) / nullif(${sold.net} + ${sold.tax_total}, 0), (line.position = 0)::int) end)`

/** An invoiced order has sold what its invoice says. */
const isSold = sql`line.order_id = ${sold.id}
  and case when ${sold.invoice_id} is null then line.invoice_id is null else line.invoice_id = ${sold.invoice_id} end`

/** The lines of each order. */
const withLines = (scope: ReportScope) => sql`
  join ${allLines()} on ${isSold} and line.tenant_id = ${scope.context.tenant.id}
  left join ${items} on ${items.id} = line.item_id`

/** What came back of each line. */
const withReturns = (scope: ReportScope) =>
  sql`left join (${billing().returnedLines(scope)}) gone on gone.line_id = line.id and line.invoice_id is not null`

const lineDimensions = {
  item_id: line('item_id'),
  item_name: sql`coalesce(${items.name}, line.name)`,
  item_category_id: items.category_id,
  share,
}

/** What a fact counts of an order: all of it, or some of its lines. */
interface Counted {
  /** The part of what includes tax. */
  share?: SQLWrapper
  net: SQLWrapper
  tax: SQLWrapper
  cost: SQLWrapper
  /** What came back of it. */
  gone: Record<'total' | 'tax' | 'net' | 'cost', SQL>
}

const countedLine = {
  share,
  net: line('net_amount'),
  tax: line('net_tax'),
  cost: sql`(line.cost + ${sold.extra_cost} * ${share})`,
  gone: {
    total: sql`coalesce(gone.total, 0)`,
    tax: sql`coalesce(gone.tax, 0)`,
    net: sql`coalesce(gone.net, 0)`,
    cost: sql`coalesce(gone.cost, 0)`,
  },
}

/** With a filter by item, an order counts as far as its lines match. Each order has one row of `chosen`. */
const countedPart = (scope: ReportScope): Counted & { join: SQL } => {
  const wanted = ofItem(scope)
  if (!wanted) {
    const join = sql`left join (select order_id, coalesce(invoice_id, 0) as invoice_id, sum(quantity) as quantity from ${allLines()} group by 1, 2) chosen
      on chosen.order_id = ${sold.id} and chosen.invoice_id = coalesce(${sold.invoice_id}, 0)`
    const { returned: total, returned_tax, returned_net, returned_cost } = sold
    const gone = { total, tax: returned_tax, net: returned_net, cost: returned_cost }
    return { join, net: sold.net, tax: sold.tax_total, cost: sold.total_cost, gone }
  }
  const { gone, ...own } = countedLine
  const added: Record<string, SQL> = { ...own, quantity: line('quantity') }
  for (const [name, amount] of Object.entries(gone)) added[`gone_${name}`] = amount
  for (const [name, amount] of Object.entries(added)) added[name] = sql`sum(${amount})`
  const chosen = (name: string) => sql`chosen.${sql.identifier(name)}`
  return {
    join: sql`join (select ${sold.id} as order_id, ${namedColumns(added)}
      from ${ordersFor(scope)} ${withLines(scope)} ${withReturns(scope)} where ${wanted} group by 1) chosen on chosen.order_id = ${sold.id}`,
    share: chosen('share'),
    net: chosen('net'),
    tax: chosen('tax'),
    cost: chosen('cost'),
    gone: {
      total: chosen('gone_total'),
      tax: chosen('gone_tax'),
      net: chosen('gone_net'),
      cost: chosen('gone_cost'),
    },
  }
}

/** Without a share, the whole measure. */
const partOf = (measure: SQLWrapper, share?: SQLWrapper) => (share ? sql`((${measure}) * ${share})` : sql`(${measure})`)

const saleColumns = (scope: ReportScope, { share, net, tax, cost, gone }: Counted) => {
  const part = (measure: SQLWrapper) => partOf(measure, share)
  const unlessReturned = (measure: SQLWrapper, less: SQL) =>
    sql`(case when ${sold.is_returned} then ${measure} - ${less} else ${measure} end)`
  /** Nothing is owed for returned goods. */
  const owedPart = (measure: SQLWrapper) =>
    share
      ? partOf(
          measure,
          sql`(case when ${sold.is_returned}
          then coalesce((${part(sold.sales)} - ${gone.total}) / nullif(${sold.sales} - ${sold.returned}, 0), 0) else ${share} end)`,
        )
      : measure
  return {
    ...orderDimensions,
    ...factDates(scope, sold.created_at),
    member_id: sold.member_id,
    call_id: sold.call_id,
    /** With `anyPeriod`, shows which orders are within the period. */
    is_of_period: sql`(${scope.during(sold.created_at)})`,
    /** With tax. */
    sales: part(sold.sales),
    tax: sql`(${tax})`,
    /** With tax. */
    returned: gone.total,
    returned_tax: gone.tax,
    /**
     * Without tax. Returned goods bring no income, so they are subtracted on the day of the order, here and in cost and
     * profit.
     */
    net: unlessReturned(net, gone.net),
    discount: part(sold.discount_total),
    cost: unlessReturned(cost, gone.cost),
    profit: unlessReturned(sql`(${net} - ${cost})`, sql`(${gone.net} - ${gone.cost})`),
    /** These five are as of today, whenever the money was received. */
    paid: part(sold.settled),
    payment_discount: part(sold.discounted),
    collection: part(sql`${sold.received} * ${sold.part_earned}`),
    due: owedPart(due),
    overdue: owedPart(overdue(scope)),
    overdue_since: sql`(case when ${sold.late} > 0 then ${sold.late_since} else ${dueAt(scope)} end)`,
  }
}

const ofSale = (scope: ReportScope, { anyPeriod }: FactOptions, countsOn: PgColumn = sold.created_at) => sql`
  ${scope.company(sold)} and ${scope.member(sold.member_id)} and ${ofOrder(scope, { call_id: sold.call_id })}
  and ${anyPeriod ? sql`true` : scope.during(countsOn)}`

/** One row for each order, approved or not. */
export const sales = (scope: ReportScope, options: FactOptions = {}) => {
  const { join, ...counted } = countedPart(scope)
  return fact(
    options.as ?? 'sales',
    { ...saleColumns(scope, counted), quantity: sql`coalesce(chosen.quantity, 0)` },
    sql`${ordersFor(scope)} ${withCustomer} ${join} where ${ofSale(scope, options)}`,
  )
}

/** One row for each line of an order or of its invoice, including free lines, with its share of the order's measures. */
export const saleLines = (scope: ReportScope, options: FactOptions = {}) =>
  fact(
    options.as ?? 'sale_lines',
    { ...saleColumns(scope, countedLine), ...lineDimensions, quantity: line('quantity') },
    sql`${ordersFor(scope)} ${withCustomer} ${withLines(scope)} ${withReturns(scope)}
      where ${ofSale(scope, options)} and ${ofItem(scope) ?? sql`true`}`,
  )

/**
 * What sellers earn: one row for each sold line, and one for each return of it, on that day. A return sells nothing and has
 * a commission below zero.
 */
export const commissions = (scope: ReportScope, options: FactOptions = {}) => {
  const countsOn = alias(orders, 'earned').created_at
  const lines = (earned: SQL) => sql`${ordersFor(scope)} ${withCustomer} ${withLines(scope)} ${earned}
    where ${ofSale(scope, options, countsOn)} and ${ofItem(scope) ?? sql`true`}`
  const lineSales = partOf(sold.sales, share)
  return fact(
    options.as ?? 'commissions',
    {
      ...orderDimensions,
      ...lineDimensions,
      ...factDates(scope, countsOn),
      member_id: sold.member_id,
      call_id: sold.call_id,
      /** What the customer paid for one unit. A return has the price of its line. */
      price: sql`(${lineSales} / nullif(line.quantity, 0))`,
      sales: sql`earned.sales`,
      quantity: sql`earned.quantity`,
      commission: sql`earned.commission`,
    },
    lines(sql`cross join lateral (
      select ${sold.created_at} as created_at, ${lineSales} as sales, line.quantity, line.commission) earned`),
    lines(sql`join (${billing().returnsOfLines(scope)}) gone on gone.line_id = line.id and line.invoice_id is not null
      cross join lateral (
        select greatest(gone.returned_at, ${sold.created_at}) as created_at, 0::numeric as sales, 0::numeric as quantity,
          -line.commission * gone.part as commission) earned`),
  )
}

export interface PaymentOptions extends FactOptions {
  /** The period applies to the day of the sale and not to the payment. The details of collections need that. */
  bySaleDate?: boolean
  /** Payments count for the member of the order, whoever has collected them. */
  bySeller?: boolean
  /**
   * For reports on received money. Pending payments are left out, and what returns take back counts below zero on their day.
   */
  completed?: boolean
}

/**
 * How a row counts: the day, the `part` of its money, and whether it is about a return. Such a row has a `share` of the
 * discounts that fell away.
 */
const counted = {
  at: alias(parts, 'counted').completed_at,
  part: sql`counted.part`,
  is_return: sql`counted.is_return`,
  share: sql`counted.share`,
}

const planned = sql`cross join lateral (
  select coalesce(${parts.completed_at}, ${parts.pay_at}) as completed_at, ${sold.part_earned} as part, false as is_return, 1 as share) counted`
const received = sql`cross join lateral (
  select ${parts.completed_at} as completed_at, 1 as part, false as is_return, 0 as share) counted`
const takenBack = (scope: ReportScope) => sql`
  join (${billing().returnsOfMoney(scope)}) taken on taken.invoice_id = ${parts.invoice_id} cross join lateral (
    select greatest(taken.returned_at, ${parts.completed_at}) as completed_at, -taken.part as part, true as is_return, taken.share) counted`

const paymentColumns = (scope: ReportScope, share: SQLWrapper | undefined, { bySeller }: PaymentOptions) => {
  const part = (amount: SQLWrapper, counts: SQL) =>
    sql`(case when ${counts} then ${partOf(inBase(amount), share)} else 0 end)`
  const isPayment = sql`${isPaid} and not ${counted.is_return}`
  return {
    ...orderDimensions,
    ...factDates(scope, counted.at),
    payment_id: parts.id,
    status: parts.status,
    method: parts.method,
    call_id: parts.call_id,
    pay_at: parts.pay_at,
    completed_at: parts.completed_at,
    confirmed_at: parts.confirmed_at,
    sold_at: sold.created_at,
    order_sales: partOf(sold.sales, share),
    order_call_id: sold.call_id,
    member_id:
      completingCalls && !bySeller ? sql`coalesce(${completingCalls.member}, ${sold.member_id})` : sold.member_id,
    /** The paid or still owed amount. The next four are 0 while the installment is pending. */
    amount: part(asked, sql`not ${counted.is_return}`),
    paid: part(parts.amount, isPayment),
    payment_discount: part(
      sql`case when ${counted.is_return} then 0 else ${discount} end - ${unearnedDiscount} * ${counted.share}`,
      sql`${isPaid} and ${isOfSale}`,
    ),
    /** Money that was paid for goods that came back was not earned. */
    collection: part(sql`${moneyPaid} * ${counted.part}`, sql`${isPaid} and ${isOfSale}`),
    /** Money that nobody has confirmed, also if it was given back since. */
    unconfirmed: part(moneyPaid, sql`${isPayment} and ${parts.confirmed_at} is null`),
  }
}

const paymentsFrom = (scope: ReportScope, options: PaymentOptions, member: PgColumn | SQL, joined: SQL) => {
  const ownPeriod = options.completed ? scope.during(counted.at) : paidInPeriod(scope)
  const period = options.bySaleDate ? scope.during(sold.created_at) : ownPeriod
  const withCall =
    completingCalls &&
    sql`left join ${completingCalls.table} on ${completingCalls.id} = ${parts.call_id}
      and ${scope.company(completingCalls.table)}`
  return (options.completed ? [received, takenBack(scope)] : [planned]).map(
    counting => sql`${parts} join ${ordersFor(scope)} on ${sold.id} = ${parts.order_id} and ${scope.company(sold)}
    ${withCustomer} ${joined} ${withCall} ${counting}
    where ${scope.company(parts)} and ${parts.order_id} is not null
      and ${scope.member(member)} and ${ofOrder(scope, { call_id: sold.call_id })}
      and ${options.anyPeriod ? sql`true` : period} and ${ofInstallmentDates(scope, options.completed ? counted.at : undefined)}
      and ${options.completed ? isPaid : sql`${asked} > 0`}`,
  )
}

/**
 * One row for each installment of an order, including those that its invoice has taken over. Pending ones count as far
 * as they are still owed after returns.
 */
export const payments = (scope: ReportScope, options: PaymentOptions = {}) => {
  const { join, share } = countedPart(scope)
  const columns = paymentColumns(scope, share, options)
  return fact(options.as ?? 'paid_in', columns, ...paymentsFrom(scope, options, columns.member_id, join))
}

/** The same, divided among the lines of the order. Use it for collection by item. */
export const paymentLines = (scope: ReportScope, options: PaymentOptions = {}) => {
  const columns = { ...paymentColumns(scope, share, options), ...lineDimensions }
  const chosen = ofItem(scope) ?? sql`true`
  const sources = paymentsFrom(scope, options, columns.member_id, withLines(scope))
  return fact(options.as ?? 'paid_in_lines', columns, ...sources.map(source => sql`${source} and ${chosen}`))
}
