/*
 * States which journals, payments and goods the shop's orders must have, and supplies random
 * trading to try those rules on. The invariants compare order rows with their traces elsewhere, by
 * the status that each order has now. `trade` first creates products and coupons as the owner and
 * then returns the actions that place and change orders. `sold` reads the orders back over the API
 * and adds up the completed ones.
 */
import { ecomOrderStatuses } from '@contract/marketplace'
import { modelClass } from '@contract/models'
import { sumOf } from '@contract/values'
import { sql } from 'drizzle-orm'
import { defineProof, movedExactly, none, paidOnTheSpot, repostsAlike, tracesOf } from '../../testing/proof'
import { paidOn } from '../payments'
import { base } from './catalog'
import { postOrder } from './follow'
import { ordersPath, type EComOrder } from './orders'
import { ecomOrders } from './tables'

/**
 * Refers to the order's row by its table name, so it fits only inside a query that selects from
 * `ecom_orders`.
 */
const traces = tracesOf(modelClass.ecomOrder, sql`ecom_orders.id`)
/**
 * Lines without an item, such as those of a digital product, are left out because they take
 * nothing from the stock.
 */
const goodsIn = (status: string) => sql`
  select order_id as document_id, item_id, qty as quantity from ecom_order_items
  join ecom_orders on ecom_orders.id = order_id where status = ${status} and item_id is not null`

/**
 * The first two queries select the orders that break the rule. A completed order with a total of
 * 150 needs payments that add up to 150, and in any other status they must add up to 0. A
 * completed order with a subtotal of 0 must have no journal.
 */
export default defineProof<'shopOrders'>({
  invariants: {
    'a completed order of the shop has its journal, and no other one has': none(sql`
      select id from ecom_orders where (status = 'completed' and subtotal > 0) <> ${traces.journal}`),
    // If finance has canceled the payment, the order waits to be paid again.
    'a completed order of the shop is paid, and no other one is': none(sql`
      select id from ecom_orders where case status when 'completed' then total else 0 end <> (
        select coalesce(sum(amount), 0) from scheduled_payments
        where payable_type = ${modelClass.ecomOrder} and payable_id = ecom_orders.id)`),
    'a completed order of the shop has moved exactly its goods': movedExactly(
      modelClass.ecomOrder,
      goodsIn('completed'),
    ),
    'a pending order of the shop holds exactly its goods': movedExactly(
      modelClass.ecomOrder,
      goodsIn('pending'),
      'pending',
    ),
    'posting all orders of the shop again changes nothing': repostsAlike(async context => {
      // Nothing is filtered here, so `postOrder` also gets pending and canceled orders and must
      // leave them as they were.
      for (const order of await context.db.select().from(ecomOrders)) await postOrder(context, order)
    }),
  },
  owed: sql`select customer_id, currency, total - ${paidOn(modelClass.ecomOrder, sql`ecom_orders.id`)} as amount
    from ecom_orders where status = 'completed' and customer_id is not null`,

  paths: { shopOrders: ordersPath },
  async trade({ owner, items, pick, chance, some, figure, quantity, send, on }) {
    const inBoth = (name: string) => ({ en: { name }, ar: { name } })
    const products: { id: number }[] = []
    const offer = async (body: object) =>
      products.push((await owner.post(`${base}/products`, { published: true, ...body })).body.data)
    for (const { id, name } of items)
      await offer({
        translations: inBoth(name),
        resource_type: modelClass.item,
        resource_id: id,
        sale_price: figure(90, 3),
      })
    await offer({ translations: inBoth('Voucher'), type: 'digital', price: figure(200, 3) })
    // This has to follow the products, because SHARE excludes the first of them by its id. FLAT
    // names no type and relies on the column's default.
    for (const coupon of [
      { code: 'FLAT', discount_value: 20 },
      { code: 'SHARE', discount_type: 'percentage', discount_value: 12.5, excluded_products: [products[0].id] },
    ])
      await owner.post(`${base}/coupons`, coupon)

    const order = () =>
      send('post', 'shopOrders', [], {
        phone_number: pick(['01001234567', '01001234568']),
        coupon_code: chance(0.4) ? pick(['FLAT', 'SHARE']) : null,
        items: some(() => ({ product_id: pick(products).id, qty: quantity() })),
      })
    // The new status is picked without a look at the present one, so an order may be asked to take
    // the status that it already has.
    const change = on('shopOrders', ({ id }) =>
      send('post', 'shopOrders', [id, 'status'], { status: pick(ecomOrderStatuses) }),
    )
    return [order, order, change, change]
  },
  async sold(owner) {
    const completed: EComOrder[] = []
    // `last` starts at 1 so that the first page is read in any case. The answer then tells how
    // many pages there are, and if it says 3, the loop runs three times.
    for (let page = 1, last = 1; page <= last; page++) {
      const { body } = await owner.get(`${ordersPath}?per_page=500&page=${page}`)
      completed.push(...body.data.filter(({ status }: EComOrder) => status === 'completed'))
      last = body.last_page
    }
    // Shop orders are reported without tax, so the same sum serves as the net figure.
    const sales = sumOf(completed, 'total')
    return { sales, paid: await paidOnTheSpot(owner, completed), net: sales, subtotals: sumOf(completed, 'subtotal') }
  },
})
