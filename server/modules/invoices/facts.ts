import { and, getTableColumns, or, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { now } from '../../core/dates'
import { chosenAs, fact, factDates } from '../../core/facts'
import type { ReportScope } from '../../core/report-scope'
import { customerDimensions, ofCustomer, ofTags } from '../customers'
import { customers } from '../customers/tables'
import { ofItem } from '../items'
import { items } from '../items/tables'
import { isPast, paidStatus, stillOwed } from '../payments'
import { scheduledPayments as parts } from '../payments/tables'
import { ofInstallmentDates, ofPlan, paidInPeriod, type FactOptions, type PaymentOptions } from '../sales'
import { byNumber, due, dueAt, inBase, isLive, isReturned, isSale, net, paid as paidOnOne } from './sums'
import { invoiceItems as lines, invoices } from './tables'

// The facts for the invoices' reports. Never add them to the facts about orders. Amounts are in the company's currency.

const isPaid = sql`${parts.status} = 'completed'`
const settled = sql`(${parts.amount} - ${parts.unearned})`
const present = (scope: ReportScope) => sql`${now(scope.context).toISOString()}::timestamptz`
export const only = (condition: SQL, amount: SQLWrapper) => sql`(case when ${condition} then ${amount} else 0 end)`

/**
 * For each document: its customer, if it has one, and all its payments and returns, whenever they were made. Some of the
 * returns can be left out.
 */
export const surroundings = (scope: ReportScope, returns = sql`true`) => sql`
  left join ${customers} on ${customers.id} = ${invoices.customer_id}
  left join (
    select ${parts.invoice_id}, sum(${settled}) filter (where ${isPaid}) as paid,
      count(*) filter (where ${isPaid}) as completed,
      sum(${parts.amount}) filter (where not ${isPaid}) as planned,
      sum(${parts.amount}) filter (where not ${isPaid} and ${isPast(parts.pay_at, scope.context)}) as late
    from ${parts} where ${scope.company(parts)} and ${parts.invoice_id} is not null group by 1) plan on plan.invoice_id = ${invoices.id}
  left join (
    select reference_id, sum(currency_total) as total, sum(total) as worth from ${invoices}
    where ${scope.company(invoices)} and reference_id is not null and ${isLive} and ${returns} group by 1) back on back.reference_id = ${invoices.id}`

// The paid amount of one invoice, in its currency.
const paid = sql`coalesce(plan.paid, 0)`
export const left = sql`(${invoices.currency_total} - ${paid} - coalesce(back.total, 0))`

/** Converts what was paid. If returns have settled the rest of an invoice, its payments are worth what those leave, to the cent. */
const paidInBase = (
  amount: SQLWrapper,
  inAll = { paid, left },
) => sql`(case when back.total is null or ${inAll.left} <> 0 or ${inAll.paid} = 0 then ${inBase(amount)}
  else round((${amount}) * (${invoices.total} - back.worth) / ${inAll.paid}, 10) end)`

// One installment needs the sum of its invoice's payments only if there are returns. Those are few, so it asks for each.
const partInBase = (amount: SQLWrapper) => paidInBase(amount, { paid: paidOnOne, left: due })

/** What one installment still asks for. */
const asked = sql`(case when ${isPaid} or back.total is null then ${settled}
  else ${stillOwed('invoice_id', due)} end)`

const status = sql`(case when ${isSale} then ${paidStatus(left, paid)} end)`

const isOverdue = (scope: ReportScope) => sql`(${isSale} and ${left} > 0
  and (plan.late is not null or (${left} > coalesce(plan.planned, 0) and ${dueAt(scope.context)} < ${present(scope)})))`

/** An overdue invoice is also unpaid or partly paid, so it matches these too. */
const ofStatus = (scope: ReportScope) =>
  or(
    chosenAs(scope, 'status', status),
    chosenAs(scope, 'status', sql`(case when ${isOverdue(scope)} then 'over_due' end)`),
  )

/** The query fields by which reports search for a customer's name. */
export const customerNames = ['client', 'client_name', 'customer']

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
      /** As of today, whenever the money was received. */
      paid: paidInBase(paid),
    },
    sql`${invoices} ${surroundings(scope)} where ${counted} and ${ofDocument(scope)} and ${ofPeriod(scope, options)}`,
  )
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
      service_order_id: lines.service_order_id,
      item_category_id: items.category_id,
      item_name: sql`coalesce(${items.name}, ${lines.name})`,
      quantity: only(isSale, lines.quantity),
      quantity_returned: only(sql`(${isReturned} and not ${lines.is_price_only})`, lines.quantity),
      net: only(isSale, lines.net_amount),
      net_returned: only(isReturned, lines.net_amount),
      /** The quantity sold or returned. Use `is_sale` to distinguish the two. */
      quantity_moved: lines.quantity,
      net_moved: lines.net_amount,
      cost_moved: sql`round(${lines.cost} * ${lines.quantity}, 4)`,
      tax: only(isSale, lines.net_tax),
      tax_rate: only(sql`${invoices.tax_type} <> 'no'`, sql`round(${lines.tax_value}, 4)`),
    },
    sql`${invoices} join ${lines} on ${lines.invoice_id} = ${invoices.id}
      left join ${items} on ${items.id} = ${lines.item_id} ${surroundings(scope)}
      where (${isSale} or ${isReturned}) and ${and(ofDocument(scope, options.member), ofPeriod(scope, options), ofItem(scope))}`,
  )

/** One row for each installment of an invoice, including pending ones. It counts for the invoice's member. */
export const invoicePayments = (scope: ReportScope, options: PaymentOptions = {}) => {
  const amount = options.completed ? settled : asked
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
      amount: partInBase(amount),
      /** Includes the discount. 0 while the installment is pending. */
      paid: only(isPaid, partInBase(settled)),
    },
    sql`${parts} join ${invoices} on ${invoices.id} = ${parts.invoice_id} ${surroundings(scope)}
      where ${scope.company(parts)} and ${isSale} and ${options.completed ? isPaid : sql`${asked} > 0`} and ${ofDocument(scope)} and ${scope.chosen(parts.method)} and ${ofInstallmentDates(scope)}
        and ${options.bySaleDate || options.anyPeriod ? ofPeriod(scope, options) : ownPeriod}`,
  )
}

/** What was sold and returned in the period, and what was paid in it. */
export const soldInAll = (scope: ReportScope, options: FactOptions = {}) => {
  const [sold, paid] = [invoiced(scope, options), invoicePayments(scope, { ...options, completed: true })]
  return scope.row(sql<Record<'sales' | 'returns' | 'paid', number>>`
    select coalesce(sum(${sold.sales}), 0) as sales, coalesce(sum(${sold.returns}), 0) as returns,
      (select coalesce(sum(${paid.paid}), 0) from ${paid}) as paid
    from ${sold}`)
}
