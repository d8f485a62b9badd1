/*
 * States what must hold between the asset tables and the books, as queries that return a row where
 * a rule is broken, and as a second posting of all assets.
 */
import { sql } from 'drizzle-orm'
import { automaticBalance, defineProof, none, repostsAlike, rowsOf } from '../../testing/proof'
import { postAsset } from './post'

/**
 * Depreciation is credited to 'depreciated', so its sum is negated before the comparison. A
 * disposal debits what had gathered there, which is why sold and written-off assets are left out
 * of the sum.
 */
export default defineProof({
  invariants: {
    'depreciation has accumulated only on assets that are still there': none(sql`
    select coalesce(sum(amount), 0) from asset_deprecations
    where asset_id not in (select asset_id from asset_operations where type <> 'reevaluate')
    having -coalesce(sum(amount), 0) <> ${automaticBalance('depreciated')}`),
    'posting all assets again changes nothing': repostsAlike(async context => {
      for (const { id } of await rowsOf(context, sql`select id from assets`)) await postAsset(context, id)
    }),
    'an asset in service is worth what stands for it in the books, a cost center bears what it was given': none(sql`
    select from (select) books where (
      select coalesce(sum(price + (select coalesce(sum(difference), 0) from asset_operations where asset_id = assets.id)), 0)
      from assets where id not in (select asset_id from asset_operations where type <> 'reevaluate')
    ) <> ${automaticBalance('equipment')}
    union all select from journal_lines line join cost_shares share on line_id = line.id group by line.id, line.debit, line.credit
    having sum(percentage) between 99.999 and 100.001 and sum(amount) <> line.debit + line.credit`),
  },
})
