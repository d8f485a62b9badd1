/*
 * Measures how long it takes to add one lead when 50,000 others already share the same marketing
 * cost.
 */
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'

export default defineBench(async ({ owner, fill, figure }) => {
  await fill(
    sql`insert into leads (company, referral, created_at)
      select 'Company ' || n, 'Google', now() - interval '1 day' * (n % 300) from generate_series(1, 50000) n`,
  )
  // The filled leads are 0 to 299 days old, so this period covers them and the new ones.
  const [from, to] = [-300, 60].map(days => new Date(Date.now() + days * 24 * 3600_000).toISOString())
  await owner.create('modules/crm/lead-referral-costs', { referral: 'Google', cost_amount: 100_000, from, to })
  await figure(
    'A new lead that shares the cost of marketing with 50,000 others',
    run =>
      owner.post('modules/crm/leads', {
        company: `New ${run}`,
        referral: 'Google',
        contacts: [{ name: 'Amal', contact_phone: `0111${1000000 + run}` }],
      }),
    { atMost: 800 },
  )
})
