/*
 * Measures how fast the till answers once a database holds 100,000 orders with 500,000 lines. The
 * inserts build on each other: a branch gets a warehouse, that a device, that a session, and the
 * orders and their lines hang on it. A last step puts five items into stock and keeps their ids
 * for the sale further down. Then the list, the boards, the changes, a search, a sale and a year's
 * report are requested as the owner, some of them next to a plain query as baseline.
 */
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'
import { rowsOf } from '../../testing/proof'
import { moveStock } from '../stock'
import { ordersPath } from './orders'
import { base } from './sessions'

export default defineBench(async ({ owner, fill, figure }) => {
  let goods: number[] = []
  // Ends in a bare `loading_mode`, because the loop over the boards appends `=kds&kds_status=all`
  // and the like.
  const boards = `${ordersPath}?per_page=20&loading_mode`
  // The orders come from sessions times 100,000 numbers, so a second device would multiply them.
  // They lie five minutes apart, and only the newest 20 are still in progress. The session is
  // stored without an end, since a sale needs a running one.
  await fill(
    sql`insert into customers (company_name, country_code, referral)
      select 'Customer ' || n, 'EG', 'other' from generate_series(1, 2000) n`,
    sql`insert into items (name, price, cost) select 'Item ' || n, 100, 60 from generate_series(1, 1000) n`,
    sql`insert into warehouses (branch_id, display_id, name) select min(id), 99, 'Shop' from branches`,
    sql`insert into pos_devices (name, branch_id, warehouse_id) select 'Counter', branch_id, id from warehouses`,
    sql`insert into pos_sessions (member_id, device_id) select ${owner.id}, id from pos_devices`,
    sql`insert into pos_orders (branch_id, display_id, session_id, device_id, member_id, customer_id, status, delivery_type,
        currency, subtotal, total, tax_amount, paid_amount, quantity, created_at, updated_at)
      select branch_id, 1000 + n, pos_sessions.id, device_id, member_id, (select min(id) from customers) + n % 2000,
        case when n > 99980 then (array['pending', 'preparing', 'finished', 'handed'])[1 + n % 4]
          when n % 50 = 0 then 'canceled' else 'delivered' end,
        (array['in_house', 'takeaway', 'delivery'])[1 + n % 3], 'EGP', 500, 570, 70, 570, 5, at, at
      from pos_sessions join pos_devices on pos_devices.id = device_id, generate_series(1, 100000) n,
        lateral (select now() - (100000 - n) * interval '5 minutes' as at) moment`,
    sql`insert into pos_order_items (order_id, position, item_id, name, price, quantity, amount, net_amount)
      select id, n, (select min(id) from items) + (id * 5 + n) % 1000, 'Item', 100, 1, 100, 100
      from pos_orders, generate_series(0, 4) n`,
    async context => {
      const idsIn = async (table: string) =>
        (await rowsOf<{ id: number }>(context, sql`select id from ${sql.identifier(table)} order by id limit 5`)).map(
          ({ id }) => id,
        )
      const [warehouse_id] = await idsIn('warehouses')
      // Kept outside the callback, because the measured sale sells these same five items.
      goods = await idsIn('items')
      const lines = goods.map(item_id => ({ item_id, quantity: 1000, cost: 60 }))
      // Dated 86,400,000 ms back, one day, so the goods are in stock before the sale.
      await moveStock(context, { type: 'opening_stock', warehouse_id, date: new Date(Date.now() - 86_400_000), lines })
    },
  )
  await owner.post('modules/settings', { group: 'pos', key: 'creates_wsm_transactions', value: true })

  // Page 40 of 20 skips 39 * 20 = 780 orders, the offset of the baseline.
  await figure('20 of 100,000 orders with 500,000 lines', () => owner.get(`${ordersPath}?per_page=20&page=40`), {
    baseline: sql`select * from pos_orders order by id desc limit 20 offset 780`,
    atMost: 50,
  })
  for (const [board, tabs] of Object.entries({ kds: ['all', 'unfinished', 'delayed'], dms: ['all', 'picked_up'] }))
    for (const tab of tabs)
      await figure(`The board "${board}", ${tab}`, () => owner.get(`${boards}=${board}&${board}_status=${tab}`), {
        atMost: 50,
      })
  await figure('What has changed for the kitchen', () => owner.get(`${ordersPath}/changes?loading_mode=kds`), {
    atMost: 50,
  })
  await figure('Finding an order by its customer', () => owner.get(`${ordersPath}?search=Customer 77`))

  // Five lines of 1 * 100 make 500, the amount paid below. A sale that is paid less than its total
  // is refused.
  const products = goods.map(item_id => ({ item_id, price: 100, quantity: 1 }))
  await figure(
    'A sale of 5 lines, with money and goods',
    () => owner.post(ordersPath, { products, paid_amount: 500 }),
    {
      atMost: 100,
    },
  )

  // 100,000 orders at five minutes each span about 347 days, so a year takes in all of them.
  const year = new Date(Date.now() - 365 * 86_400_000).toISOString()
  await figure(
    'The report of a year',
    () => owner.get(`${base}/reports/overview?date_range[]=${year}&date_range[]=${new Date().toISOString()}`),
    {
      baseline: sql`select min(created_at), extract(hour from created_at), branch_id, delivery_type, status, count(*),
          sum(total), sum(subtotal), sum(tax_amount), sum(discount_amount), sum(quantity)
        from pos_orders where created_at > ${year}::timestamptz group by created_at::date, 2, 3, 4, 5`,
      atMostTimes: 1.5,
      atMost: 1000,
    },
  )
})
