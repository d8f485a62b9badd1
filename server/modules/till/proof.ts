import { modelClass } from '@contract/models'
import { isLiveOrder, posOrderStatuses } from '@contract/till'
import { sumOf } from '@contract/values'
import { sql } from 'drizzle-orm'
import { automaticBalance, defineProof, none, repostsAlike } from '../../testing/proof'
import { paidOn } from '../payments'
import { postOrder } from './follow'
import type { PosOrder } from './record'
import { posOrders } from './tables'

const isLive = sql`pos_orders.status in ${posOrderStatuses.filter(isLiveOrder)}`
const ofOrders = sql`journals.source_type = ${modelClass.posOrder}`
const sumOfLive = (column: string) =>
  sql`(select coalesce(sum(${sql.identifier(column)}), 0) from pos_orders where ${isLive})`
const paid = paidOn(modelClass.posOrder, sql`pos_orders.id`)
const isOf = (table: string, type: string, id: string) =>
  sql`${sql.identifier(table)}.${sql.identifier(type)} = ${modelClass.posOrder} and ${sql.identifier(table)}.${sql.identifier(id)} = pos_orders.id`
const hasJournal = sql`exists (select from journals where ${isOf('journals', 'source_type', 'source_id')})`
const hasPayment = sql`exists (select from scheduled_payments where ${isOf('scheduled_payments', 'payable_type', 'payable_id')})`
const hasNote = sql`exists (select from stock_transactions
  where ${isOf('stock_transactions', 'reference_type', 'reference_id')} and state <> 'canceled')`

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
            where ${isOf('scheduled_payments', 'payable_type', 'payable_id')}))`),
    'an order that is called off has no journal, payment or note': none(sql`
      select id from pos_orders where not ${isLive} and (${hasJournal} or ${hasPayment} or ${hasNote})`),
    'an order that moves goods has moved exactly its own': none(sql`
      select * from (
        select order_id, item_id, sum(line.quantity) as quantity from pos_order_items line
        join pos_orders on pos_orders.id = order_id join items on items.id = item_id
        where ${isLive} and warehouse_id is not null and line.quantity > 0 and not is_service group by 1, 2
      ) sold full join (
        select reference_id as order_id, item_id, sum(line.quantity) as quantity from stock_transaction_items line
        join stock_transactions note on note.id = transaction_id
        where reference_type = ${modelClass.posOrder} and state = 'completed' group by 1, 2
      ) moved using (order_id, item_id, quantity) where sold is null or moved is null`),
    'posting all orders of the till again changes nothing': repostsAlike(async context => {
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
    await owner.post('modules/pos/sessions/start', { device_id: body.data.id })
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
    for (let page = 1, last = 1; page <= last; page++) {
      const { body } = await owner.get(`modules/pos/orders?branch_id=all&per_page=500&page=${page}`)
      live.push(...body.data.filter((order: PosOrder) => isLiveOrder(order.status)))
      last = body.last_page
    }
    const sum = (figure: keyof PosOrder) => sumOf(live, figure)
    const [sales, tax] = [sum('total'), sum('tax_amount')]
    const subtotals = sales - tax - sum('delivery_cost')
    return { sales, paid: sales, tax, subtotals, net: subtotals - sum('services_amount') }
  },
})
