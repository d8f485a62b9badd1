/*
 * Measures the unit list and the unit reports on a large set of made-up data. One project is
 * created through the endpoint, then SQL fills in the rest, from projects to units, orders,
 * contracts and calls. After that each request is timed, mostly beside a hand-written query that
 * does comparable work. The inserts must keep their order, because later ones find their targets
 * by adding an offset to the lowest id of an earlier table, which needs ids without gaps.
 */
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'

export default defineBench(async ({ owner, fill, figure }) => {
  // Its id is the base for the project of every unit: n % 500 is added to it, so the 499 projects
  // inserted next must follow it directly.
  const { data: project } = (
    await owner.post('modules/real-estates/projects', {
      name: 'Project 0',
      holder_name: 'Nabil',
      operation_company: 'Delta',
      facilities: 'Pool',
    })
  ).body
  // Each of the 500 projects gets 100 units. Every tenth unit has a stock of 21 and the others 1.
  // Only orders with an even number are for units, and number * 7 % 50000 is then even too, so
  // every second unit is sold, each in two orders.
  await fill(
    sql`
      insert into real_estate_projects (name, holder_name, operation_company, facilities)
      select 'Project ' || n, 'Nabil', 'Delta', 'Pool' from generate_series(1, 499) n`,
    sql`
      insert into real_estate_items (code, project_id, creator_id, type, purpose, price, is_rent, stock, created_at)
      select 'U-' || n, ${project.id}::int + n % 500, ${owner.id}::int,
        (array['flat', 'villa', 'duplex', 'shop'])[1 + n % 4], (array['residential', 'commercial'])[1 + n % 2],
        1000 * n, n % 5 = 0, 1 + (n % 10 = 0)::int * 20, now() - n * interval '10 minutes'
      from generate_series(1, 50000) n`,
    sql`insert into customers (company_name, country_code, referral) select 'Buyer ' || n, 'EG', 'Google' from generate_series(1, 5000) n`,
    sql`
      insert into sales_orders (number, branch_id, customer_id, currency, currency_rate)
      select 1000 + n, (select min(id) from branches), (select min(id) from customers) + n % 5000, 'EGP', 1
      from generate_series(1, 100000) n`,
    // Every second order is for a unit; the others are for normal items.
    sql`
      insert into sales_order_items (order_id, position, itemizable_type, itemizable_id, name, quantity, currency_rate, share)
      select id, 0, case when number % 2 = 0 then ${modelClass.realEstateItem}::text end,
        case when number % 2 = 0 then (select min(id) from real_estate_items) + number * 7 % 50000 end, 'Line', 1, 1, 1
      from sales_orders`,
    // Some of the contracts with customers are down payments.
    sql`
      insert into contracts (type, customer_id)
      select case when n % 20 = 0 then 'real_estate_down_payment' else 'general' end, (select min(id) from customers) + n % 5000
      from generate_series(1, 6000) n`,
    sql`
      insert into contract_units (contract_id, unit_id, price)
      select id, (select min(id) from real_estate_items) + id * 7 % 50000, 0 from contracts where type <> 'general'`,
    sql`
      insert into calls (customer_id, representative_id, result)
      select id, ${owner.id}::int, 'interested' from customers, generate_series(1, 4)`,
    sql`insert into items (name, code) select 'Item ' || n, 'I-' || n from generate_series(1, 500) n`,
    sql`
      insert into call_sale_items (call_id, position, item_id, quantity)
      select id, 0, (select min(id) from items) + id % 500, 2 from calls`,
    sql`insert into call_units (call_id, unit_id) select id, (select min(id) from real_estate_items) + id % 900 from calls`,
  )

  const list = 'modules/real-estates/items?per_page=20'
  // The cheapest way to get 20 units, without any standing. The lists by status are held against
  // it too, which shows what working out the standing adds.
  const plain = sql`select * from real_estate_items order by id desc limit 20`
  await figure('20 of 50,000 units', () => owner.get(list), { baseline: plain, atMost: 50 })
  for (const status of ['available', 'not_available', 'booked'])
    await figure(`20 that are ${status}`, () => owner.get(`${list}&availability_status=${status}`), {
      baseline: plain,
      atMost: 50,
    })
  // A unit can be sold or let again after somebody has left, so those count that have it at the same time.
  const sold = sql`
    with claims as materialized (
      select itemizable_id as unit_id, quantity, greatest(coalesce(starts_at, sales_orders.created_at::date), now()::date) as first,
        coalesce(ends_at, 'infinity'::date) as last
      from sales_order_items line join sales_orders on sales_orders.id = order_id
      left join sales_subscriptions term on term.id = subscription_id
      where itemizable_type = ${modelClass.realEstateItem} and not is_renewal and (ends_at is null or ends_at >= now()))
    select unit_id, max(quantity) as quantity from (
      select unit_id, sum(change) over (partition by unit_id order by day, change) as quantity from (
        select unit_id, first as day, quantity as change from claims
        union all select unit_id, last + 1, -quantity from claims where last < 'infinity') changes) at_once group by 1`
  // The quantity is the highest running sum of a unit. On the same day negative changes come
  // first, so a term that starts the day after another ends does not overlap it. A unit in two
  // open orders reaches 2: a stock of 1 is gone, one of 21 is not. Units that were never sold
  // count as 0.
  const standing = sql`select unit.*, stock <= coalesce(quantity, 0) as is_gone from real_estate_items unit left join (${sold}) sold on unit_id = unit.id`
  // Follows the report on calls: quantities are summed for items, while each mention of a unit
  // counts as 1.
  const talks = sql`
    select representative_id, item_id, sum(quantity), count(distinct call_id) from call_sale_items
    join calls on calls.id = call_id group by 1, 2
    union all select representative_id, unit_id, count(*), count(distinct call_id) from call_units
    join calls on calls.id = call_id group by 1, 2`
  // The keys are the last part of each report's path. With ids from 1 to 500, project_id > 485
  // leaves the last 15 projects.
  const reports = {
    'item-statistics': sql`select type, purpose, is_rent, is_gone, count(*) from (${standing}) units group by 1, 2, 3, 4`,
    'item-project-stats': sql`select project_id, type, is_gone from (${standing}) units where project_id > 485`,
    'member-call-item-stats': sql`select * from (${talks}) talks order by 3 desc limit 15`,
  }
  for (const [name, baseline] of Object.entries(reports))
    await figure(`The report ${name}`, () => owner.get(`modules/real-estates/reports/${name}`), {
      baseline,
      atMostTimes: 1.5,
      atMost: 1000,
    })
  // Stored codes begin with a capital U, so the term calls for a search that ignores case. 1,111
  // codes begin with it, from U-49 to U-49999.
  await figure('A search in a picker, in stock', () => owner.get(`${list}&search=u-49&has_stock=true`), { atMost: 100 })
})
