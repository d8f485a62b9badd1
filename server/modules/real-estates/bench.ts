import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'

export default defineBench(async ({ owner, fill, figure }) => {
  const { data: project } = (
    await owner.post('modules/real-estates/projects', {
      name: 'Project 0',
      holder_name: 'Nabil',
      operation_company: 'Delta',
      facilities: 'Pool',
    })
  ).body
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
    // Every second order is about a unit; the others sell what the company trades in.
    sql`
      insert into sales_order_items (order_id, position, itemizable_type, itemizable_id, name, quantity, currency_rate, share)
      select id, 0, case when number % 2 = 0 then ${modelClass.realEstateItem}::text end,
        case when number % 2 = 0 then (select min(id) from real_estate_items) + number * 7 % 50000 end, 'Line', 1, 1, 1
      from sales_orders`,
    // Of the contracts with customers, some are down payments.
    sql`
      insert into contracts (type, customer_id)
      select case when n % 20 = 0 then 'real_estate_down_payment' else 'general' end, (select min(id) from customers) + n % 5000
      from generate_series(1, 6000) n`,
    sql`
      insert into contract_units (contract_id, unit_id, price)
      select id, (select min(id) from real_estate_items) + id * 7 % 50000, 0 from contracts where type <> 'general'`,
  )

  const list = 'modules/real-estates/items?per_page=20'
  const plain = sql`select * from real_estate_items order by id desc limit 20`
  await figure('20 of 50,000 units', () => owner.get(list), { baseline: plain, atMost: 50 })
  for (const status of ['available', 'not_available', 'booked'])
    await figure(`20 that are ${status}`, () => owner.get(`${list}&availability_status=${status}`), {
      baseline: plain,
      atMost: 50,
    })
  for (const report of ['item-statistics', 'item-project-stats', 'member-call-item-stats'])
    await figure(report, () => owner.get(`modules/real-estates/reports/${report}`), { atMost: 1000 })
  await figure('A search in a picker, in stock', () => owner.get(`${list}&search=u-49&has_stock=true`), { atMost: 100 })
})
