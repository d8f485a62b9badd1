import type { PermissionKey } from '@contract/apps'
import { splitMoney } from '@contract/money'
import { invoicePeriodMonths } from '@contract/sales-orders'
import { sumOf } from '@contract/values'
import { eq, getTableColumns, inArray, ne, type SQL } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { asDay, dayAfter, noonOf, today } from '../../core/dates'
import { asObject } from '../../core/query'
import { invalid, Refusal } from '../../core/refusal'
import { differ, resource } from '../../core/resource'
import { raiseCreated } from '../../core/rows'
import { holdBooks } from '../books'
import { rateOn } from '../common/exchange-rates'
import { customers } from '../customers/tables'
import { refusedLinks } from '../items'
import { saveInstallment } from '../payments'
import { scheduledPayments } from '../payments/tables'
import { ordersOfTeam, visibleOrder, visibleOrders } from './access'
import { findOrder, nextOrderNumber, orderReference, tieOrder } from './documents'
import { orderLines, priceOrder } from './lines'
import { returnedOrders } from './paid-up'
import { orderRecord, subscriptionRecord } from './record'
import { salesOrderCosts, salesOrders, salesSubscriptions, type OrderRow, type SubscriptionRow } from './tables'
import { texts } from './texts'
import { linesStillLet } from './units'

/** For a moment that stands for a day. */
const monthsAfter = (context: Context, moment: Date, months: number) =>
  noonOf(context, dayAfter(asDay(moment, context)!, months))

type Renewed = Pick<SubscriptionRow, 'starts_at' | 'ends_at' | 'invoice_period'> &
  Pick<OrderRow, 'renewed_from' | 'renewed_on'>

/**
 * For how many months after its start a subscription has been renewed. Periods are counted and not compared by date,
 * because the start may have been corrected. Renewals before a later start do not count, for example when a customer
 * has come back.
 */
const monthsRenewed = ({ starts_at, renewed_from: from, renewed_on }: Renewed, step: number) => {
  if (!from || !renewed_on) return 0
  let months = 0
  for (let past = step; dayAfter(from, past) <= renewed_on; past += step)
    if (dayAfter(from, past) > starts_at) months += step
  return months
}

/** The periods after the first that have begun and have no order yet. No period begins on the last day. */
const openPeriods = (subscription: Renewed, today: string) => {
  const { starts_at, ends_at, invoice_period, renewed_on } = subscription
  const step = invoicePeriodMonths[invoice_period]
  const periods = []
  for (let months = monthsRenewed(subscription, step) + step; ; months += step) {
    const day = dayAfter(starts_at, months)
    if (day > today || day >= ends_at) return periods
    if (!renewed_on || day > renewed_on) periods.push({ day, months })
  }
}

const anew = { id: undefined, created_at: undefined, updated_at: undefined }

/**
 * Copies the installments of the first order, moved by some months and all pending. Without installments, everything is
 * due at once.
 */
const copyPlan = async (context: Context, first: OrderRow, copy: OrderRow, months: number) => {
  const { order_id, pay_at, id } = scheduledPayments
  const plan = await context.db.select().from(scheduledPayments).where(eq(order_id, first.id)).orderBy(pay_at, id)
  const planned = first.payment_type === 'cash' ? 0 : sumOf(plan, 'amount')
  const dues = planned
    ? await Promise.all(
        plan.map(async row => ({
          percent: (row.amount * 100) / planned,
          at: await monthsAfter(context, row.pay_at, months),
        })),
      )
    : [{ percent: 100, at: copy.created_at }]
  const percentages = dues.map(({ percent }) => percent)
  for (const [index, amount] of splitMoney(copy.currency_sales, percentages, copy.currency).entries()) {
    const due = new Date(Math.max(dues[index].at.getTime(), copy.created_at.getTime()))
    if (amount > 0) await saveInstallment(context, orderReference(copy.id), { amount, pay_at: due })
  }
}

/** Whoever looks after the customer now goes on with him, also if somebody else has sold the first order. */
const memberFor = async ({ db }: Context, { customer_id, member_id }: OrderRow) => {
  const [customer] = customer_id ? await db.select().from(customers).where(eq(customers.id, customer_id)) : []
  return customer?.member_id ?? member_id
}

const copyOrder = async (context: Context, first: OrderRow, { day, months }: { day: string; months: number }) => {
  const { db } = context
  const lines = await linesStillLet(context, first.id, await orderLines.stored(context, first.id))
  if (!lines.length) return
  const later = async (moment: Date | null) => moment && monthsAfter(context, moment, months)
  const head = {
    ...first,
    ...(await nextOrderNumber(context)),
    is_renewal: true,
    payment_type: 'installment' as const,
    member_id: await memberFor(context, first),
    call_id: null,
    invoice_id: null,
    saleable_type: null,
    saleable_id: null,
    renewed_from: null,
    renewed_on: null,
    currency_rate: (await rateOn(context, first.currency, day)) ?? first.currency_rate,
    pay_starts_at: await later(first.pay_starts_at),
    pay_ends_at: await later(first.pay_ends_at),
  }
  const figures = await priceOrder(context, head, lines)
  const [copy] = await db
    .insert(salesOrders)
    .values({ ...head, ...figures, ...anew, created_at: await noonOf(context, day) })
    .returning()
  await orderLines.store(
    context,
    'items',
    copy.id,
    lines.map(line => ({ ...line, ...anew })),
    [],
  )
  const costs = await db.select().from(salesOrderCosts).where(eq(salesOrderCosts.order_id, first.id))
  if (costs.length) await db.insert(salesOrderCosts).values(costs.map(row => ({ ...row, ...anew, order_id: copy.id })))
  await copyPlan(context, first, copy, months)
  await raiseCreated(context, orderRecord, [copy])
}

/** After the server was down for long, missing orders are created in several short transactions. */
const copiesAtOnce = 100

export const renewSubscriptions = async (context: Context) => {
  const { db } = context
  const { renewed_from, renewed_on } = salesOrders
  const all = await db
    .select({ ...getTableColumns(salesSubscriptions), renewed_from, renewed_on })
    .from(salesSubscriptions)
    .innerJoin(salesOrders, eq(salesOrders.id, salesSubscriptions.order_id))
    .where(ne(salesSubscriptions.invoice_period, 'full'))
    .for('update', { of: salesSubscriptions })
  const due = all.flatMap(subscription =>
    openPeriods(subscription, today(context)).map(period => ({ ...subscription, period })),
  )
  // Who gave back all that he rents has left. Others may have it by now.
  const returned = await returnedOrders(context, [...new Set(due.map(({ order_id }) => order_id))])
  const open = due.filter(({ order_id }) => !returned.has(order_id))
  for (const { order_id, starts_at, period } of open.slice(0, copiesAtOnce)) {
    await copyOrder(context, (await findOrder(context, order_id))!, period)
    const renewed = { renewed_from: starts_at, renewed_on: period.day }
    await db.update(salesOrders).set(renewed).where(eq(salesOrders.id, order_id))
  }
}

/** The reason why something that an order sells or rents cannot be had for this term, or without an end. */
const takenIn = async (context: Context, id: number, term?: Pick<SubscriptionRow, 'starts_at' | 'ends_at'>) => {
  await holdBooks(context)
  const order = (await findOrder(context, id))!
  const refused = await refusedLinks(context, await orderLines.stored(context, id), [], { ...order, ...term })
  return refused.find(Boolean)
}

const change: PermissionKey[] = ['common_sales_orders_create', 'common_sales_orders_update']

const ofOrders = ({ db }: Context, where: SQL | undefined) =>
  inArray(salesSubscriptions.order_id, db.select({ id: salesOrders.id }).from(salesOrders).where(where))

const subscriptionResource = resource('modules/common/sales/subscriptions', subscriptionRecord, {
  fields: ['starts_at', 'ends_at', 'invoice_period'],
  filters: ['order_id', 'invoice_period'],
  scope: (context, purpose) => ofOrders(context, visibleOrders(context, purpose)),
  narrowed: context => ofOrders(context, ordersOfTeam(context)),
  rights: { view: 'common_sales_orders_view', create: change, update: change, delete: change },
  complete: async (context, values, before) => {
    if (before) return
    const order = await visibleOrder(context, context.body.order_id, { hold: true, toChange: true })
    if (order.subscription_id) throw invalid({ order_id: texts.has_subscription })
    values.order_id = order.id
  },
  check: async (context, values, before) => {
    const { order_id, starts_at, ends_at } = { ...before, ...values } as SubscriptionRow
    if (ends_at < starts_at) return { ends_at: 'before_start' }
    const taken =
      differ(values, before, 'starts_at', 'ends_at') && (await takenIn(context, order_id, { starts_at, ends_at }))
    return taken ? { ends_at: taken } : undefined
  },
  saved: (context, { id, order_id }) => tieOrder(context, order_id, { subscription_id: id }),
  async remove(context, { id, order_id }) {
    // Without its term, the order has what it rents for ever.
    const taken = await takenIn(context, order_id)
    if (taken) throw new Refusal(409, taken)
    await context.db.delete(salesSubscriptions).where(eq(salesSubscriptions.id, id))
  },
})

/** Gives a new order its subscription. */
export const startSubscription = async (context: Context, order_id: number, sent: unknown) =>
  (await subscriptionResource.create(context, { ...asObject(sent), order_id })).id

export default subscriptionResource
