import { sql, type SQL } from 'drizzle-orm'
import { fact } from '../../../core/facts'
import { one } from '../../../core/record'
import type { ReportScope } from '../../../core/report-scope'
import { areaRecord } from '../../common/areas'
import { areas } from '../../common/tables'
import { projects } from '../../projects'
import { projects as table } from '../../projects/tables'
import { quotations } from '../../quotations'
import { customerQuotations } from '../../quotations/tables'
import { shortMember } from '../../team/members'
import { crmFigures, crmReport } from '../frame'

/** The filters select projects. The actual values come from a project's last quotation that the reader may see. */
const lastQuotations = (scope: ReportScope) => {
  const unfiltered = scope.asking(Object.fromEntries(Object.keys(scope.context.query).map(name => [name, undefined])))
  const quoted = quotations(unfiltered)
  const { project_id, quotation_id, date, amount } = quoted
  const rank = sql`row_number() over (partition by ${project_id} order by ${date} desc, ${quotation_id} desc)`
  return fact('last', { project_id, quotation_id, date, amount, rank }, sql`${quoted} where ${project_id} is not null`)
}

const withLastQuotation = (scope: ReportScope, options?: { anyPeriod: boolean }) => {
  const [planned, last] = [projects(scope, options), lastQuotations(scope)]
  const both = sql`${planned} left join ${last} on ${last.project_id} = ${planned.project_id} and ${last.rank} = 1`
  const totals = sql`sum(${planned.expected}) as total_expected, coalesce(sum(${last.amount}), 0) as total_actual`
  return { planned, last, both, totals }
}

type Totals = { total_expected: number; total_actual: number }

export const projectsOverview = crmFigures('projects/overview', async scope => {
  const [planned, quoted] = [projects(scope), quotations(scope)]
  return {
    projects: await scope.rows(sql<{ status: string; type: string; total: number }>`
      select ${planned.status}, ${planned.type}, count(*) as total from ${planned} group by 1, 2 order by 1, 2`),
    customerQuotations: await scope.keyed(
      sql<{ status: string; total: number; total_price: number }>`
        select ${quoted.status}, count(*) as total, sum(${quoted.amount}) as total_price
        from ${quoted} where ${quoted.project_id} is not null group by 1`,
      'status',
    ),
  }
})

export const projectAreaStatistics = crmReport(
  'projects/area-statistics',
  scope => {
    const { planned, both, totals } = withLastQuotation(scope)
    return sql<Totals & { area_id: number; area_name: string }>`
      select ${planned.area_id}, ${areas.name}::text as area_name, ${totals}
      from ${both} join ${areas} on ${areas.id} = ${planned.area_id} group by 1, 2`
  },
  { sort: ['total_expected', 'area_id'] },
)

export const projectYearStatistics = crmReport(
  'projects/year-statistics',
  scope => {
    const { planned, both, totals } = withLastQuotation(scope)
    return sql<Totals & { expected_finish_year: number | null }>`
      select ${scope.numberOf('year', planned.expected_at)} as expected_finish_year, ${totals} from ${both} group by 1`
  },
  { sort: ['expected_finish_year'], ascending: true },
)

interface Expectation {
  id: number
  name: string
  status: string
  type: string
  member_id: number | null
  area_id: number
  expected_finish_date: string | null
  expected_finish_amount: number
  expected_finish_rate: number
}

const expectationOf = (planned: ReturnType<typeof projects>) => sql`
  ${planned.project_id} as id, ${planned.name}, ${planned.status}, ${planned.type}, ${planned.member_id}, ${planned.area_id},
  ${planned.expected_at} as expected_finish_date, ${planned.expected} as expected_finish_amount,
  ${planned.likelihood} as expected_finish_rate`

const area = one('area_id', () => areaRecord)

/** The most likely projects come first, and among equally likely ones the largest. */
export const projectExpectationRanking = crmReport(
  'projects/expectation-ranking',
  scope => {
    const planned = projects(scope)
    return sql<Expectation & { rank: number }>`
      select ${expectationOf(planned)},
        row_number() over (order by ${planned.likelihood} desc, ${planned.expected} desc, ${planned.project_id}) as rank
      from ${planned}`
  },
  { sort: ['rank'], ascending: true, fields: { area, member: one('member_id', () => shortMember) } },
)

interface Forecast extends Expectation {
  customer_quotation_id: number | null
  last_customer_quotation: { created_at: string; total: number } | null
  /** From 1 to 12. Null if the month is in another year. */
  expected_month: number | null
  actual_month: number | null
}

/** Projects that are expected to end in this year, or had their last quotation in it. */
const forecasts = (scope: ReportScope) => {
  const { planned, last, both } = withLastQuotation(scope, { anyPeriod: true })
  const monthIf = (inYear: SQL, moment: SQL) => sql`case when ${inYear} then ${scope.numberOf('month', moment)} end`
  return sql<Forecast>`select * from (
    select ${expectationOf(planned)}, ${last.quotation_id} as customer_quotation_id,
      case when ${last.quotation_id} is not null
        then jsonb_build_object('created_at', ${last.date}, 'total', ${last.amount}) end as last_customer_quotation,
      ${monthIf(scope.during(table.expected_finish_date), planned.expected_at)} as expected_month,
      ${monthIf(scope.during(customerQuotations.created_at), last.date)} as actual_month
    from ${both} join ${table} on ${table.id} = ${planned.project_id}
      left join ${customerQuotations} on ${customerQuotations.id} = ${last.quotation_id}
  ) forecast where expected_month is not null or actual_month is not null`
}

const monthlyTotals = (scope: ReportScope, month: SQL, amount: SQL) =>
  scope.keyed(
    sql<{ month: number; total_amount: number }>`
      select ${month} as month, sum(${amount}) as total_amount from (${forecasts(scope)}) forecast
      where ${month} is not null group by 1`,
    'month',
  )

export const projectExpectationStatistics = crmReport('projects/expectation-statistics', forecasts, {
  rows: 'reports',
  sort: ['expected_finish_date', 'id'],
  ascending: true,
  fields: { area },
  extra: async scope => ({
    estimatedTotals: await monthlyTotals(scope, sql`expected_month`, sql`expected_finish_amount`),
    actualTotals: await monthlyTotals(scope, sql`actual_month`, sql`(last_customer_quotation->>'total')::numeric`),
  }),
})

export const projectReports = [
  projectsOverview,
  projectAreaStatistics,
  projectYearStatistics,
  projectExpectationRanking,
  projectExpectationStatistics,
]
