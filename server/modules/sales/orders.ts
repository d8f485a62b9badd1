/*
 * Serves sales orders: the resource to list, read, create, change and delete them, and a request
 * to approve one. When an order is written, complete fills in what the form does not decide, such
 * as number, rate, origin and prices; check judges the stored order merged with the new values;
 * saved takes care of what needs the order's id. An invoice freezes much of an order and blocks
 * its deletion, and goods already moved limit what its lines may become. Answers pass through
 * withoutCosts at the very end.
 */
import { modelClass } from '@contract/models'
import { orderSourceGroup } from '@contract/sales-orders'
import { sumOf } from '@contract/values'
import { isDeepStrictEqual } from 'node:util'
import { desc, eq, inArray, not } from 'drizzle-orm'
import { done } from '../../core/answers'
import { reshaped } from '../../core/asking'
import { workingBranch } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import { put, type Endpoint } from '../../core/endpoint'
import { asId, asIds } from '../../core/query'
import { notFound, Refusal } from '../../core/refusal'
import { during, equals, matches, resource, type ResourceOptions } from '../../core/resource'
import { visibleRecord } from '../../core/visible-record'
import { approveRecord } from '../approvals'
import { saveApproval } from '../approvals/approvers'
import { approvedRecords, readByApprovers } from '../approvals/record'
import { holdBooks } from '../books'
import { baseCurrency, documentRate, rateOn } from '../common/exchange-rates'
import { namedRecords } from '../common/tables'
import { byCustomerPhone, faultOfCustomer } from '../customers'
import { attachFiles } from '../files/record'
import { syncPayable } from '../payments'
import { keptOf, movedFor } from '../stock'
import { ordersForCallOf, ordersOfTeam, visibleOrders } from './access'
import './agreed'
import { followPaymentType } from './cash'
import { nextOrderNumber, orderReference } from './documents'
import { faultsOfLines, nameLines, orderLines, priceOrder, type OrderLine } from './lines'
import { orderRecord } from './record'
import { startSubscription } from './subscriptions'
import { salesOrders, type OrderRow } from './tables'
import { texts } from './texts'

export const ordersPath = 'modules/common/resources/sales-orders'

type Options = ResourceOptions<typeof salesOrders, { items: typeof orderLines }>

/**
 * Unapproved means every order outside the approved set, including those for which nobody asked
 * approval. Another status adds no condition.
 */
const byApproval = (status: unknown, context: Context) => {
  const approved = inArray(salesOrders.id, approvedRecords(context, modelClass.salesOrder))
  return status === 'approved' ? approved : status === 'unapproved' ? not(approved) : undefined
}

/** The record for which a new order is created, if there is one. */
const saleableOf = async (context: Context) => {
  const { saleable_type, saleable_id } = context.body
  return saleable_type && saleable_id ? visibleRecord(context, saleable_type, saleable_id) : undefined
}

/** The member and the call to which a new order belongs. */
const originOf = (context: Context, saleable: Awaited<ReturnType<typeof saleableOf>>): Partial<OrderRow> => {
  const { member, body } = context
  const { saleable_type } = body
  // Without a record, the order belongs to the member who creates it.
  if (!saleable) return { member_id: member!.id }
  const origin = { saleable_type, saleable_id: saleable.id, member_id: member!.id }
  if (saleable_type !== modelClass.crmCall) return origin
  // An order for a call that another member represents needs the right to create orders for all.
  if (saleable.representative_id !== member!.id && !context.can('common_sales_orders_create_all'))
    throw new Refusal(403, texts.call_of_another)
  // The order goes to the call's representative, not to whoever enters it: if member 3 orders for
  // a call of member 7, member_id is 7. A call without a representative leaves it with member 3.
  return { ...origin, call_id: saleable.id, member_id: saleable.representative_id ?? member!.id }
}

/**
 * Compares the new lines with the goods that stock has moved for this order, and throws if they no
 * longer cover them.
 */
const checkDelivered = async (context: Context, order: OrderRow, before: OrderRow, lines: OrderLine[]) => {
  const document = orderReference(order.id)
  for (const [item_id, moved] of await keptOf(context, document, await movedFor(context, [document]))) {
    // An item may stand on several lines, so they are added up: with 4 moved, lines of 3 and 2
    // pass, a single line of 3 does not. An item taken off the order sums to 0.
    const sold = sumOf(
      lines.filter(line => line.item_id === item_id),
      'quantity',
    )
    // The customer cannot change either once this loop has an entry, whatever the quantities.
    if (sold < moved || order.customer_id !== before.customer_id) throw new Refusal(409, texts.delivered)
  }
}

const complete: Options['complete'] = async (context, values, before, { items }, former) => {
  // The books are held before the number is drawn and prices are set; remove does the same before
  // it deletes.
  await holdBooks(context)
  // An update may leave the currency out and keeps the stored one. A new order has no stored one
  // to fall back on, which is why withCurrency fills it in beforehand.
  const currency = values.currency ?? before!.currency
  values.currency_rate = await documentRate(context, currency, values.currency_rate, before, before?.created_at)
  // Number, branch and origin are given once, at creation; an update leaves them as they are.
  if (!before) {
    const { number, code } = await nextOrderNumber(context)
    const branch_id = await workingBranch(context)
    const origin = originOf(context, await saleableOf(context))
    // A code from the form wins over the generated one, but the number is the server's in any
    // case.
    Object.assign(values, origin, { number, code: values.code ?? code, branch_id })
  }
  await nameLines(context, items)
  // Pricing needs the whole order, so the new values are laid over the stored ones: an update that
  // sends only a discount is still priced with the stored tax settings. The result goes back into
  // values to be stored.
  Object.assign(values, await priceOrder(context, { ...before, ...values } as OrderRow, items, former.items))
}

/** What the invoice has taken from the order. While there is an invoice, it cannot be changed. */
const invoicedFields = [
  'customer_id',
  'currency',
  'currency_rate',
  'payment_type',
  'discount_type',
  'tax_type',
  'extra_tax',
] as const
/**
 * The parts of a line that count as invoiced. Lines are compared by position, so reordering them
 * is a change too, while fields not listed here may still differ.
 */
const soldLine = (line: OrderLine) => [
  line.itemizable_type,
  line.itemizable_id,
  line.name,
  line.quantity,
  line.currency_price,
  line.discount_value,
  line.tax_value,
  line.tax_included,
]

const check: Options['check'] = async (context, values, before, { items }, former) => {
  // The order as it would be after saving, so that rules over several fields also hold when only
  // one was sent.
  const order = { ...before, ...values } as OrderRow
  const errors = {
    ...(await faultOfCustomer(context, values, before ?? (await saleableOf(context)))),
    ...(await faultsOfLines(context, order, items, former.items, before)),
  }
  for (const field of ['discount_value', 'tax_value'] as const) if (order[field] < 0) errors[field] = 'not_negative'
  // Checked only when both dates are there; the same day for both is allowed.
  if (order.pay_starts_at && order.pay_ends_at && order.pay_ends_at < order.pay_starts_at)
    errors.pay_ends_at = 'before_start'
  if (before?.invoice_id) {
    // A field that was not sent equals its stored value through the merge above, so only real
    // changes are refused.
    for (const field of invoicedFields) if (order[field] !== before[field]) errors[field] = texts.invoiced
    if (!isDeepStrictEqual(items.map(soldLine), former.items.map(soldLine))) errors.items = texts.invoiced
  }
  if (Object.keys(errors).length) return errors
  // Comes last because it throws and ends the request: field errors, which the form can show
  // together, are returned first.
  if (before) await checkDelivered(context, order, before, items)
}

const saved: Options['saved'] = async (context, order, body, before) => {
  const { id, source } = order
  // Only with its term is it known for how long the order takes what it rents.
  if (!before && body.subscription) order.subscription_id = await startSubscription(context, id, body.subscription)
  // Runs after the subscription is started, so the order passed on already carries its
  // subscription_id.
  await followPaymentType(context, order, body, before)

  // An update that does not mention approvers leaves the existing ones alone.
  if (body.approvers) await saveApproval(context, modelClass.salesOrder, id, { approvers_ids: asIds(body.approvers) })
  await attachFiles(context, { type: salesOrders, id }, body.signature_file_ids, 'signature')
  await attachFiles(context, { type: salesOrders, id }, body.files_ids)
  // A source that is new to this order joins the list of named sources; a name already there is
  // skipped by the conflict clause.
  if (source && source !== before?.source)
    await context.db.insert(namedRecords).values({ group: orderSourceGroup, name: source }).onConflictDoNothing()
}

/**
 * An invoiced order cannot be deleted. The payable is synced after the deletion, so that it
 * follows a state in which the order is gone.
 */
const remove = async (context: Context, { id, invoice_id }: OrderRow) => {
  if (invoice_id) throw new Refusal(409, texts.invoiced)
  await holdBooks(context)
  await context.db.delete(salesOrders).where(eq(salesOrders.id, id))
  await syncPayable(context, orderReference(id))
}

const approveOrder = async (context: Context) => {
  const id = asId(context.params.id)
  if (!id) throw notFound()
  await approveRecord(context, modelClass.salesOrder, id)
  // Read again after the approval, so the answer shows the order as it is now.
  return done(context, 'updated', await orderRecord.find(context, id))
}

/** Only members who may see costs receive an order's extra costs and the total that contains them. */
const withoutCosts = (endpoint: Endpoint): Endpoint => ({
  ...endpoint,
  answer: async context => {
    const answer = (await endpoint.answer(context)) as { data?: object | object[] }
    if (!answer.data || context.can('common_sales_costs_view')) return answer
    // JSON leaves out keys whose value is undefined, so the receiver does not see that these
    // fields exist.
    const told = (order: object) => ({ ...order, extra_cost: undefined, total_cost: undefined })
    // Lists carry an array and single reads one object; both lose the costs.
    return { ...answer, data: Array.isArray(answer.data) ? answer.data.map(told) : told(answer.data) }
  },
})

/** A new order without currency and exchange rate gets them from the server. */
const withCurrency = (create: Endpoint): Endpoint => ({
  ...create,
  answer: async context => {
    // An empty currency counts as missing here, whereas a rate is looked up only if it is null or
    // undefined. The rate belongs to the currency just chosen, so this order matters.
    const currency = context.body.currency || (await baseCurrency(context))
    const currency_rate = context.body.currency_rate ?? (await rateOn(context, currency))
    // The create endpoint gets a copy of the context with the completed body; complete and check
    // therefore find both values as if the form had sent them.
    return create.answer({ ...context, body: reshaped(context.body, { currency, currency_rate }) })
  },
})

/**
 * The costs are removed from the finished list of endpoints, so approval and the replaced create
 * and get are covered as well. An endpoint added to this list is covered too.
 */
export default [
  put(`${ordersPath}/{id}/approve`, approveOrder, { for: 'person' }),
  ...resource(ordersPath, orderRecord, {
    fields: [
      'code',
      'customer_id',
      'warehouse_id',
      'source',
      'notes',
      'currency',
      'currency_rate',
      'discount_type',
      'discount_value',
      'tax_type',
      'tax_value',
      'extra_tax',
      'payment_type',
      'pay_starts_at',
      'pay_ends_at',
    ],
    lines: { items: orderLines },
    search: ['id', 'code'],
    filters: ['customer_id', 'payment_type', 'saleable_type', 'saleable_id', 'subscription_id', 'source'],
    where: {
      order_id: id => equals(salesOrders.id, id),
      code: code => matches([salesOrders.code], code),
      date_range: (range, context) => during(salesOrders.created_at, range, context),
      phone_number: byCustomerPhone(salesOrders.customer_id),
      approve_status: byApproval,
      for_call_of: (member, context) => ordersForCallOf(context, member),
    },
    order: [desc(salesOrders.created_at), desc(salesOrders.id)],
    scope: visibleOrders,
    narrowed: ordersOfTeam,
    hasReaders: true,
    everyBranch: true,
    rights: {
      view: 'common_sales_orders_view',
      create: 'common_sales_orders_create',
      update: 'common_sales_orders_update',
      delete: 'common_sales_orders_delete',
    },
    complete,
    check,
    saved,
    remove,
  }).served({ create: withCurrency, get: readByApprovers(modelClass.salesOrder) }),
].map(withoutCosts)
