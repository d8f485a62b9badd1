/*
 * Measures the reports on a large year of records. The members are created first, because the
 * statements that fill the year contain their ids. The dashboard is measured beside plain queries
 * on the same tables; then each GET endpoint under the report path is timed once, and only the
 * slowest are measured again with a limit. A report that fails or has no records stops the run.
 */
import { sql } from 'drizzle-orm'
import { endpoints } from '..'
import { defineBench } from '../../testing/bench'
import { yearOf } from './bench-year'

const base = 'modules/crm/reports/'
const day = (daysAgo: number) => new Date(Date.now() - daysAgo * 86_400_000).toISOString().slice(0, 10)

/** A whole year, except for reports that show one day or month. */
const periodOf = (report: string, member: number) => {
  if (/daily-overview/.test(report)) return `date=${day(1)}&member_id=${member}`
  if (/daily-timeline/.test(report)) return `date=${day(1)}`
  // `^` belongs to the first alternative only. `members-monthly-sales` does not match because of
  // its s, and so gets the whole year.
  if (/^member-monthly|planned-visit|visit-overview|monthly-stats/.test(report)) return `month=${day(1)}`
  return `date_range[]=${day(365)}&date_range[]=${day(0)}`
}

/**
 * Matches an empty `data` list anywhere in the answer, or an answer that is nothing but an empty
 * list or object.
 */
const answersNothing = /"data":\[\]|^(\[\]|\{\})$/

export default defineBench(async ({ owner, member, fill, figure }) => {
  const people: number[] = []
  for (let count = 0; count < 20; count++) people.push((await member({ apps: ['crm'] })).id)
  await fill(...yearOf(people))

  const ask = (report: string) => () => owner.get(`${base}${report}?${periodOf(report, people[0])}`)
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
    const { status, body } = await ask(report)()
    if (status >= 400) throw new Error(`${report}: ${status}`)
    taken.set(report, performance.now() - started)
    if (answersNothing.test(JSON.stringify(body))) throw new Error(`The bench has no records for ${report}`)
  }
  const shown = Number(process.env.SLOWEST ?? 8)
  console.log(`  The slowest of ${reports.length} reports:`)
  for (const report of reports.sort((one, other) => taken.get(other)! - taken.get(one)!).slice(0, shown))
    await figure(report, ask(report), { atMost: 1000 })
})
