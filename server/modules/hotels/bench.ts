/*
 * Fills the tables of a travel desk with many rows and measures the requests that search, list and
 * sum them up. The fill comes first, as all requests read its rows: 200 hotels, 2,000 rooms,
 * 40,000 rates, 50,000 packages and 200,000 stays. Each figure takes a request and a limit, and
 * the reports also take plain SQL over the same tables as a baseline.
 */
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'
import { path } from './hotels'

const byReport = { atMost: 300 }
/**
 * A day such as 2026-01-31, counted from now and cut off in UTC; 864e5 milliseconds are one day.
 * Negative numbers give days in the past.
 */
const day = (days: number) => new Date(Date.now() + days * 864e5).toISOString().slice(0, 10)

export default defineBench(async ({ owner, fill, figure }) => {
  // The statements build on each other, so their order counts: rooms look up hotels, and packages
  // are made from the orders. Adding n % 200 to the lowest id only hits a hotel if the ids have no
  // gaps. A room gets 100 stays of 1 to 5 nights, from 500 days ago to about 300 days ahead, and
  // 20 rates, each starting the day after the one before it ends.
  await fill(
    sql`insert into customers (company_name, country_code, referral, marketing_provider)
      select 'Guest ' || n, 'EG', 'Google', 'Agency ' || n % 10 from generate_series(1, 5000) n`,
    sql`insert into hms_hotels (member_id, name, address, country_code, city_id)
      select ${owner.id}::int, 'Hotel ' || n, 'Beach', 'EG', 1 from generate_series(1, 200) n`,
    sql`insert into hms_rooms (hotel_id, name, category, type, stock, base_price)
      select (select min(id) from hms_hotels) + n % 200, 'Room ' || n, 'deluxe', '["double"]', 3, 100 from generate_series(1, 2000) n`,
    sql`insert into hms_room_rates (hotel_id, room_id, room_type, starts_at, ends_at, retail_price, wholesale_price, group_price)
      select hotel_id, id, 'double', current_date - 100 + n * 20, current_date - 81 + n * 20, 90, 80, 0
      from hms_rooms, generate_series(1, 20) n`,
    sql`insert into sales_orders (number, branch_id, customer_id, currency, currency_rate, currency_sales, sales, saleable_type)
      select n, (select min(id) from branches), (select max(id) from customers) - n % 5000, 'EGP', 1, 200, 200,
        ${modelClass.hmsReservation}::text from generate_series(1, 50000) n`,
    sql`insert into hms_reservations (member_id, customer_id, hotel_id, sales_order_id, is_hotel_reservation, created_at)
      select ${owner.id}::int, customer_id, (select min(id) from hms_hotels) + id % 200, id, true, now() - id % 700 * interval '1 day'
      from sales_orders`,
    sql`insert into hms_room_reservations (member_id, hotel_id, room_id, reservation_id, starts_at, ends_at, nights, room_type, created_at)
      select ${owner.id}::int, room.hotel_id, room.id, (select min(id) from hms_reservations) + n % 50000, at, at + 1 + n % 5, 1 + n % 5,
        'double', now() - n % 700 * interval '1 day'
      from generate_series(1, 200000) n join hms_rooms room on room.id = (select min(id) from hms_rooms) + n % 2000,
        lateral (select current_date - 500 + n / 2000 * 8 + n % 7 as at) days`,
  )
  // From the 3rd day ahead to the 17th are 14 nights, as the day of departure is not one. Both
  // days lie within the time that the stays and rates above cover.
  const [first, last] = [day(3), day(17)]
  await figure(
    'Rooms that are free for 14 nights',
    () => owner.get(`${path}/rooms/availability?checkin_range[]=${first}&checkin_range[]=${last}`),
    { atMost: 100 },
  )
  await figure('20 of 200,000 stays', () => owner.get(`${path}/hotels/all/room-reservations/global?per_page=20`), {
    atMost: 50,
  })
  await figure('20 of 50,000 packages', () => owner.get(`${path}/reservations?per_page=20`), { atMost: 50 })
  // Whichever hotel comes first will do: each has 10 rooms and so 1,000 stays.
  const { id } = (await owner.get(`${path}/hotels`)).body.data[0]
  await figure(
    "A month of a hotel's calendar",
    () => owner.get(`${path}/hotels/${id}/room-reservations?per_page=500&period[]=${day(-15)}&period[]=${day(15)}`),
    { atMost: 100 },
  )

  const reports = `${path}/reports`
  // Payments and lines are summed by order before they are joined. Joined row by row, an order
  // with two payments and three lines would appear six times, and its sales would be summed six
  // times.
  const withOrders = sql`hms_reservations left join sales_orders on sales_orders.id = sales_order_id
    left join (select order_id, sum(amount) as paid from scheduled_payments group by 1) plan on plan.order_id = sales_orders.id
    left join (select order_id, sum(sales_order_items.cost * quantity) as cost from sales_order_items group by 1) lines on lines.order_id = sales_orders.id
    left join customers on customers.id = hms_reservations.customer_id left join hms_hotels on hms_hotels.id = hms_reservations.hotel_id`
  // The two queries that a page of a list comes down to: 15 rows, and the number of all.
  const page = [
    sql`select hms_reservations.*, sales, paid, lines.cost, customers.company_name, hms_hotels.name from ${withOrders} order by hms_reservations.id desc limit 15`,
    sql`select count(*) from hms_reservations`,
  ]
  await figure('The overview of the travel desk', () => owner.get(`${reports}/overview`), {
    baseline: [
      sql`select count(*) from hms_room_reservations`,
      sql`select is_hotel_reservation, hotel_reservation_status, count(*) from hms_reservations group by 1, 2`,
      sql`select sum(sales), sum(paid), sum(lines.cost) from ${withOrders}`,
      sql`select created_at::date, sum(sales) from sales_orders where created_at >= date_trunc('month', now()) group by 1`,
    ],
    ...byReport,
  })
  await figure('Packages with their payments', () => owner.get(`${reports}/reservations`), {
    baseline: page,
    ...byReport,
  })
  await figure('Packages with their profit', () => owner.get(`${reports}/reservations-profit`), {
    baseline: page,
    ...byReport,
  })
  await figure('Sales by agency', () => owner.get(`${reports}/marketing-agency-sales`), {
    baseline: sql`select marketing_provider, date_trunc('month', sales_orders.created_at), sum(sales)
      from sales_orders join customers on customers.id = customer_id group by 1, 2`,
    ...byReport,
  })
  await figure('The rooms of a month', () => owner.get(`${reports}/monthly-room-reservations`), {
    baseline: sql`select company_name, starts_at, count(*) from hms_room_reservations stays
      join hms_reservations packages on packages.id = reservation_id join customers on customers.id = customer_id
      where ends_at > date_trunc('month', now()) and starts_at < date_trunc('month', now()) + interval '1 month' group by 1, 2`,
    ...byReport,
  })
})
