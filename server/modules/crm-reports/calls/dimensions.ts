import { sql } from 'drizzle-orm'
import type { ReportScope } from '../../../core/report-scope'
import { actionItems } from '../../calls'
import { callTags } from '../../calls/tables'
import { areas, tags } from '../../common/tables'
import { askedTags } from '../../customers'
import { customerTags } from '../../customers/tables'
import { sales } from '../../sales'
import { memberName } from '../../team/member-name'
import { crmFigures, crmReport } from '../frame'
import { namesOf } from '../lookups'
import { count, measure, measures } from '../measures'
import { totals } from '../totals'
import { notContacted } from './results'

export const callSources = crmFigures('call-sources', scope =>
  scope.keyed(
    totals(scope, ['referral'], {
      calls: measures.actions,
      contacted_clients: measures.contacted,
      not_contacted_clients: notContacted,
    }),
    'referral',
  ),
)

export const areaCallStatistics = crmReport(
  'area-call-statistics',
  scope =>
    totals(
      scope,
      ['area_id'],
      { crm_call_actions_count: measures.calls, crm_call_visit_count: measures.visits },
      ({ area_id }) => ({
        locale_name: sql<string | null>`${namesOf(areas, area_id)} ->> ${scope.context.locale}::text`,
      }),
    ),
  { sort: ['crm_call_actions_count', 'crm_call_visit_count', 'area_id'], rows: 'records' },
)

export const callCustomerStatuses = crmFigures('call-customer-statuses', async scope => {
  const by = ['status_id', 'sub_status_id'] as const
  const rows = await scope.rows(totals(scope, by, { calls: measures.actions, customers: measures.contacted }))
  const listOf = (counted: 'calls' | 'customers') =>
    rows.map(({ status_id, sub_status_id, [counted]: total }) => ({ status_id, sub_status_id, total }))
  return { calls: listOf('calls'), customers: listOf('customers') }
})

const mentions = measure(
  scope => actionItems(scope),
  () => count(),
)

export const callFavoriteItems = crmReport(
  'call-favorite-items',
  scope =>
    totals(scope, { id: 'item_id', name: 'item_name', member_id: 'member_id' }, { crm_calls_count: mentions }, row => ({
      member_name: memberName(row.member_id),
    })),
  { sort: ['crm_calls_count', 'name', 'id', 'member_id'] },
)

/** An order counts once for each tag of its customer or call, with everything that was paid on it. */
const salesByTag = ({ asking, context: { query } }: ReportScope) => {
  const scope = asking({ tags: undefined, tag_ids: query.tags ?? query.tag_ids })
  const [sold, asked] = [sales(scope), askedTags(scope)]
  return sql<{ id: number; name: string; sales: number; collection: number }>`
    with sold as (select order_id, customer_id, call_id, sales, collection from ${sold})
    select ${tags.id}, ${tags.name}, sum(sales) as sales, round(sum(collection), 6) as collection
    from (
      select tag_id, order_id, sales, collection from sold join ${customerTags} using (customer_id)
      union select tag_id, order_id, sales, collection from sold join ${callTags} using (call_id)
    ) tagged join ${tags} on ${tags.id} = tag_id
    ${asked && sql`where tag_id in ${asked}`} group by 1, 2`
}

export const callTagSales = crmReport('call-tag-sales', salesByTag, { sort: ['sales', 'name'] })
