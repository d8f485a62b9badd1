import { sql, type SQL } from 'drizzle-orm'
import { figures, type ReportScope } from '../../core/report'
import { overThisMonth } from '../../core/report-scope'
import { trafficOfYear } from '../../core/traffic'
import { actions, clients } from '../calls/facts'
import { storageOf } from '../files/storage'
import { leads } from '../leads/facts'
import { payments, sales } from '../sales/facts'
import { goals } from '../targets/facts'

const total = (measure: SQL, only = sql`true`) => sql`coalesce(sum(${measure}) filter (where ${only}), 0)`
const count = (only: SQL) => sql`count(*) filter (where ${only})`

const activity = async (scope: ReportScope) => {
  const done = actions(scope)
  const isCall = sql`not ${done.is_visit}`
  const { main, follow, visits, seconds } = await scope.row(sql<
    Record<'main' | 'follow' | 'visits' | 'seconds', number>
  >`
    select ${count(sql`${isCall} and ${done.is_master}`)} as main, ${count(sql`${isCall} and not ${done.is_master}`)} as follow,
      ${count(done.is_visit)} as visits, ${total(done.duration, isCall)} as seconds
    from ${done}`)
  return {
    calls: { main_call: { total: main }, follow_call: { total: follow }, visit: { total: visits } },
    callStatistics: { call: { total_calls: main + follow, calls_duration: seconds }, visit: { total_calls: visits } },
  }
}

interface SalesRow extends Record<'sales_amount' | 'total_cost' | 'due_amount', number> {
  payment_type: string
  country_code: string | null
}

const selling = async (scope: ReportScope) => {
  const [aimed, sold, ever] = [goals(scope), sales(scope), sales(scope, { anyPeriod: true })]
  return {
    targets: await scope.row(sql<Record<'call_goal' | 'call_sales_goal', number>>`
      select ${total(aimed.call_goal)} as call_goal, ${total(aimed.sales_goal)} as call_sales_goal from ${aimed}`),
    salesStatistics: await scope.rows(sql<SalesRow>`
      select payment_type, country_code, sum(sales) as sales_amount, sum(cost) as total_cost, sum(due) as due_amount
      from ${sold} group by 1, 2 order by 1, 2`),
    ...(await scope.row(sql<{ salesOverDueCollection: number }>`
      select ${total(ever.overdue)} as "salesOverDueCollection" from ${ever}`)),
  }
}

const newcomers = async (scope: ReportScope) => {
  const [won, found] = [clients(scope), leads(scope)]
  const { contacted, others, fresh, old } = await scope.row(sql<
    Record<'contacted' | 'others' | 'fresh' | 'old', number>
  >`
    select * from
      (select ${count(won.is_contacted)} as contacted, ${count(sql`not ${won.is_contacted}`)} as others from ${won}) counted,
      (select ${total(found.cost, found.is_fresh)} as fresh, ${total(found.cost, sql`not ${found.is_fresh}`)} as old
        from ${found}) costs`)
  return {
    clients: { contacted: { total: contacted }, not_contacted: { total: others } },
    leads: { fresh: { total_cost: fresh }, old: { total_cost: old } },
  }
}

const daysOfThisMonth = async (asked: ReportScope) => {
  const scope = overThisMonth(asked)
  const byDay = <Name extends string>(name: Name, fact: SQL & { day: SQL }, measure: SQL) =>
    scope.rows(sql<{ create_day: string } & Record<Name, number>>`
      select to_char(${fact.day}, 'MM-DD') as create_day, sum(${measure}) as ${sql.identifier(name)}
      from ${fact} where ${measure} <> 0 group by 1 order by 1`)
  const [sold, paid, found] = [sales(scope), payments(scope), leads(scope)]
  return {
    monthlySales: await byDay('sales_amount', sold, sold.sales),
    monthlyCollections: await byDay('collection_amount', paid, paid.collection),
    leadCosts: await byDay('amount', found, found.cost),
  }
}

/** Of the whole company, whoever asks. Storage is told in bytes, bandwidth in units of 1,024. */
const usage = async ({ context }: ReportScope) => {
  const { used, free } = await storageOf(context)
  const months = await trafficOfYear(context)
  return {
    storage: used + free,
    usedStorage: used,
    yearlyBandwidthUsage: months.map((bytes, index) => ({ month: index + 1, total_bandwidth_usage: bytes / 1024 })),
  }
}

export const dashboard = figures(
  'modules/crm/reports/dashboard',
  async scope => ({
    ...(await activity(scope)),
    ...(await selling(scope)),
    ...(await newcomers(scope)),
    ...(await daysOfThisMonth(scope)),
    ...(await usage(scope)),
  }),
  { can: 'crm_view_reports' },
)
