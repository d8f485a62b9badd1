/*
 * Handles marketplace orders from placing them to reading them and changing their status. A new
 * order goes from place to orderResource.create, where complete lets price work out names, prices,
 * discounts and totals, and check then compares the goods with the free stock. That sequence
 * matters, because check reads the item_id and name that priceLines writes on the lines. A status
 * change passes from changeStatus through the same hooks but leaves the prices alone. In both
 * cases saved hands the order to followOrder if its status is new.
 */
import { couponDiscounts, ecomOrderStatuses } from '@contract/marketplace'
import { roundMoney } from '@contract/money'
import { exactSum, sumOf, valueCasts } from '@contract/values'
import { and, eq, exists, like, or, sql } from 'drizzle-orm'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { post } from '../../core/endpoint'
import { changingTables } from '../../core/events'
import { linesOf, takingLines } from '../../core/lines'
import { onceByKey } from '../../core/once'
import { asId, asText } from '../../core/query'
import {
  idsOf,
  one,
  only,
  outside,
  record,
  shownOnlyWithout,
  type Field,
  type Found,
  type RecordFrom,
} from '../../core/record'
import { invalid } from '../../core/refusal'
import { during, resource } from '../../core/resource'
import { contains } from '../../core/search'
import { filled, type Words } from '../../core/texts'
import { userName, userRecord } from '../auth/users'
import { users } from '../auth/tables'
import { holdBooks } from '../books'
import { baseCurrency } from '../common/exchange-rates'
import { dialledNumber, openableCustomers, ownCustomers } from '../customers'
import { customers } from '../customers/tables'
import { base } from './catalog'
import { refusedCoupon, refuseUsedCoupon, validCoupon } from './coupons'
import { followOrder } from './follow'
import { shortProduct, soldProducts } from './products'
import { countsStock, freeStock, shopBranch } from './stock'
import { ecomOrderItems, ecomOrders, type EComOrderRow } from './tables'
import { texts } from './texts'

export const ordersPath = `${base}/orders`

type OrderLine = typeof ecomOrderItems.$inferSelect

const orderLines = linesOf(ecomOrderItems, 'order_id', {
  fields: ['product_id', 'qty'],
  required: true,
  complete(_context, line) {
    // Uses exactly the quantity that the column can store and the stock can move, so that the price fits it.
    line.qty = valueCasts.number(line.qty, 3)
  },
})

const account = only(userRecord, ['id', 'name', 'phone_number', 'avatar', 'previewable_avatar'])

/** Members without the right to change customers can only read them. */
const isOfOthers: Field<boolean> = (context, rows) =>
  context.can('common_update_customers') ? outside(customers, ownCustomers)(context, rows) : rows.map(() => true)

/** The customer who has placed the order. */
const buyer = only(record(customers, { user: one('user_id', () => account), is_of_others: isOfOthers }), [
  'id',
  'user',
  'is_of_others',
])
type Buyer = Found<typeof buyer>

/** The ids of the orders before and after this one. */
const neighbour =
  (side: 'before' | 'after'): Field<number | null> =>
  async ({ db }, rows) => {
    // Looks for the nearest id that exists, so gaps do not matter: with orders 3, 5 and 9, order 5
    // gets 3 before it and 9 after it.
    const nearest =
      side === 'before'
        ? sql`(select max(id) from ${ecomOrders} where id < given.id)`
        : sql`(select min(id) from ${ecomOrders} where id > given.id)`
    const found = await db
      .select({ id: sql<number>`given.id`, other: sql<number | null>`${nearest}` })
      .from(sql`unnest(${sql.param(idsOf(rows))}::int[]) given (id)`)
    // One query answers for all rows, but SQL promises no order for its results, so they are
    // matched back by id. The first and last orders get null on their open side.
    const others = new Map(found.map(({ id, other }) => [id, other]))
    return rows.map(({ id }) => others.get(id) ?? null)
  }

export const orderRecord = record(ecomOrders, {
  customer: one('customer_id', () => buyer),
  user: (_context: Context, _rows: EComOrderRow[], records: { customer: Buyer | null }[]) =>
    records.map(({ customer }) => customer?.user ?? null),
  items: orderLines.field({
    name: ({ locale }: Context, lines: OrderLine[]) => lines.map(({ name }) => name[locale]),
    product: one('product_id', () => shortProduct),
  }),
  previous_order_id: neighbour('before'),
  next_order_id: neighbour('after'),
  is_of_others: shownOnlyWithout('ecom_modify_orders'),
})

export type EComOrder = RecordFrom<typeof orderRecord>

/** Searches by the order's number, by phone number in any form, or by the customer's name. */
const sought = (given: unknown, { db }: Context) => {
  const text = asText(given)
  if (!text) return
  // At most nine digits count as an order number, which keeps the value within a 32-bit integer.
  // Both 12 and #12 look for order 12.
  const number = /^#?\s*(\d{1,9})$/.exec(text)?.[1]
  // Leading zeros are dropped so that a number typed in local form is found inside one stored with
  // other digits in front: (079) 123-4567 becomes 791234567. Text with other characters, such as
  // #12, sets no phone condition.
  const digits = /^[\d\s()+-]+$/.test(text) ? text.replace(/\D/g, '').replace(/^0+/, '') : ''
  const named = db
    .select({ id: customers.id })
    .from(customers)
    .innerJoin(users, eq(users.id, customers.user_id))
    .where(sql`${customers.id} = ${ecomOrders.customer_id} and ${contains(userName, text)}`)
  return or(
    exists(named),
    number ? eq(ecomOrders.id, Number(number)) : undefined,
    digits ? like(ecomOrders.phone_number, `%${digits}%`) : undefined,
  )
}

/**
 * Only builds the refusal; the callers throw it. The index counts from zero, so the third line is
 * reported under items.2.product_id.
 */
const refusedProduct = (index: number, text: Words, product: OrderLine['name'], values = {}, field = 'product_id') => {
  const told = filled(text, { product, ...values })
  return invalid({ [`items.${index}.${field}`]: told }, told)
}

type Lines = Awaited<ReturnType<typeof orderLines.read>>

/** Refuses quantities that are not free. Goods reserved for others do not count as free. */
const refuseMissing = async (context: Context, branch_id: number, lines: Lines) => {
  if (!countsStock(context)) return
  const free = await freeStock(
    context,
    branch_id,
    lines.flatMap(({ item_id }) => item_id ?? []),
  )
  for (const [index, { item_id, name, qty }] of lines.entries()) {
    if (!item_id) continue
    const left = free.get(item_id) ?? 0
    if (qty > left) throw refusedProduct(index, left > 0 ? texts.too_few_free : texts.none_free, name, { free: left })
    // What this line takes is subtracted before the next is checked, because several lines can
    // draw on the same item. With 5 free and two lines of 3, the first leaves 2 and the second is
    // refused with free 2.
    free.set(item_id, exactSum([left, -qty]))
  }
}

/** Takes the present names and prices of the products. */
const priceLines = async (context: Context, lines: Lines, currency: string) => {
  const products = await soldProducts(
    context,
    lines.map(line => line.product_id),
  )
  return lines.map((line, index) => {
    const {
      id,
      name,
      published,
      deleted_at,
      resource,
      pays: price,
      category_id,
      on_sale,
    } = products.get(line.product_id)!
    // Written as a negation so that NaN is refused along with zero and negative quantities.
    if (!(line.qty > 0)) throw refusedProduct(index, texts.no_quantity, name, {}, 'qty')
    if (!published || deleted_at) throw refusedProduct(index, texts.not_sold, name)
    const amount = roundMoney(price * line.qty, currency)
    // Services and products without an item get a null item_id, which makes refuseMissing skip
    // them.
    Object.assign(line, { name, price, amount, item_id: resource && !resource.is_service ? resource.id : null })
    return { product_id: id, category_id, on_sale, amount }
  })
}

/**
 * For a new order, requests send only products and quantities, the buyer and his notes. Everything else is worked out
 * here.
 */
const price = async (context: Context, values: Partial<EComOrderRow>, lines: Lines) => {
  const currency = await baseCurrency(context)
  const priced = await priceLines(context, lines, currency)
  const subtotal = sumOf(priced, 'amount')
  const { coupon_code: code, customer_id, phone_number = '' } = values
  // One discount per line, in the order of the lines. Without a coupon they stay zero and the sums
  // below still work.
  let discounts = lines.map(() => 0)
  if (code) {
    const { coupon, terms } = await validCoupon(context, code, subtotal, currency, { customer_id, phone_number })
    const taken = couponDiscounts(terms, priced, currency)
    if (!taken) throw refusedCoupon(texts.coupon_unfit, code)
    discounts = taken
    Object.assign(values, { coupon_id: coupon.id, coupon_code: coupon.code })
  }
  // Amounts of 10 and 5 with discounts of 2 and 1 give net amounts of 8 and 4, a discount_amount
  // of 3 and a total of 12, so the net amounts add up to the total.
  lines.forEach((line, index) => (line.net_amount = exactSum([line.amount, -discounts[index]])))
  const discount_amount = exactSum(discounts)
  const total = exactSum([subtotal, -discount_amount])
  Object.assign(values, { currency, subtotal, discount_amount, total, quantity: sumOf(lines, 'qty') })
}

const changing = { can: 'ecom_modify_orders' } as const

const orderResource = resource(ordersPath, orderRecord, {
  methods: ['list', 'get'],
  // Which of these fields a request can really change is decided by the endpoints below.
  fields: ['branch_id', 'customer_id', 'phone_number', 'notes', 'coupon_code', 'status'],
  everyBranch: true,
  lines: { items: orderLines },
  rights: { view: 'ecom_view_orders', update: changing.can },
  where: {
    date_range: (range, context) => during(ecomOrders.created_at, range, context),
    search: sought,
  },
  async complete(context, values, before, { items }) {
    await holdBooks(context)
    // Prices are worked out once, at creation. A later update goes on to the status alone, so the
    // order keeps the prices it was placed at.
    if (!before) return price(context, values, items)
    // Reaching completed stamps the time, and moving to another status clears it. Sending the same
    // status again keeps the first time.
    if (values.status !== before.status) values.completed_at = values.status === 'completed' ? now(context) : null
  },
  async check(context, values, before, { items }) {
    // Goes on only for a new order or one brought back from canceled. Otherwise the order already
    // holds its goods or, when canceled, needs none.
    if (before && (before.status !== 'canceled' || values.status === 'canceled')) return
    // An active order reserves its goods and one use of its coupon.
    await refuseMissing(context, (before?.branch_id ?? values.branch_id)!, items)
    // An order brought back does not pass through price, so its coupon is checked here. A new
    // order had its coupon checked by validCoupon.
    if (before) await refuseUsedCoupon(context, before)
  },
  async saved(context, order, _body, before) {
    if (order.status !== before?.status) await followOrder(context, order, before)
  },
})
changingTables.add(ecomOrders)

/** The customer with this user, if the caller may open him. */
const customerOf = async (context: Context) => {
  const { db, body } = context
  if (!body.user_id) return null
  const [customer] = await db
    .select({ id: customers.id })
    .from(customers)
    .where(and(eq(customers.user_id, asId(body.user_id) ?? 0), openableCustomers(context)))
  // The answer is the same whether no customer has this user or the caller may not open him, so it
  // does not tell which.
  if (!customer) throw invalid({ user_id: 'missing_record' })
  return customer.id
}

const place = async (context: Context) => {
  // Besides the phone number and user_id read below, only these fields are taken from the body. A
  // price, status or branch sent along has no effect.
  const { items, notes, coupon_code } = context.body
  const phone_number = await dialledNumber(context, asText(context.body.phone_number))
  const customer_id = await customerOf(context)
  const branch_id = await shopBranch(context)
  return done(
    context,
    'created',
    await orderResource.create(context, { branch_id, customer_id, phone_number, notes, coupon_code, items }),
  )
}

const changeStatus = async (context: Context) => {
  const { params, body } = context
  const status = ecomOrderStatuses.find(known => known === body.status)
  if (!status) throw invalid({ status: body.status ? 'wrong' : 'required' })
  return done(context, 'updated', await orderResource.update(context, params.id, { status }))
}

export default [
  ...orderResource,
  // For the shop's program; no page of the client uses it.
  post(ordersPath, context => onceByKey(context, context.body.key, () => place(context)), {
    ...changing,
    ...takingLines('items'),
  }),
  post(`${ordersPath}/{id}/status`, changeStatus, changing),
]
