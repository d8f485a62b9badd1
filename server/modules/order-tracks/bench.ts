/*
 * Measures the list of tracks and four reports on 100,000 tracks, and compares most of the
 * requests with plain SQL that gathers similar figures. The data is filled in order of reference:
 * customers, couriers, orders and their items, then the tracks that point to them. The SQL shared
 * by several baselines is put together between the figures for the list and those for the reports.
 */
import { shownSteps } from '@contract/order-tracks'
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'
import { tracksPath } from './tracks'

const reports = 'modules/ot/reports'
/**
 * Shared by the four reports, while the two lists set limits of their own.
 */
const byReport = { atMostTimes: 1.5, atMost: 1000 }

export default defineBench(async ({ owner, fill, figure }) => {
  // The timestamp for one place in shownSteps, nine hours after the one before, or null if the
  // track has not come that far. With done = 3, places 0, 1 and 2 get `at`, 9 and 18 hours later,
  // and the rest stay null. The casts tell Postgres the type of the parameters.
  const stamp = (place: number) => sql`case when done > ${place}::int then at + ${place}::int * interval '9 hours' end`
  // Everything follows from n, so each run gets the same spread. A track has done n % 7 steps, and
  // its `step` is the next one: n = 9 gives done = 2 and, as arrays start at 1, the third name,
  // requested_shipping_at. Counting back from the highest id reaches the 5,000 customers made
  // here. Order n and track n share a customer. The later 50,000 tracks have no order, and every
  // twentieth is canceled. At five minutes apart, they reach back about 347 days.
  await fill(
    sql`insert into customers (company_name, country_code, state_id, referral)
      select 'Buyer ' || n, 'EG', 1 + n % 20, 'Website' from generate_series(1, 5000) n`,
    sql`insert into shipping_companies (name) select 'Courier ' || n from generate_series(1, 20) n`,
    sql`insert into sales_orders (number, branch_id, customer_id, currency, currency_rate, currency_sales, sales)
      select n, (select min(id) from branches), (select max(id) from customers) - n % 5000, 'EGP', 1, 200, 200
      from generate_series(1, 50000) n`,
    sql`insert into sales_order_items (order_id, position, name, quantity, currency_rate, share)
      select id, 0, 'Line ' || id % 50, 1, 1, 1 from sales_orders`,
    sql`insert into order_tracks (member_id, customer_id, sales_order_id, created_at, step, ${sql.join(
      shownSteps.map(step => sql.identifier(step)),
      sql`, `,
    )}, completed_at, canceled_at, cancelation_reason, shipping_company_id, shipping_starts_at, shipping_ends_at, shipping_cost)
      select ${owner.id}::int, customer, case when n <= 50000 then (select min(id) from sales_orders) + n - 1 end, at,
        (array['booked_at', 'preparing_started_at', 'requested_shipping_at', 'shipping_started_at', 'client_received_at',
          'shipper_paid_at', 'completed_at'])[done + 1],
        ${sql.join(
          shownSteps.map((_, place) => stamp(place)),
          sql`, `,
        )}, ${stamp(5)}, case when n % 20 = 0 then at + interval '3 days' end, case when n % 20 = 0 then 'refused' end,
        case when done > 2 then (select min(id) from shipping_companies) + n % 20 end,
        case when done > 3 then at + interval '30 hours' end, case when done > 3 then at + interval '40 hours' end, n % 50
      from generate_series(1, 100000) n, lateral (
        select (select max(id) from customers) - n % 5000 as customer, n % 7 as done, now() - n * interval '5 minutes' as at
      ) track`,
  )
  await figure('20 of 100,000 tracks with all counts', () => owner.get(`${tracksPath}?per_page=20&with_counts=true`), {
    baseline: [
      sql`select * from order_tracks order by id desc limit 20`,
      sql`select step, count(*) from order_tracks group by 1`,
    ],
    atMost: 50,
  })
  // The query names the last step done, whereas the column `step` holds the next one.
  await figure(
    '20 that wait for their courier',
    () => owner.get(`${tracksPath}?per_page=20&step=preparing_started_at`),
    {
      atMost: 50,
    },
  )

  // The left join keeps the half of the tracks that have no order. Joining the customers drops
  // none, as each filled track has one.
  const [joined, withCustomers] = [
    sql`order_tracks left join sales_orders on sales_orders.id = sales_order_id`,
    sql`order_tracks left join sales_orders on sales_orders.id = sales_order_id
      join customers on customers.id = order_tracks.customer_id`,
  ]
  // Turns the step columns into rows of step and day, with one select per step, so that a single
  // group by can count them. Each select keeps to the current month.
  const stamps = sql.join(
    shownSteps.map(
      step => sql`select ${step}::text as step, ${sql.identifier(step)}::date as day from order_tracks
        where ${sql.identifier(step)} >= date_trunc('month', now())`,
    ),
    sql` union all `,
  )
  await figure('The overview of tracks', () => owner.get(`${reports}/order-tracks-ov`), {
    baseline: [
      sql`select step, count(*), sum(sales) from ${joined} group by 1`,
      sql`select count(*) from order_tracks where canceled_at is not null`,
      sql`select step, day, count(*) from (${stamps}) stamp group by 1, 2`,
    ],
    ...byReport,
  })
  await figure('Tracks by city', () => owner.get(`${reports}/states-statistics`), {
    baseline: sql`select state_id, count(*), sum(sales) from ${withCustomers} group by 1`,
    ...byReport,
  })
  // A shipment not yet received is measured against now, so it counts as late once its window has
  // passed. The average skips it, as its difference is null.
  await figure('Tracks by courier and city', () => owner.get(`${reports}/shipping-statistics?is_city_based=true`), {
    baseline: sql`select shipping_company_id, state_id, count(*), sum(sales), sum(shipping_cost),
        count(*) filter (where coalesce(client_received_at, now()) > shipping_ends_at),
        avg(extract(epoch from client_received_at - shipping_started_at))
      from ${withCustomers} group by 1, 2`,
    ...byReport,
  })
  await figure('Canceled tracks', () => owner.get(`${reports}/canceled-orders`), {
    baseline: [
      sql`select canceled_at::date, count(*) from order_tracks where canceled_at is not null group by 1`,
      sql`select cancelation_reason, count(*) from order_tracks where canceled_at is not null group by 1`,
    ],
    ...byReport,
  })
})
