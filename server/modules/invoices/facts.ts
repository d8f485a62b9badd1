import { modelClass } from '@contract/models'
import { and, getTableColumns, or, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { now } from '../../core/dates'
import { chosenAs, fact, factDates } from '../../core/facts'
import type { ReportScope } from '../../core/report-scope'
import { accounts } from '../books/tables'
import { customerDimensions, ofCustomer, ofTags } from '../customers'
import { customers } from '../customers/tables'
import { ofItem } from '../items'
import { items } from '../items/tables'
import { isPast, overdueBand, paidStatus, stillOwed } from '../payments'
import { expenses, revenues, scheduledPayments as parts } from '../payments/tables'
import { ofInstallmentDates, ofPlan, paidInPeriod, type FactOptions, type PaymentOptions } from '../sales'
import { byNumber, due, dueAt, inBase, isLive, isReturned, isSale } from './sums'
import { invoiceItems as lines, invoices } from './tables'

// The facts for the invoices' reports. Never add them to the facts about orders. Amounts are in the company's currency.

const isPaid = sql`${parts.status} = 'completed'`
const present = (scope: ReportScope) => sql`${now(scope.context).toISOString()}::timestamptz`
const only = (condition: SQL, amount: SQLWrapper) => sql`(case when ${condition} then ${amount} else 0 end)`

/** For each document: its customer, if it has one, and all its payments and returns, whenever they were made. */
const surroundings = (scope: ReportScope) => sql`
  left join ${customers} on ${customers.id} = ${invoices.customer_id}
  left join (
    select ${parts.invoice_id}, sum(${parts.amount}) filter (where ${isPaid}) as paid,
      count(*) filter (where ${isPaid}) as completed, count(*) filter (where not ${isPaid}) as pending,
      sum(${parts.amount}) filter (where not ${isPaid} and ${isPast(parts.pay_at, scope.context)}) as late
    from ${parts} where ${scope.company(parts)} and ${parts.invoice_id} is not null group by 1) plan on plan.invoice_id = ${invoices.id}
  left join (
    select reference_id, sum(currency_total) as total from ${invoices}
    where ${scope.company(invoices)} and reference_id is not null and ${isLive} group by 1) back on back.reference_id = ${invoices.id}`

// The paid amount of one invoice, in its currency.
const paid = sql`coalesce(plan.paid, 0)`
const left = sql`(${invoices.currency_total} - ${paid} - coalesce(back.total, 0))`

/** What one installment still asks for. Only invoices with returns need the sum of their payments for it, and they are few. */
const asked = sql`(case when ${isPaid} or back.total is null then ${parts.amount}
  else ${stillOwed('invoice_id', due)} end)`

const status = sql`(case when ${isSale} then ${paidStatus(left, paid)} end)`

const isOverdue = (scope: ReportScope) => sql`(${isSale} and ${left} > 0
  and case when plan.pending > 0 then plan.late is not null else ${dueAt(scope.context)} < ${present(scope)} end)`

/** An overdue invoice is also unpaid or partly paid, so it matches these too. */
const ofStatus = (scope: ReportScope) =>
  or(
    chosenAs(scope, 'status', status),
    chosenAs(scope, 'status', sql`(case when ${isOverdue(scope)} then 'over_due' end)`),
  )

/** The query fields by which reports search for a customer's name. */
const customerNames = ['client', 'client_name', 'customer']

const ofDocument = (scope: ReportScope, member: PgColumn | SQL = invoices.member_id) =>
  and(
    scope.company(invoices),
    scope.member(member),
    scope.branch(invoices.branch_id),
    scope.filtered(invoices),
    // The name on a document may differ from its customer's, and some documents have no customer.
    ofCustomer(scope, { ...getTableColumns(customers), company_name: undefined }),
    scope.containing([customers.company_name, invoices.to_name], ...customerNames),
    ofTags(scope, { customer_id: invoices.customer_id }),
    ...['display_id', 'invoice_id', 'invoice_number'].map(field => byNumber(scope.context.query[field])),
    scope.chosen(invoices.type),
    chosenAs(scope, 'invoice_types', sql`(case when ${isSale} then 'invoice' when ${isReturned} then 'bounce' end)`),
    scope.chosen(invoices.payment_type, 'payment_type', 'sales_payment_type'),
    ofPlan(scope, left, sql`plan.completed`),
    ofStatus(scope),
  )!

const ofPeriod = (scope: ReportScope, { anyPeriod }: FactOptions) =>
  anyPeriod ? sql`true` : scope.during(invoices.invoice_date)

const documentDimensions = {
  invoice_id: invoices.id,
  /** The number with its branch, as people know it. */
  number: sql`(${invoices.branch_id} || '-' || ${invoices.display_id})`,
  type: invoices.type,
  is_sale: isSale,
  member_id: invoices.member_id,
  payment_type: invoices.payment_type,
  currency: invoices.currency,
  customer_id: invoices.customer_id,
  to_name: invoices.to_name,
  ...customerDimensions,
  /** A customer without a record appears with the name on the document. */
  party_name: sql`coalesce(${customers.company_name}, ${invoices.to_name})`,
  tax_card_number: customers.tax_card_number,
}

interface DocumentOptions extends FactOptions {
  /** For lists of documents. Quotations have amounts of their own and count as 0 for sales and returns. */
  withQuotations?: boolean
}

/** One row for each published invoice, return and credit note. Returns are above zero. */
export const invoiced = (scope: ReportScope, options: DocumentOptions = {}) => {
  const net = sql`(${invoices.subtotal} - ${invoices.total_discount_amount})`
  const counted = options.withQuotations ? isLive : sql`(${isSale} or ${isReturned})`
  return fact(
    options.as ?? 'invoiced',
    {
      ...documentDimensions,
      ...factDates(scope, invoices.invoice_date),
      status,
      subtotal: invoices.subtotal,
      taxes: invoices.taxes,
      total: invoices.total,
      /** With tax, like `returns`. */
      sales: only(isSale, invoices.total),
      returns: only(isReturned, invoices.total),
      /** The discounts of the lines plus that of the document. */
      discount: only(isSale, sql`${invoices.discount} + ${invoices.total_discount_amount}`),
      /** After all discounts and before tax. */
      net: only(isSale, net),
      net_returned: only(isReturned, net),
      cost: only(isSale, invoices.total_cost),
      cost_returned: only(isReturned, invoices.total_cost),
      profit: only(isSale, sql`${net} - ${invoices.total_cost}`),
      /**
       * Both are as of today, whenever the money was received. A return reduces the due amount on the day of the
       * return.
       */
      paid: inBase(paid),
      due: sql`(${only(isSale, sql`${invoices.total} - ${inBase(paid)}`)} - ${only(isReturned, invoices.total)})`,
      overdue: only(isOverdue(scope), inBase(sql`least(${left}, coalesce(plan.late, ${left}))`)),
    },
    sql`${invoices} ${surroundings(scope)} where ${counted} and ${ofDocument(scope)} and ${ofPeriod(scope, options)}`,
  )
}

/**
 * Money on customers' accounts that belongs to no document: what they have paid in advance, minus what they got back.
 * It counts for the member who looks after the customer.
 */
const onAccount = (scope: ReportScope, { anyPeriod }: FactOptions) => {
  const tied = sql`(select coalesce(sum(amount - discount), 0) from ${parts} where revenue_id = ${revenues.id})`
  const moved = (flow: typeof revenues | typeof expenses, amount: SQL) => sql`
    select ${customers.id} as customer_id, ${amount} * ${flow.currency_rate} as amount
    from ${flow} join ${accounts} on ${accounts.id} = ${flow.ga_account_id} and targetable_type = ${modelClass.customer}
    join ${customers} on ${customers.id} = targetable_id
    where ${flow.canceled_at} is null and ${scope.member(customers.member_id)} and ${scope.branch(flow.branch_id)}
      and ${scope.filtered(customers)} and ${ofCustomer(scope, { ...getTableColumns(customers), company_name: undefined })}
      and ${scope.containing([customers.company_name], ...customerNames)} and ${anyPeriod ? sql`true` : scope.during(flow.paid_at)}`
  return sql`(${moved(revenues, sql`(${revenues.amount} - ${tied})`)} and not ${revenues.is_automatic}
    union all ${moved(expenses, sql`-${expenses.amount}`)}) flows`
}

/**
 * What each customer has bought, returned and paid in the period, and what he still owes or has as credit. All sales
 * without a customer count as one debtor. For all periods and branches together, this is the balance of his account,
 * except for opening balances, entries by hand, and the documents of other apps. `overdue` is meant for all periods.
 */
export const debtors = (scope: ReportScope, options: FactOptions = {}) => {
  const sold = invoiced(scope, options)
  const balance = sql`(sales - returns - paid - on_account)`
  return sql`(
    select customer_id, sales, returns, paid, on_account,
      ${balance} as balance, greatest(0, ${balance}) as due, greatest(0, -${balance}) as credit,
      greatest(0, least(${balance}, overdue)) as overdue
    from (
      select coalesce(sold.customer_id, paid.customer_id) as customer_id, coalesce(sales, 0) as sales, coalesce(returns, 0) as returns,
        coalesce(sold.paid, 0) as paid, coalesce(on_account, 0) as on_account, coalesce(overdue, 0) as overdue
      from (
        select ${sold.customer_id}, sum(${sold.sales}) as sales, sum(${sold.returns}) as returns,
          sum(${only(sold.is_sale, sold.paid)}) as paid, sum(${sold.overdue}) as overdue
        from ${sold} group by 1
      ) sold full join (
        select customer_id, sum(amount) as on_account from ${onAccount(scope, options)} group by 1
      ) paid on paid.customer_id = sold.customer_id
    ) moved where sales <> 0 or returns <> 0 or on_account <> 0)`
}

interface LineOptions extends FactOptions {
  /** The member for whom a document counts, if that is not the one who wrote it. */
  member?: SQL
}

/** One row for each line of these documents, including free lines, after its share of the document's discount. */
export const invoicedLines = (scope: ReportScope, options: LineOptions = {}) =>
  fact(
    options.as ?? 'invoiced_lines',
    {
      ...documentDimensions,
      ...factDates(scope, invoices.invoice_date),
      line_id: lines.id,
      item_id: lines.item_id,
      item_category_id: items.category_id,
      item_name: sql`coalesce(${items.name}, ${lines.name})`,
      quantity: only(isSale, lines.quantity),
      quantity_returned: only(isReturned, lines.quantity),
      net: only(isSale, lines.net_amount),
      net_returned: only(isReturned, lines.net_amount),
      /** The quantity sold or returned. Use `is_sale` to distinguish the two. */
      quantity_moved: lines.quantity,
      net_moved: lines.net_amount,
      cost_moved: sql`(${lines.cost} * ${lines.quantity})`,
      tax: only(isSale, lines.net_tax),
      tax_rate: only(sql`${invoices.tax_type} <> 'no'`, sql`round(${lines.tax_value}, 4)`),
    },
    sql`${invoices} join ${lines} on ${lines.invoice_id} = ${invoices.id}
      left join ${items} on ${items.id} = ${lines.item_id} ${surroundings(scope)}
      where (${isSale} or ${isReturned}) and ${and(ofDocument(scope, options.member), ofPeriod(scope, options), ofItem(scope))}`,
  )

/** One row for each installment of an invoice, including pending ones. It counts for the invoice's member. */
export const invoicePayments = (scope: ReportScope, options: PaymentOptions = {}) => {
  const amount = options.completed ? parts.amount : asked
  const ownPeriod = options.completed ? scope.during(parts.completed_at) : paidInPeriod(scope)
  return fact(
    options.as ?? 'invoice_payments',
    {
      ...documentDimensions,
      ...factDates(
        scope,
        options.completed ? parts.completed_at : sql`coalesce(${parts.completed_at}, ${parts.pay_at})`,
      ),
      payment_id: parts.id,
      status: parts.status,
      method: parts.method,
      is_paid: isPaid,
      invoice_date: invoices.invoice_date,
      invoice_total: invoices.total,
      /** In the invoice's currency. */
      currency_amount: amount,
      amount: inBase(amount),
      /** Includes the discount. 0 while the installment is pending. */
      paid: only(isPaid, inBase(parts.amount)),
    },
    sql`${parts} join ${invoices} on ${invoices.id} = ${parts.invoice_id} ${surroundings(scope)}
      where ${scope.company(parts)} and ${isSale} and ${options.completed ? isPaid : sql`${asked} > 0`} and ${ofDocument(scope)} and ${scope.chosen(parts.method)} and ${ofInstallmentDates(scope)}
        and ${options.bySaleDate || options.anyPeriod ? ofPeriod(scope, options) : ownPeriod}`,
  )
}

/**
 * The `overdue` amounts of the debtors by age, for all periods: one row for each pending installment that is past due, or for the
 * invoice if it has none. If returns leave less to pay than the plan asks for, the oldest installments are the ones
 * still owed. If a customer has credit, it reduces his oldest debts first.
 */
export const overdueDebts = (scope: ReportScope) => {
  const owed = sql`greatest(0, least(coalesce(late.amount, ${left}), ${left} - coalesce(late.earlier, 0)))`
  const since = sql`coalesce(late.pay_at, ${dueAt(scope.context)})`
  const upToHere = sql`sum(${inBase(owed)}) over (partition by ${invoices.customer_id} order by ${since}, ${invoices.id}, late.id)`
  return fact(
    'overdue_debts',
    {
      ...documentDimensions,
      band: overdueBand(since, now(scope.context)),
      overdue: sql`greatest(0, least(${inBase(owed)}, debtors.due - ${upToHere} + ${inBase(owed)}))`,
    },
    sql`${invoices} ${surroundings(scope)}
      join ${debtors(scope, { anyPeriod: true })} debtors on coalesce(debtors.customer_id, 0) = coalesce(${invoices.customer_id}, 0)
      left join (
        select id, invoice_id, pay_at, amount, sum(amount) over (partition by invoice_id order by pay_at, id) - amount as earlier
        from ${parts} where invoice_id is not null and not ${isPaid} and ${isPast(sql`pay_at`, scope.context)}
      ) late on late.invoice_id = ${invoices.id}
      where ${isOverdue(scope)} and ${owed} > 0 and ${ofDocument(scope)}`,
  )
}
