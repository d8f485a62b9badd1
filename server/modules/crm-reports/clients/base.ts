/*
 * Answers questions about customers: where they come from, how far they have got, what they cost
 * and bring in, and who has no sales or visits. Most reports group once with `totals` and leave
 * the sorting to the frame. Looking for something absent needs another way, as a grouping has no
 * row for it: `clientsWithout` starts from the customers and excludes those with a fact.
 */
import { groupsOf } from '@contract/groups'
import { isTruthy, sumOf } from '@contract/values'
import { sql, type SQL } from 'drizzle-orm'
import type { ReportScope } from '../../../core/report-scope'
import { actions, clients } from '../../calls'
import { areas } from '../../common/tables'
import { sales } from '../../sales'
import { funnelOf } from '../calls/funnel'
import { crmFigures, crmReport } from '../frame'
import { namesOf } from '../lookups'
import { acted, count, measure, measures, newClients } from '../measures'
import { totals } from '../totals'

// Reports about who the customers are, not about single sales.

export const countryClients = crmReport(
  'country-clients',
  scope => totals(scope, ['country_code'], { total: measures.newClients }),
  { sort: ['total', 'country_code'] },
)

export const areaCustomerShare = crmReport(
  'area-customer-share-percentage',
  scope =>
    totals(scope, ['area_id'], { total_customers: measures.allClients }, ({ area_id }) => ({
      area_name: sql<string | null>`${namesOf(areas, area_id)}::text`,
    })),
  {
    sort: ['total_customers', 'area_id'],
    rows: 'reports',
    few: true,
    // Added up from the rows already read, as the whole against which the share of one area is
    // measured.
    extra: (_scope, all) => ({ totalCustomers: sumOf(all, 'total_customers') }),
  },
)

export const clientProgress = crmFigures('client-progress-statistics', scope => funnelOf(scope, newClients))

export const clientStatus = crmFigures('client-status', async scope => {
  // Both lists use the same measure, so they divide the same new customers in two ways.
  const counted = { total: measures.newClients }
  return {
    company_states: await scope.sorted(totals(scope, ['company_state'], counted), { sort: ['total', 'company_state'] }),
    crm_progress: await scope.sorted(totals(scope, { crm_progress: 'progress' }, counted), {
      sort: ['total', 'crm_progress'],
    }),
  }
})

export const clientsEvaluation = crmFigures('clients-evaluation', async scope => {
  // A row is one combination of the three dimensions. A referral with two company states and three
  // progress steps can therefore have up to six rows, which are gathered under its key below. Rows
  // without a referral go under the empty key.
  const groups = totals(
    scope,
    { referral: 'referral', crm_progress: 'progress', company_state: 'company_state' },
    {
      clients_count: measures.newClients,
      leads_cost: measures.customerCost,
      purchased_count: measures.buyingNewClients,
      sales: measures.sales,
      collection: measures.collection,
      no_answer_calls: measure(acted, action => count(sql`${action.result} = 'no_answer'`)),
    },
  )
  const rows = await scope.sorted(groups, { sort: ['referral'], ascending: true })
  return Object.fromEntries(groupsOf(rows, ({ referral }) => referral ?? ''))
})

/** Sales and calls of colleagues with the customer count too. */
const byAnybody = (scope: ReportScope): ReportScope => ({ ...scope, member: () => sql`true` })

/** Customers who existed at the end of the period and for whom a fact has no row. */
const clientsWithout = (scope: ReportScope, fact: SQL & { customer_id: SQL }) => {
  // `anyPeriod` brings in customers from before the period, and the condition on `last` removes
  // those who came after it. Without a last day there is no upper limit. `not exists` also copes
  // with facts that have no customer, where `not in` would find nobody at all.
  const [all, { last }] = [clients(scope, { anyPeriod: true }), scope.days]
  return sql`${all} where not exists (select from ${fact} where ${fact.customer_id} = ${all.customer_id})
    ${last ? sql`and ${all.day} <= ${last}::date` : undefined}`
}

/**
 * A filter that hides sales makes this list longer, not shorter. That is why `master_call_only` is
 * removed and sales by colleagues count: otherwise customers who did buy would appear here.
 */
export const clientNoSales = crmReport(
  'client-no-sales',
  scope => sql<{ id: number; company_name: string; created_at: string }>`
    select customer_id as id, customer_name as company_name, date as created_at
    from ${clientsWithout(scope, sales(byAnybody(scope.asking({ master_call_only: undefined }))))}`,
  { sort: ['created_at', 'id'], paged: 'beside' },
)

interface VisitedClient {
  id: number
  company_name: string
  area: { id: number; locale_name: string } | null
  crm_visits_count: number
}

export const clientVisits = crmReport(
  'client-visits',
  scope => {
    const { query, locale } = scope.context
    const visiting = scope.asking({ is_visit: true })
    // Both branches must give the same four columns, because the outer select reads either of them
    // as `counted`. Customers without a visit get a fixed 0.
    const counted = isTruthy(query.no_visit_result)
      ? sql`select customer_id, customer_name, area_id, 0 as visits from ${clientsWithout(scope, actions(byAnybody(visiting)))}`
      : totals(visiting, ['customer_id', 'customer_name', 'area_id'], { visits: measures.actions })
    // The area is a subselect and not a join, so a customer without an area stays in the list with
    // null.
    return sql<VisitedClient>`
      select customer_id as id, customer_name as company_name, visits as crm_visits_count,
        (select jsonb_build_object('id', ${areas.id}, 'locale_name', ${areas.name} ->> ${locale}::text)
          from ${areas} where ${areas.id} = counted.area_id) as area
      from (${counted}) counted`
  },
  { sort: ['crm_visits_count', 'company_name', 'id'] },
)
