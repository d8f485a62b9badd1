/*
 * Measures how fast the shop's endpoints answer on a database of realistic size. One fill writes
 * the catalog and 100,000 orders in plain SQL, then puts goods into stock through the normal stock
 * code. The figures after it time lists, a search, placing and completing orders, and the yearly
 * report, some of them next to a bare SQL baseline. They run in order and depend on each other:
 * completing needs the orders that the placing figure has left behind.
 */
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'
import { rowsOf } from '../../testing/proof'
import { moveStock } from '../stock'
import { base } from './catalog'
import { ordersPath } from './orders'

export default defineBench(async ({ owner, fill, figure }) => {
  // Works only inside a query that has a column or series called n, which it appends to the name
  // in both languages.
  const name = (table: string) =>
    sql`jsonb_build_object('en', ${table}::text || ' ' || n, 'ar', ${table}::text || ' ' || n)`
  // Set by the last step of the fill and read by the order figures, so the fill has to be awaited
  // first.
  let goods: number[] = []
  // The order of the statements matters: products look up the smallest id of categories and items,
  // orders that of customers, and order lines that of products.
  await fill(
    sql`insert into customers (company_name, country_code, referral)
      select 'Customer ' || n, 'EG', 'other' from generate_series(1, 2000) n`,
    sql`insert into items (name, price, cost) select 'Item ' || n, 100, 60 from generate_series(1, 4000) n`,
    sql`insert into warehouses (branch_id, display_id, name) select min(id), 99, 'Shop' from branches`,
    sql`insert into ecom_categories (name, slug, published)
      select ${name('Category')}, 'category-' || n, true from generate_series(1, 50) n`,
    sql`insert into ecom_products (name, slug, published, category_id, price, resource_type, resource_id)
      select ${name('Product')}, 'product-' || n, true, (select min(id) from ecom_categories) + n % 50, 100,
        case when n <= 4000 then ${modelClass.item}::text end,
        case when n <= 4000 then (select min(id) from items) + n - 1 end
      from generate_series(1, 5000) n`,
    sql`insert into ecom_orders (branch_id, customer_id, phone_number, status, completed_at, currency, subtotal, total,
        quantity, created_at, updated_at)
      select (select min(id) from branches), case when n % 3 = 0 then (select min(id) from customers) + n % 2000 end,
        '+2010' || lpad(n::text, 8, '0'), case when n % 20 = 0 then 'canceled' else 'completed' end,
        case when n % 20 > 0 then at end, 'EGP', 500, 500, 5, at, at
      from generate_series(1, 100000) n, lateral (select now() - (100000 - n) * interval '5 minutes' as at) moment`,
    sql`insert into ecom_order_items (order_id, position, product_id, name, qty, price, amount, net_amount)
      select id, n, (select min(id) from ecom_products) + (id * 5 + n) % 5000, ${name('Product')}, 1, 100, 100, 100
      from ecom_orders, generate_series(0, 4) n`,
    async context => {
      const [{ id: warehouse_id }] = await rowsOf<{ id: number }>(context, sql`select id from warehouses`)
      // The first five products are tied to items, as are all up to number 4000, so selling them
      // moves stock.
      const found = await rowsOf<{ id: number; item_id: number }>(
        context,
        sql`select id, resource_id as item_id from ecom_products order by id limit 5`,
      )
      goods = found.map(({ id }) => id)
      // An order takes one piece of each, so 1000 pieces outlast the runs below.
      const lines = found.map(({ item_id }) => ({ item_id, quantity: 1000, cost: 60 }))
      await moveStock(context, { type: 'opening_stock', warehouse_id, date: new Date(Date.now() - 86_400_000), lines })
    },
  )

  // Page 40 with 20 rows skips 39 * 20 = 780 rows, the same as the baseline.
  await figure('20 of 100,000 orders with 500,000 lines', () => owner.get(`${ordersPath}?per_page=20&page=40`), {
    baseline: sql`select * from ecom_orders order by id desc limit 20 offset 780`,
    atMost: 50,
  })
  await figure('20 of 5,000 products', () => owner.get(`${base}/products?per_page=20&page=100`), {
    baseline: sql`select * from ecom_products order by id desc limit 20 offset 1980`,
    atMost: 50,
  })
  // Order 77777 is stored with +201000077777, so the search has to match a number typed in its
  // local form.
  await figure('Finding an order by its phone number', () => owner.get(`${ordersPath}?search=01000077777`))

  const items = goods.map(product_id => ({ product_id, qty: 1 }))
  const order = () => owner.post(ordersPath, { items, phone_number: '01001234567' })
  await figure('An order of 5 lines, whose goods are held', order, { atMost: 100 })
  const { id } = (await order()).body.data
  // Counts down from the newest order, so run 0 completes the last one placed. This needs the
  // figure above to have placed at least 99 orders, with no gaps in their ids.
  const pending: number[] = Array.from({ length: 100 }, (_, index) => id - index)
  await figure(
    'Completing an order of 5 lines, with money and goods',
    run => owner.post(`${ordersPath}/${pending[run]}/status`, { status: 'completed' }),
    { atMost: 100 },
  )

  // The orders lie five minutes apart, so all 100,000 span about 347 days and fall within this
  // year.
  const year = new Date(Date.now() - 365 * 86_400_000).toISOString()
  await figure(
    'The dashboard of a year',
    () => owner.get(`${base}/reports/overview?date_range[]=${year}&date_range[]=${new Date().toISOString()}`),
    {
      baseline: sql`select count(*), sum(total), sum(quantity) from ecom_orders
        where created_at > ${year}::timestamptz and status <> 'canceled'`,
      atMostTimes: 1.5,
      atMost: 1000,
    },
  )
})
