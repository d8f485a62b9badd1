/*
 * Measures how fast reservations, floor plans and the overview report load with 50,000
 * reservations in the database. The data is filled in first, and each figure then requests one
 * page as the owner, with a limit.
 */
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'
import { path } from './catalog'

const quick = { atMost: 50 }

export default defineBench(async ({ owner, fill, figure }) => {
  // The order matters, as later inserts look up ids of earlier ones. Adding `n % 200` to the
  // smallest id reaches every place only if the ids have no gaps. Integer division gives 200
  // neighbouring numbers the same day and status: n = 44,000 to 44,199 yield day 0, so each place
  // has a reservation that began an hour ago and ends in an hour.
  await fill(
    sql`insert into customers (company_name, country_code, referral) select 'Guest ' || n, 'EG', 'Google' from generate_series(1, 2000) n`,
    sql`insert into pbs_properties (name, type, floors) values ('Nile Plaza', 'building', 4)`,
    sql`insert into pbs_entities (property_id, name, floor_number, base_price)
      select (select min(id) from pbs_properties), 'Table ' || n, 1 + n % 4, 100 from generate_series(1, 200) n`,
    sql`insert into pbs_reservations (member_id, name, contact_phone, number, customer_id, property_id, floor, entity_id, status,
        starts_at, ends_at, over_at, amount, total_amount)
      select ${owner.id}::int, 'Guest ' || n, '{"value": "01001112233", "country": "EG"}', '+201001112233',
        (select min(id) from customers) + n % 2000, place.property_id, place.floor_number, place.id,
        (array['pending', 'busy', 'fulfilled', 'canceled'])[1 + n / 200 % 4], at, at + interval '2 hours', at + interval '2 hours', 200, 200
      from generate_series(1, 50000) n join pbs_entities place on place.id = (select min(id) from pbs_entities) + n % 200,
        lateral (select now() + (n / 200 - 220) * interval '1 day' - interval '1 hour' as at) times`,
    sql`insert into pbs_reservation_resources (reservation_id, name, tax_amount, quantity)
      select id, 'Lunch', 5, 2 from pbs_reservations`,
  )
  await figure('20 of 50,000 reservations with the totals', () => owner.get(`${path}/reservations?per_page=20`), quick)
  await figure(
    'Those of a month',
    () => {
      // Turns a distance in days into a date; 864e5 is the number of milliseconds in a day.
      const day = (days: number) => new Date(Date.now() + days * 864e5).toISOString().slice(0, 10)
      return owner.get(`${path}/reservations?per_page=20&start_range[]=${day(-60)}&start_range[]=${day(-30)}`)
    },
    quick,
  )
  const property = (await owner.get(`${path}/properties`)).body.data[0].id
  const floor = `${path}/entities?property_id=${property}&floor_number=2`
  await figure('A floor of 50 places now', () => owner.get(floor), quick)
  for (const [when, days] of [
    ['half a year ago', -190],
    ['in a month', 30],
  ] as const)
    await figure(
      `The same ${when}`,
      () => owner.get(`${floor}&reservation_date=${new Date(Date.now() + days * 864e5).toISOString()}`),
      quick,
    )
  // The report sums up the whole table, so it is measured against a plain query that groups the
  // same rows.
  await figure('The overview', () => owner.get(`${path}/reports/overview`), {
    baseline: sql`select status, count(*), sum(amount), sum(adults_count), sum(adults_female_count), sum(children_count) from pbs_reservations group by 1`,
    atMostTimes: 1.5,
    atMost: 1000,
  })
})
