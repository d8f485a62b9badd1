import { sql, type SQL } from 'drizzle-orm'
import type { ReportScope } from '../../../core/report-scope'
import { clients } from '../../calls'
import { tags } from '../../common/tables'
import { customerTags } from '../../customers/tables'
import { crmFigures, crmReport } from '../frame'
import { measures, type Measure } from '../measures'
import { clientSalesReport, monthlySales } from '../shapes'
import { totals } from '../totals'

export const clientAgencySales = clientSalesReport('client-marketing-agency-sales', 'marketing_provider')
export const clientReferralSales = clientSalesReport('client-referral-sales', 'referral')

export const agencyResults = crmReport(
  'marketing-agency-results',
  scope => totals(scope, ['marketing_provider', 'result'], { total: measures.contacted }),
  { sort: ['marketing_provider', 'result'], ascending: true, rows: 'reports', paged: false },
)

export const agencySales = crmFigures('marketing-agency-sales', scope => monthlySales(scope, 'marketing_provider'))

/** The new clients of each day and their cost, grouped by a name from their own or a joined table. */
const dailyClients = (scope: ReportScope, name: SQL, joined?: SQL) =>
  scope.grouped(
    sql<{ name: string | null; creation_date: string; total: number; total_cost: number }>`
      select ${name} as name, day as creation_date, count(*) as total, sum(cost) as total_cost
      from ${clients(scope)} ${joined} group by 1, 2 order by 1, 2`,
    'name',
  )

export const dailyReferrals = crmFigures('clients-daily-referral-statistics', scope =>
  dailyClients(scope, sql`marketing_provider`),
)

export const dailyTags = crmFigures('clients-daily-tag-statistics', scope =>
  dailyClients(
    scope,
    sql`${tags.name}`,
    sql`join ${customerTags} using (customer_id) join ${tags} on ${tags.id} = tag_id`,
  ),
)

export const campaignSales = crmFigures('leads-campaign-sales', async scope => {
  const byCampaign = (amount: Measure) => {
    const groups = totals(scope, ['campaign_name'], { amount })
    return scope.keyed(sql`${groups} order by amount desc, campaign_name` as typeof groups, 'campaign_name')
  }
  return {
    costs: await byCampaign(measures.leadCost),
    sales: await byCampaign(measures.sales),
    collection: await byCampaign(measures.collection),
  }
})

export const campaignStatistics = crmReport(
  'leads-campaign-statistics',
  scope => totals(scope, ['campaign_name', 'has_sales'], { total: measures.newClients }),
  { sort: ['campaign_name', 'has_sales'], ascending: true, paged: false },
)

export default [
  clientAgencySales,
  clientReferralSales,
  agencyResults,
  agencySales,
  dailyReferrals,
  dailyTags,
  campaignSales,
  campaignStatistics,
]
