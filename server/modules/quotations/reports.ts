import { sql, type SQL } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { one } from '../../core/record'
import { figures, report, type ReportScope } from '../../core/report'
import { actions, clients } from '../calls'
import { categoryRecord } from '../customers'
import { customers } from '../customers/tables'
import { projects } from '../projects'
import { payments, sales } from '../sales'
import { memberName } from '../team/member-name'
import { shortMember } from '../team/members'
import { members } from '../team/tables'
import { eitherApp } from './access'
import { quotations } from './facts'

const forReaders = { ...eitherApp, can: 'crm_view_reports' } as const

interface ClientRow {
  id: number
  company_name: string
  crm_calls_count: number
  crm_projects_count: number
  crm_quotations_count: number
}

export const clientAnalysis = report(
  'modules/crm/reports/quotations/client-analyze',
  scope => {
    const [acted, planned, offered] = [actions(scope), projects(scope), quotations(scope)]
    return sql<ClientRow>`
      select ${customers.id}, ${customers.company_name}, sum(calls) as crm_calls_count,
        sum(projects) as crm_projects_count, sum(quotations) as crm_quotations_count
      from (
        select ${acted.customer_id}, count(*) as calls, 0 as projects, 0 as quotations from ${acted} group by 1
        union all select ${planned.customer_id}, 0, 1, 0 from ${planned}
        union all select ${offered.customer_id}, 0, 0, 1 from ${offered}
      ) counted join ${customers} on ${customers.id} = counted.customer_id
      group by 1, 2`
  },
  { ...forReaders, sort: ['crm_quotations_count', 'crm_projects_count', 'crm_calls_count', 'company_name', 'id'] },
)

/** Refusals without a reason have an empty text as their reason. */
export const refusalReasons = figures(
  'modules/crm/reports/quotations/client-refuse',
  scope => {
    const offered = quotations(scope)
    return scope.map(sql<{ key: string; value: number }>`
      select ${offered.refuse_reason} as key, count(*) as value from ${offered}
      where ${offered.status} = 'refused' group by 1 order by 2 desc, 1`)
  },
  forReaders,
)

type OfCategory = { category_id: number | null }
type OfMembers = SQL & { member_id: SQL; customer_category_id: SQL }

/** A fact's figures by category of customer: for each of these members, and for all members together. */
const byCategory = async <Row>(scope: ReportScope, ids: number[], fact: OfMembers, figures: SQL, kind?: SQL) => {
  const rows = await scope.rows(sql<Row & OfCategory & { member_id: number | null; of_all: boolean }>`
    select ${fact.member_id} as member_id, grouping(${fact.member_id}) = 1 as of_all,
      ${fact.customer_category_id} as category_id, ${figures}
    from ${fact} group by rollup(${fact.member_id}), ${fact.customer_category_id} ${kind && sql`, ${kind}`}
    order by 1, 3 ${kind && sql`, ${kind}`}`)
  const kept = (wanted: (row: (typeof rows)[number]) => boolean) =>
    rows.filter(wanted).map(({ member_id: _, of_all: __, ...row }) => row as Row & OfCategory)
  const each = Object.fromEntries(ids.map(id => [id, kept(row => row.member_id === id)]))
  return [each, kept(row => row.of_all)] as const
}

const statsOf = async (scope: ReportScope, ids: number[]) => {
  const [offered, sold, paid] = [quotations(scope), sales(scope), payments(scope, { completed: true })]
  const [acted, added] = [actions(scope), clients(scope)]
  const [byStatus, quotationTotals] = await byCategory<{
    status: string
    total_quotations: number
    total_amount: number
  }>(
    scope,
    ids,
    offered,
    sql`${offered.status}, count(*) as total_quotations, sum(${offered.amount}) as total_amount`,
    offered.status,
  )
  const [salesOf, salesTotals] = await byCategory<{ total_sales: number }>(
    scope,
    ids,
    sold,
    sql`sum(${sold.sales}) as total_sales`,
  )
  const [collections, collectionTotals] = await byCategory<{ total_collection: number }>(
    scope,
    ids,
    paid,
    sql`sum(${paid.collection}) as total_collection`,
  )
  const [callStats, callStatTotals] = await byCategory<{ call_type: 'call' | 'visit'; total_calls: number }>(
    scope,
    ids,
    acted,
    sql`case when ${acted.is_visit} then 'visit' else 'call' end as call_type, count(*) as total_calls`,
    acted.is_visit,
  )
  const [customerStats, customerStatTotals] = await byCategory<{ total_customers: number }>(
    scope,
    ids,
    added,
    sql`count(*) as total_customers`,
  )
  return {
    quotations: byStatus,
    quotationTotals,
    sales: salesOf,
    salesTotals,
    collections,
    collectionTotals,
    callStats,
    callStatTotals,
    customerStats,
    customerStatTotals,
  }
}

export const memberStats = report(
  'modules/crm/reports/quotations/member-stats',
  scope => {
    const offered = quotations(scope)
    // Members who have left are included if they have quotations in the period.
    return sql<{ id: number; name: string; offered: number }>`
      select listed.id, ${memberName(sql`listed.id`)} as name, coalesce(counted.offered, 0) as offered
      from ${members} listed
      left join (select ${offered.member_id}, count(*) as offered from ${offered} group by 1) counted
        on counted.member_id = listed.id
      where ${scope.member(sql`listed.id`)} and (listed.deleted_at is null or counted.offered > 0)`
  },
  {
    ...forReaders,
    rows: 'records',
    sort: ['offered', 'name', 'id'],
    fields: {
      user: async (context: Context, rows: { id: number }[]) =>
        (await one('id', () => shortMember)(context, rows)).map(member => member?.user),
    },
    extra: async (scope, rows) => ({
      ...(await statsOf(
        scope,
        rows.map(({ id }) => id),
      )),
      customerCategories: (await categoryRecord.select(scope.context, undefined)).map(({ id, name }) => ({ id, name })),
    }),
  },
)

export default [clientAnalysis, memberStats, refusalReasons]
