/*
 * Trades at random on the till and states what must hold afterwards. `trade` sets up rates, a
 * device and a session and returns the actions to draw from, which send real requests. The
 * invariants then compare the stored orders with journals, payments and stock in SQL, and `sold`
 * adds up the live orders from the list to give the figures of the till. Whether an order is live
 * comes from `isLiveOrder` in both, once as a list of statuses for SQL and once as a call.
 */
import { modelClass } from '@contract/models'
import { isLiveOrder, posOrderStatuses } from '@contract/till'
import { sumOf } from '@contract/values'
import { sql } from 'drizzle-orm'
import {
  automaticBalance,
  defineProof,
  movedExactly,
  none,
  paidOnTheSpot,
  repostsAlike,
  tracesOf,
} from '../../testing/proof'
import { paidOn } from '../payments'
import { postOrder } from './follow'
import type { PosOrder } from './record'
import { posOrders } from './tables'

const isLive = sql`pos_orders.status in ${posOrderStatuses.filter(isLiveOrder)}`
const ofOrders = sql`journals.source_type = ${modelClass.posOrder}`
/**
 * Without a live order the sum would be null, and a comparison with null never reports a
 * difference; hence the 0.
 */
const sumOfLive = (column: string) =>
  sql`(select coalesce(sum(${sql.identifier(column)}), 0) from pos_orders where ${isLive})`
const paid = paidOn(modelClass.posOrder, sql`pos_orders.id`)
const traces = tracesOf(modelClass.posOrder, sql`pos_orders.id`)

/**
 * The queries under `none` look for violations, so they must find no row. The first one selects
 * from a single row without columns, so its condition alone decides whether a row comes out. Tax
 * and shipping are credited, which makes their balances negative, so the sign is turned before
 * comparing. The one about walk-in customers also includes journals of revenues linked to the
 * order by its scheduled payments, since the sale is in one journal and the money in another.
 */
export default defineProof<'tillOrders'>({
  invariants: {
    'VAT and shipping out of the till are those of its live orders': none(sql`
      select from (select) books where -${automaticBalance('vatOut', ofOrders)} <> ${sumOfLive('tax_amount')}
        or -${automaticBalance('shipping', ofOrders)} <> ${sumOfLive('delivery_cost')}`),
    'the account of walk-in customers holds nothing of a paid order of the till': none(sql`
      select pos_orders.id from pos_orders where ${isLive} and customer_id is null and ${paid} = total and 0 <> (
        select coalesce(sum(currency_debit - currency_credit), 0) from journal_lines
        join accounts on accounts.id = account_id and role = 'walkIn' join journals on journals.id = journal_id
        where (source_type, source_id) in (
          select ${modelClass.posOrder}::text, pos_orders.id
          union all select ${modelClass.gfRevenue}::text, revenue_id from scheduled_payments
            where payable_type = ${modelClass.posOrder} and payable_id = pos_orders.id))`),
    'an order that is called off has no journal, payment or note': none(sql`
      select id from pos_orders where not ${isLive} and (${traces.journal} or ${traces.payment} or ${traces.note})`),
    'an order that moves goods has moved exactly its own': movedExactly(
      modelClass.posOrder,
      sql`select order_id as document_id, item_id, line.quantity from pos_order_items line
        join pos_orders on pos_orders.id = order_id join items on items.id = item_id
        where ${isLive} and warehouse_id is not null and line.quantity > 0 and not is_service`,
    ),
    'posting all orders of the till again changes nothing': repostsAlike(async context => {
      // Includes orders that were called off, for which posting again means removing a journal
      // that is already gone.
      for (const order of await context.db.select().from(posOrders)) await postOrder(context, order)
    }),
  },
  owed: sql`select customer_id, currency, total - ${paid} as amount from pos_orders
    where ${isLive} and customer_id is not null`,

  paths: { tillOrders: 'modules/pos/orders' },
  async trade({ owner, warehouses, customers, items, pick, chance, some, figure, quantity, send, on }) {
    for (const [key, value] of Object.entries({ services_rate: 12, vat_rate: 14, creates_wsm_transactions: true }))
      await owner.post('modules/settings', { group: 'pos', key, value })
    const { id: warehouse_id, branch_id } = warehouses[0]
    const { body } = await owner.post('modules/pos/devices', { name: 'Counter', branch_id, warehouse_id })
    // A sale is refused without a running session, and the session needs the device from the line
    // before.
    await owner.post('modules/pos/sessions/start', { device_id: body.data.id })
    // The amount paid is fixed, and must stay above what a random cart can cost, or the sale is
    // refused. About half of the sales go to walk-in customers. Delivery cost is sent for all
    // types, but `sell` takes it only for deliveries.
    const sell = () =>
      send('post', 'tillOrders', [], {
        customer_id: chance(0.5) ? pick(customers).id : null,
        delivery_type: pick(['in_house', 'takeaway', 'delivery']),
        delivery_cost: figure(30, 3),
        paid_amount: 9000,
        products: some(() => ({
          item_id: pick(items).id,
          price: figure(200, 3),
          quantity: quantity(),
          discount_type: pick(['none', 'flat', 'percentage']),
          discount_value: figure(20, 3),
        })),
      })
    // These changes use the general endpoint, which, unlike the boards, accepts any status. So
    // orders are also called off and reactivated, the cases in which journal, payment and goods
    // have to follow.
    return [
      sell,
      sell,
      on('tillOrders', ({ id }) => send('put', 'tillOrders', [id], { status: pick(posOrderStatuses) })),
      on('tillOrders', ({ id }) => send('put', 'tillOrders', [id], { status: pick(['canceled', 'declined']) })),
      on(
        'tillOrders',
        ({ id }) => send('delete', 'tillOrders', [id]),
        () => chance(0.3),
      ),
    ]
  },
  async sold(owner) {
    const live: PosOrder[] = []
    // `last` starts at 1 so that the first page is read, and then follows the answer: 1,200 orders
    // take three pages of 500.
    for (let page = 1, last = 1; page <= last; page++) {
      const { body } = await owner.get(`modules/pos/orders?branch_id=all&per_page=500&page=${page}`)
      live.push(...body.data.filter((order: PosOrder) => isLiveOrder(order.status)))
      last = body.last_page
    }
    const sum = (figure: keyof PosOrder) => sumOf(live, figure)
    const [sales, tax] = [sum('total'), sum('tax_amount')]
    // A total of 670 with 70 tax, 30 delivery and 60 service gives a subtotal of 570 and a net of
    // 510.
    const subtotals = sales - tax - sum('delivery_cost')
    return { sales, paid: await paidOnTheSpot(owner, live), tax, subtotals, net: subtotals - sum('services_amount') }
  },
})
