/*
 * Measures how fast targets and their progress are read once a year of data is stored. The members
 * come first, since the rows of that year are spread over their ids.
 */
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'
import { yearOf } from '../crm-reports/bench-year'

export default defineBench(async ({ owner, member, fill, figure }) => {
  const people: Awaited<ReturnType<typeof member>>[] = []
  for (let count = 0; count < 20; count++) people.push(await member({ apps: ['crm'] }))
  await fill(...yearOf(people.map(({ id }) => id)))

  // The arguments go into the query as raw text, so pass only constants. The parameter member
  // hides the function of the same name above.
  const byMonth = (member: string, moment: string, sums: string, source: string) =>
    sql.raw(`select ${member}, date_trunc('month', ${moment}), ${sums} from ${source} group by 1, 2`)
  // Plain monthly sums over calls, orders and payments, to compare the first two figures with.
  const baseline = [
    byMonth('representative_id', 'created_at', 'count(*)', 'calls'),
    byMonth('member_id', 'created_at', 'sum(sales)', 'sales_orders'),
    byMonth(
      'sales_orders.member_id',
      'completed_at',
      'sum(amount)',
      'scheduled_payments join sales_orders on sales_orders.id = order_id',
    ),
  ]
  const limits = { baseline, atMostTimes: 2.5, atMost: 1000 }
  await figure('The targets of 20 members over 100,000 orders', () => owner.get('modules/crm/targets'), limits)
  await figure('Their progress', () => owner.get('modules/crm/reports/target-progress'), limits)
  await figure('The progress of one of them today', () => people[0].get('modules/crm/targets/member'), { atMost: 300 })
})
