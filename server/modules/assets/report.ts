/*
 * Reports for each asset its cost, its re-evaluations and its depreciation before and within a
 * period. One query does the sums in two lateral subqueries, so that operations and deprecations
 * do not multiply each other's rows. It is limited to the members and branches that the report's
 * context gives. The spreadsheet takes its columns from the same list of amounts and its headings
 * from the client's locale files.
 */
import type { AssetState } from '@contract/assets'
import { sql } from 'drizzle-orm'
import arabic from '../../../client/locales/ar/ams.json'
import english from '../../../client/locales/en/ams.json'
import { asBorder } from '../../core/dates'
import { one } from '../../core/record'
import { report } from '../../core/report'
import { shortMember } from '../team/members'
import { latestPriceOf, stateOf } from './record'
import { assetDeprecations, assetOperations, assets } from './tables'

/**
 * This list also gives the headings and the sheet's amount columns. A new name needs a column in
 * the query and a text in both locale files.
 */
const amounts = [
  'purchase_price',
  'additions',
  'discounts',
  'current_value_before_dep',
  'dep_balance_before',
  'dep_periodic',
  'dep_total',
  'asset_current_value',
] as const

type Row = Record<(typeof amounts)[number], number> & {
  id: number
  name: string
  quantity: number
  service_start_date: string | null
  purchase_date: Date
  state: AssetState
}

const headed = [...amounts, 'service_start_date', 'purchase_date'] as const

/** The spreadsheet has the same column names as the screen. */
export const reportFieldNames = Object.fromEntries(headed.map(name => [name, [english[name], arabic[name]] as const]))

export const assetsReport = report(
  'modules/ams/reports/assets',
  ({ context, member, branch }) => {
    // The period limits only the depreciation columns; re-evaluations and the current value count
    // all entries. If 10,000 was depreciated before the period and 25,000 up to its end,
    // `dep_periodic` is 15,000.
    const from = asBorder(context.query.dep_starts_at, context, false)
    const to = asBorder(context.query.dep_ends_at, context, true)
    // Without a start nothing counts as earlier, so the balance before is 0 and the whole total
    // falls in the period.
    const earlier = from ? sql`depreciated_at < ${from}` : sql`false`
    return sql<Row>`
      select id, name, quantity, maintenance_member_id, service_start_date::text, purchase_date, ${stateOf} as state,
        price as purchase_price, additions, discounts, price + additions - discounts as current_value_before_dep,
        dep_balance_before, dep_total - dep_balance_before as dep_periodic, dep_total, ${latestPriceOf} as asset_current_value
      from ${assets}, lateral (
        select coalesce(sum(greatest(difference, 0)), 0) as additions, coalesce(sum(greatest(-difference, 0)), 0) as discounts
        from ${assetOperations} where asset_id = assets.id
      ) reevaluated, lateral (
        select coalesce(sum(amount) filter (where ${earlier}), 0) as dep_balance_before, coalesce(sum(amount), 0) as dep_total
        from ${assetDeprecations} where asset_id = assets.id and ${to ? sql`depreciated_at <= ${to}` : sql`true`}
      ) depreciated
      where ${member(assets.member_id)} and ${branch(assets.branch_id)}`
  },
  {
    can: 'ams_view_reports',
    rows: 'assets',
    sort: ['id'],
    ascending: true,
    fields: { maintenance_member: one('maintenance_member_id', () => shortMember) },
    sheet: ({ context: { locale } }) => [
      ...(['id', 'name', 'quantity'] as const).map(key => ({ key })),
      { key: 'maintenance_member.name', label: 'member' },
      ...(['service_start_date', 'purchase_date'] as const).map(key => ({ key, day: true })),
      ...amounts.map(key => ({ key, amount: true })),
      { key: 'state', value: row => ({ en: english, ar: arabic })[locale][`asset_state_${row.state as AssetState}`] },
    ],
  },
)
