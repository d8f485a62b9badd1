import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { endpoints } from '..'
import { defineBench } from '../../testing/bench'

const base = 'modules/crm/reports/'
const order = modelClass.salesOrder
const day = (daysAgo: number) => new Date(Date.now() - daysAgo * 86_400_000).toISOString().slice(0, 10)

/** A year, but for the reports that show one day or month. */
const periodOf = (report: string) => {
  if (/daily-overview|daily-timeline/.test(report)) return `date=${day(1)}`
  if (/^member-monthly|planned-visit|visit-overview|monthly-stats/.test(report)) return `month=${day(1)}`
  return `date_range[]=${day(365)}&date_range[]=${day(0)}`
}

export default defineBench(async ({ owner, member, fill, figure }) => {
  const people: number[] = []
  for (let count = 0; count < 20; count++) people.push((await member({ apps: ['crm'] })).id)
  const someone = sql`(${sql.param(people)}::int[])[1 + n % 20]`
  const source = sql`(array['Google', 'Email', 'Facebook', 'Call'])[1 + n % 4], 'Agency ' || n % 7, 'Campaign ' || n % 11`

  await fill(
    sql`insert into areas (name, country_code)
      select jsonb_build_object('en', 'Area ' || n, 'ar', 'Area ' || n), 'EG' from generate_series(1, 50) n`,
    sql`insert into items (name, price, cost) select 'Item ' || n, 100, 60 from generate_series(1, 1000) n`,
    sql`insert into customers
        (company_name, country_code, area_id, member_id, referral, marketing_provider, campaign_name, cost, created_at)
      select 'Company ' || n, (array['EG', 'SA', 'JO'])[1 + n % 3], (select max(id) from areas) - n % 50, ${someone},
        ${source}, 10, now() - n % 360 * interval '1 day'
      from generate_series(1, 20000) n`,
    sql`insert into leads (company, representative_id, referral, marketing_provider, campaign_name, cost, created_at)
      select 'Lead ' || n, ${someone}, ${source}, 10, now() - n % 360 * interval '1 day' from generate_series(1, 20000) n`,
    sql`insert into calls
        (customer_id, representative_id, action_type, is_visit, duration, result, forecasted_sales, created_at, open_follow_up_at)
      select id, member_id, case when round % 5 = 0 then 'visit' else 'call' end, round % 5 = 0, 300,
        (array['interested', 'call_back', 'resell'])[1 + round % 3], 100, now() - ((10 - round) * 36 + id % 36) * interval '1 day',
        case when round = 10 then now() + (id % 60 - 30) * interval '1 day' end
      from generate_series(1, 10) round, customers order by round, id`,
    sql`insert into sales_orders (number, branch_id, customer_id, member_id, call_id, payment_type, currency, currency_rate,
        currency_sales, sales, total_cost, created_at)
      select row_number() over (), (select min(id) from branches), customer_id, representative_id, id, 'installment', 'EGP', 1,
        200, 200, 120, created_at
      from calls where (id - (select min(id) from calls)) / 20000 % 2 = 0`,
    sql`update calls set sales_order_id = sales_orders.id from sales_orders where call_id = calls.id`,
    sql`update customers set first_call_id = first, last_call_id = last, first_order_id = first_order, crm_progress = 'interested'
      from (select customer_id, min(id) as first, max(id) as last, min(sales_order_id) as first_order from calls group by 1) made
      where customer_id = customers.id`,
    sql`insert into sales_order_items (order_id, position, item_id, name, quantity, currency_rate, price, cost, total_amount, share)
      select id, n, (select min(id) from items) + (id * 2 + n) % 1000, 'Item', 1, 1, 100, 60, 100, 0.5
      from sales_orders, generate_series(0, 1) n`,
    sql`insert into scheduled_payments (payable_type, entered_on, payable_id, order_id, call_id, branch_id, status, pay_at,
        completed_at, amount, currency, currency_rate)
      select ${order}, ${order}, id, id, case when paid then call_id end, branch_id, case when paid then 'completed' else 'pending' end,
        created_at, case when paid then created_at end, 200, 'EGP', 1
      from sales_orders, lateral (select id % 5 > 0 as paid) state`,
  )

  const ask = (report: string) => () => owner.get(`${base}${report}?${periodOf(report)}`)
  await figure('The dashboard of 100,000 orders and 200,000 calls', ask('dashboard'), {
    baseline: [
      sql`select is_visit, count(*), sum(duration) from calls group by 1`,
      sql`select country_code, sum(sales) from sales_orders join customers on customers.id = customer_id group by 1`,
      sql`select status, sum(amount) from scheduled_payments group by 1`,
    ],
    atMost: 500,
  })

  const reports = endpoints
    .filter(({ method, path }) => method === 'GET' && path.startsWith(base))
    .map(({ path }) => path.slice(base.length))
  const taken = new Map<string, number>()
  for (const report of reports) {
    const started = performance.now()
    const { status } = await ask(report)()
    if (status >= 400) throw new Error(`${report}: ${status}`)
    taken.set(report, performance.now() - started)
  }
  const shown = Number(process.env.SLOWEST ?? 8)
  console.log(`  The slowest of ${reports.length} reports:`)
  for (const report of reports.sort((one, other) => taken.get(other)! - taken.get(one)!).slice(0, shown))
    await figure(report, ask(report), { atMost: 1000 })
})
